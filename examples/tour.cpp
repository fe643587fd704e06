// A short tour of the library on a small data set.
#include <cstdio>
#include <wex/threads.h>
int main() { std::puts("tour"); }
