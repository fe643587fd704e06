/* Compiled only: the public headers are C headers. */
#include <wex/threads.h>
