#include "sdk/crash/capture/TolmStackCollector.h"

#include <dlfcn.h>

#include <algorithm>

#include "base/Format.h"

namespace {

constexpr size_t kMaxSymbolLength = 98;

/// Empty when the loader knows no symbol there.
std::string symbolicate(uint64_t address) {
  Dl_info found;
  if (!::dladdr(reinterpret_cast<void*>(address), &found) || !found.dli_sname) return {};
  const uint64_t distance = address - reinterpret_cast<uintptr_t>(found.dli_saddr);
  return (found.dli_sname + (" + " + std::to_string(distance))).substr(0, kMaxSymbolLength);
}

}  // namespace

std::string TolmCrashAddrInfo::getFullStackLine() const {
  return base::format("%-2d %-30s %s ", index, moduleName.c_str(), tolm::hexAddress(addr).c_str()) +
         lineStr;
}

std::string TolmThreadInfo::getCurrThreadUUID() const {
  std::string text;
  for (const TolmCrashAddrInfo& frame : threadStacks) text += std::to_string(frame.offset);
  return text;
}

std::string TolmThreadInfo::getCurrThreadStackLines() const {
  std::string text;
  for (const TolmCrashAddrInfo& frame : threadStacks) text += frame.getFullStackLine() + '\n';
  return text;
}

bool TolmThreadInfo::runsThrough(const QStringList& images) const {
  return std::ranges::any_of(images, [this](const QString& image) {
    return std::ranges::any_of(threadStacks, [name = image.toStdString()](const auto& frame) {
      return frame.moduleName == name;
    });
  });
}

std::string TolmThreadInfo::description() const {
  return base::format("Thread %d name: %s\nThread %d%s:\n", threadIndex, threadName.c_str(),
                      threadIndex, isCrashThread ? " Crashed" : "") +
         getCurrThreadStackLines();
}

std::vector<TolmThreadInfo> TolmStackCollector::collectThreads(pid_t crashed,
                                                               const tolm::Backtrace& trace) {
  const std::vector<pid_t> all = tolm::allThreads();
  std::vector<pid_t> others = all;
  std::erase(others, crashed);
  auto traces = tolm::backtracesOf(others);
  if (crashed != 0) traces[crashed] = trace.addresses();
  std::vector<TolmThreadInfo> threads;
  for (const pid_t id : all) {
    threads.push_back({id == crashed, static_cast<int>(threads.size()), tolm::threadName(id),
                       createAddrInfos(traces[id])});
  }
  return threads;
}

std::vector<TolmCrashAddrInfo> TolmStackCollector::createAddrInfos(
    const std::vector<uintptr_t>& addresses) {
  std::vector<TolmCrashAddrInfo> frames;
  for (int index = 0; const uint64_t address : addresses) {
    if (const TolmMachImageInfo* const image = images_.getImageByAddr(address)) {
      const uint64_t offset = (address & ~uint64_t{15}) - image->base;
      frames.push_back({index, address, image->sname, lineOf(address, *image), offset});
    }
    ++index;
  }
  return frames;
}

std::string TolmStackCollector::lineOf(uint64_t address, const TolmMachImageInfo& image) {
  std::string& line = lines_[address];
  const bool isOwnImage = &image == &images_.getAllBinarys().front();
  if (line.empty() && (needSymbol || !isOwnImage)) line = symbolicate(address);
  if (line.empty()) {
    line = tolm::hexAddress(image.base) + " + " +
           std::to_string((address & ~uint64_t{15}) - image.base);
  }
  return line;
}
