#include "sdk/crash/capture/TolmBinaryImageCollector.h"

#include <link.h>

#include <algorithm>
#include <filesystem>
#include <span>

#include "base/Format.h"
#include "base/Log.h"
#include "base/Text.h"
#include "sdk/crash/TolmDeviceUtil.h"
#include "sdk/crash/TolmLog.h"

namespace {

/// Empty when the notes hold none.
std::string_view buildIdIn(std::string_view notes) {
  const auto padded = [](size_t size) { return (size + 3) & ~size_t{3}; };
  while (notes.size() >= sizeof(ElfW(Nhdr))) {
    const auto& note = *reinterpret_cast<const ElfW(Nhdr)*>(notes.data());
    const size_t valueAt = sizeof note + padded(note.n_namesz);
    if (valueAt + note.n_descsz > notes.size()) break;
    if (note.n_type == NT_GNU_BUILD_ID) return notes.substr(valueAt, note.n_descsz);
    notes.remove_prefix(std::min(notes.size(), valueAt + padded(note.n_descsz)));
  }
  return {};
}

TolmMachImageInfo readImage(const dl_phdr_info& loaded) {
  std::error_code error;
  const std::filesystem::path path =
      *loaded.dlpi_name ? loaded.dlpi_name : std::filesystem::read_symlink("/proc/self/exe", error);
  TolmMachImageInfo image{path, path.filename(), loaded.dlpi_addr};
  for (const ElfW(Phdr) & segment : std::span(loaded.dlpi_phdr, loaded.dlpi_phnum)) {
    if (segment.p_type == PT_LOAD && (segment.p_flags & PF_X)) {
      image.size = std::max<uint64_t>(image.size, segment.p_vaddr + segment.p_memsz);
    } else if (segment.p_type == PT_NOTE && image.uuid.empty()) {
      const auto* const notes = reinterpret_cast<const char*>(image.base + segment.p_vaddr);
      image.uuid = base::toHex(buildIdIn({notes, segment.p_memsz}));
    }
  }
  if (!image.uuid.empty()) image.uuid.resize(32, '0');
  return image;
}

}  // namespace

std::string tolm::hexAddress(uint64_t address) {
  return base::format("0x%016llx", static_cast<unsigned long long>(address));
}

std::string TolmMachImageInfo::description() const {
  return tolm::hexAddress(base) + " - " + tolm::hexAddress(base + size) + " " + sname + " " + cpu +
         " <" + uuid + "> " + name;
}

tolm::AppInfo TolmMachImageInfo::appInfo() const {
  return {sname, cpu, uuid, tolm::hexAddress(base)};
}

TolmBinaryImageCollector::TolmBinaryImageCollector() {
  ::dl_iterate_phdr(
      [](dl_phdr_info* loaded, size_t, void* images) {
        static_cast<decltype(images_)*>(images)->push_back(readImage(*loaded));
        return 0;
      },
      &images_);
  std::erase_if(images_, [](const TolmMachImageInfo& image) {
    const bool isUseless = image.uuid.empty() || image.size == 0;
    if (isUseless) tolm::logWarning("GetImageInfo failed with name " + image.name);
    return isUseless;
  });
  const std::string cpu = TolmDeviceUtil::getCPUArchName();
  for (TolmMachImageInfo& image : images_) image.cpu = cpu;
}

const TolmMachImageInfo* TolmBinaryImageCollector::getImageByAddr(uint64_t address) const {
  const auto found = std::ranges::find_if(images_, [address](const TolmMachImageInfo& image) {
    return address >= image.base && address <= image.base + image.size;
  });
  return found == images_.end() ? nullptr : &*found;
}
