#pragma once

#include <atomic>
#include <cstddef>

/// The largest piece of memory that this test program has asked for; set it to 0 to begin anew.
extern std::atomic<size_t> largestAllocation;
