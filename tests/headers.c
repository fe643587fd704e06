/* Compiled only: the public headers are C headers. */
#include <wex/threads.h>
#include <wex/juv.h>
