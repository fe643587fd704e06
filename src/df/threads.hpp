// Work shared out to the caller's threads, by the names that data fitting uses.
#pragma once
#include "common/threads.hpp"

namespace df {

using wex::for_each_item;
using wex::run_blocks;
using wex::thread_count;

}  // namespace df
