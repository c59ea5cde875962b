#include "sdk/runtime/XpFile.h"

#include <dirent.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>

#include "sdk/runtime/XpLog.h"

namespace xp::io {
namespace {

constexpr int64_t kStep = 1024;

struct FolderCloser {
  void operator()(DIR* folder) const { closedir(folder); }
};
using Folder = std::unique_ptr<DIR, FolderCloser>;

Folder openFolder(const std::string& path) {
  Folder folder(opendir(path.c_str()));
  if (!folder) {
    xpsyslog(XPLogLevel::error, "xpfile", __LINE__, "opendir fail. sPath:%s, errno:%d",
             path.c_str(), errno);
  }
  return folder;
}

/// Links count as files, so that a walk never leaves the folder or runs in circles.
unsigned char kindOf(const std::string& path, const dirent& entry) {
  if (entry.d_type == DT_LNK) return DT_REG;
  if (entry.d_type != DT_UNKNOWN) return entry.d_type;
  struct stat info {};
  if (lstat(path.c_str(), &info) != 0) return DT_UNKNOWN;
  return S_ISDIR(info.st_mode)                            ? DT_DIR
         : S_ISREG(info.st_mode) || S_ISLNK(info.st_mode) ? DT_REG
                                                          : DT_UNKNOWN;
}

void walk(DIR* folder, const std::string& path, int depth, int kinds,
          std::vector<std::string>& names) {
  while (const dirent* const entry = readdir(folder)) {
    const std::string name = entry->d_name;
    const bool hidden = name.starts_with('.');
    if (name == "." || name == ".." || (hidden && !(kinds & CDirectory::kHidden))) continue;
    const std::string full = path + "/" + name;
    const unsigned char kind = kindOf(full, *entry);
    if (kind == DT_REG && (kinds & CDirectory::kFiles)) names.push_back(full);
    if (kind != DT_DIR) continue;
    if (kinds & CDirectory::kFolders) names.push_back(full);
    if (depth == 1) continue;
    if (const Folder below = openFolder(full)) walk(below.get(), full, depth - 1, kinds, names);
  }
}

}  // namespace

bool CFile::Open(const std::string& path, const char* mode) {
  if (file_) {
    xpsyslog(XPLogLevel::warning, "xpfile", __LINE__, "CFile object is under used!");
    return false;
  }
  file_.reset(std::fopen(path.c_str(), mode));
  if (!file_) {
    xpsyslog(XPLogLevel::debug, "xpfile", __LINE__, "failed to open file[%s]!", path.c_str());
    return false;
  }
  path_ = path;
  return true;
}

bool CFile::Close() {
  return !file_ || std::fclose(file_.release()) == 0;
}

int64_t CFile::Read(char* buffer, int64_t size) {
  if (!file_) return -1;
  return static_cast<int64_t>(std::fread(buffer, 1, static_cast<size_t>(size), file_.get()));
}

int64_t CFile::Read(std::string& text, int64_t size) {
  if (!file_) return -1;
  char piece[kStep];
  int64_t done = 0;
  while (done < size) {
    const int64_t got = Read(piece, std::min(kStep, size - done));
    if (got <= 0) break;
    text.append(piece, static_cast<size_t>(got));
    done += got;
  }
  return done;
}

int64_t CFile::Write(std::string_view bytes) {
  if (!file_) return -1;
  return static_cast<int64_t>(std::fwrite(bytes.data(), 1, bytes.size(), file_.get()));
}

int64_t CFile::GetPos() const {
  return file_ ? ftello(file_.get()) : -1;
}

int64_t CFile::GetSize() const {
  if (!file_) return -1;
  const off_t place = ftello(file_.get());
  if (fseeko(file_.get(), 0, SEEK_END) != 0) return -1;
  const off_t size = ftello(file_.get());
  return fseeko(file_.get(), place, SEEK_SET) == 0 ? size : -1;
}

bool CFile::Seek(int64_t offset, eSeekWhence whence) {
  constexpr int kOrigins[] = {SEEK_SET, SEEK_CUR, SEEK_END};
  return file_ && fseeko(file_.get(), offset, kOrigins[static_cast<int>(whence)]) == 0;
}

bool CFile::SetSize(int64_t size) {
  // What waits in the buffer would land behind the new end later.
  return Flush() && ftruncate(fileno(file_.get()), size) == 0;
}

bool CFile::Flush() {
  return file_ && std::fflush(file_.get()) == 0;
}

std::string CFile::GetFolderName() const {
  const size_t slash = path_.find_last_of("/\\");
  return slash == std::string::npos ? "" : path_.substr(0, slash);
}

std::string CFile::GetFileName(std::string_view path) {
  return std::string(path.substr(path.find_last_of("/\\") + 1));
}

bool CFile::Stat(const std::string& path, struct stat& info) {
  return stat(path.c_str(), &info) == 0;
}

bool CFile::IsExisted(const std::string& path) {
  return access(path.c_str(), F_OK) == 0 || errno != ENOENT;
}

bool CFile::Remove(const std::string& path) {
  return std::remove(path.c_str()) == 0;
}

bool CDirectory::IsDir(const std::string& path) {
  return openFolder(path) != nullptr;
}

bool CDirectory::Create(const std::string& path) {
  const size_t last = path.find_last_not_of("/\\");
  if (last == std::string::npos) return false;
  const size_t slash = path.find_last_of("/\\", last);
  const std::string parent = slash == std::string::npos ? "" : path.substr(0, slash);
  if (!parent.empty() && !IsExisted(parent) && !Create(parent)) {
    xpsyslog(XPLogLevel::warning, "xpfile", __LINE__, "failed to create path [%s]!",
             parent.c_str());
    return false;
  }
  if (IsExisted(path)) {
    xpsyslog(XPLogLevel::warning, "xpfile", __LINE__, "path [%s] is aready existed!", path.c_str());
    return false;
  }
  return mkdir(path.c_str(), 0777) == 0;
}

bool CDirectory::List(const std::string& path, std::vector<std::string>& names, int depth,
                      int kinds) {
  const Folder folder = path.empty() ? nullptr : openFolder(path);
  if (!folder) return false;
  walk(folder.get(), path, depth, kinds, names);
  std::sort(names.begin(), names.end());
  return true;
}

}  // namespace xp::io
