/* Compiled only: the public headers are C headers. */
#include <wex/df.h>
#include <wex/juv.h>
#include <wex/threads.h>
#include <wex/zeb.h>
