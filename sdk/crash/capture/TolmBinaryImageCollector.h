#pragma once

#include "sdk/crash/wire/Packages.h"

/// The program or one of its shared libraries, as it lies in memory.
struct TolmMachImageInfo {
  std::string name;
  /// Without the folder.
  std::string sname;
  uint64_t base = 0;
  /// Up to the end of its code.
  uint64_t size = 0;
  /// The build id, cut or padded to 32 hexadecimal digits.
  std::string uuid;
  std::string cpu;

  std::string description() const;
  tolm::AppInfo appInfo() const;
};

/// The images that are loaded at the moment when it is made.
class TolmBinaryImageCollector {
 public:
  TolmBinaryImageCollector();

  /// The program first.
  const std::vector<TolmMachImageInfo>& getAllBinarys() const { return images_; }
  /// Null when no image covers the address.
  const TolmMachImageInfo* getImageByAddr(uint64_t address) const;

 private:
  std::vector<TolmMachImageInfo> images_;
};

namespace tolm {
/// "0x" and sixteen digits.
std::string hexAddress(uint64_t address);
}  // namespace tolm
