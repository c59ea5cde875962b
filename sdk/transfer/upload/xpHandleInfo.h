#pragma once

#include <curl/curl.h>

#include "sdk/transfer/upload/UploadTransport.h"

/// One running request of the transfer loop: its handle, what it sends and what has come back.
/// Lives on the loop's thread.
class xpHandleInfo {
 public:
  explicit xpHandleInfo(UploadRequest request);
  ~xpHandleInfo();
  xpHandleInfo(const xpHandleInfo&) = delete;
  xpHandleInfo& operator=(const xpHandleInfo&) = delete;

  CURL* handle() const { return handle_; }
  const std::string& taskID() const { return request_.taskID; }
  void complete(int32_t code) const;
  /// Ended by its task: its trace is no news.
  void completeStopped() const;

 private:
  /// Where the library has got to in the contents of one part.
  struct Part {
    std::shared_ptr<const std::string> contents;
    size_t read = 0;
  };

  std::string setBody();
  std::string setSmallBody();
  void setForm();
  static size_t readPart(char* to, size_t one, size_t count, void* part);
  static int seekPart(void* part, curl_off_t offset, int origin);
  static size_t curl_writer(char* bytes, size_t one, size_t count, void* self);
  static int xferinfo(void* self, curl_off_t, curl_off_t, curl_off_t total, curl_off_t sent);
  static int my_trace(CURL*, curl_infotype type, char* bytes, size_t size, void* self);
  std::string logTrace() const;

  const UploadRequest request_;
  CURL* const handle_;
  curl_mime* form_ = nullptr;
  std::string smallBody_;
  curl_slist* headers_ = nullptr;
  std::vector<Part> parts_;
  std::string response_;
  std::string trace_;
  curl_infotype lastTraced_ = CURLINFO_END;
  int64_t lastProgressMs_ = 0;
};
