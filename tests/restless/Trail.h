#pragma once

#include <cstdio>
#include <string>

namespace restless {

/// What has happened to one phone, line by line. It is written at once, so that a crash leaves it
/// whole.
class Trail {
 public:
  explicit Trail(const std::string& path) : file_(std::fopen(path.c_str(), "we")) {}
  ~Trail() { std::fclose(file_); }
  Trail(const Trail&) = delete;
  Trail& operator=(const Trail&) = delete;

  void add(const std::string& line) {
    std::fputs((line + '\n').c_str(), file_);
    std::fflush(file_);
  }

 private:
  std::FILE* const file_;
};

}  // namespace restless
