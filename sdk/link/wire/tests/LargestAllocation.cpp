#include "sdk/link/wire/tests/LargestAllocation.h"

#include <cstdlib>
#include <new>

std::atomic<size_t> largestAllocation = 0;

void* operator new(size_t size) {
  size_t largest = largestAllocation;
  while (size > largest && !largestAllocation.compare_exchange_weak(largest, size)) {
  }
  if (void* const memory = std::malloc(size ? size : 1)) return memory;
  throw std::bad_alloc();
}

void operator delete(void* memory) noexcept {
  std::free(memory);
}

void operator delete(void* memory, size_t) noexcept {
  std::free(memory);
}
