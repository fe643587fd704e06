// A short tour of the library on a small data set.
#include <wex/threads.h>
#include <cstdio>
int main() { std::puts("tour"); }
