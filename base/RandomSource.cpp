#include "base/RandomSource.h"

#include <cstdio>

#include "base/Process.h"

namespace base {

uint64_t RandomSource::next() {
  uint64_t number = 0;
  fill(&number, sizeof number);
  return number;
}

uint64_t RandomSource::below(uint64_t limit) {
  if (limit == 0) return 0;
  const uint64_t unfair = -limit % limit;  // the first numbers that would make small ones likelier
  uint64_t number = next();
  while (number < unfair) number = next();
  return number % limit;
}

std::string RandomSource::bytes(size_t size) {
  std::string bytes(size, '\0');
  fill(bytes.data(), size);
  return bytes;
}

std::string RandomSource::uuid() {
  uint64_t numbers[2] = {};
  fill(numbers, sizeof numbers);
  const uint64_t high = (numbers[0] & ~0xF000ULL) | 0x4000;
  const uint64_t low = (numbers[1] & ~(3ULL << 62)) | (2ULL << 62);
  char text[37];
  std::snprintf(text, sizeof text, "%08llX-%04llX-%04llX-%04llX-%012llX",
                static_cast<unsigned long long>(high >> 32),
                static_cast<unsigned long long>(high >> 16 & 0xFFFF),
                static_cast<unsigned long long>(high & 0xFFFF),
                static_cast<unsigned long long>(low >> 48),
                static_cast<unsigned long long>(low & 0xFFFFFFFFFFFF));
  return text;
}

RandomSource& random() {
  return Process::current().world().random();
}

}  // namespace base
