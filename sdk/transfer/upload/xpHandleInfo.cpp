#include "sdk/transfer/upload/xpHandleInfo.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "base/Clock.h"
#include "base/RandomSource.h"
#include "base/Text.h"
#include "base/net/CurlSocket.h"
#include "sdk/transfer/upload/UploadLog.h"
#include "sdk/transfer/upload/xpToolKit.h"

namespace {

constexpr int64_t kProgressMs = 100;
/// No answer of the service comes near it.
constexpr size_t kMostResponse = 16 << 20;
/// What is reported of one request, apart from the last piece.
constexpr size_t kMostTrace = 64 << 10;
/// The library sends a body of up to 64 KB along with the header when it lies in one piece. A form
/// goes out bit by bit, and the server's thread wakes for each.
constexpr size_t kMostInOnePiece = 60 << 10;

}  // namespace

xpHandleInfo::xpHandleInfo(UploadRequest request)
    : request_(std::move(request)), handle_(base::newCurl()) {
  const auto set = [this](CURLoption option, auto value) {
    curl_easy_setopt(handle_, option, value);
  };
  set(CURLOPT_URL, request_.url.c_str());
  set(CURLOPT_PROTOCOLS_STR, "http,https");
  set(CURLOPT_TCP_KEEPALIVE, 1L);
  set(CURLOPT_TCP_KEEPIDLE, 120L);
  set(CURLOPT_TCP_KEEPINTVL, 60L);
  set(CURLOPT_TIMEOUT, 600L);
  set(CURLOPT_UPLOAD_BUFFERSIZE, 122'880L);
  set(CURLOPT_WRITEFUNCTION, &curl_writer);
  set(CURLOPT_WRITEDATA, this);
  set(CURLOPT_NOPROGRESS, 0L);
  set(CURLOPT_XFERINFOFUNCTION, &xferinfo);
  set(CURLOPT_XFERINFODATA, this);
  set(CURLOPT_VERBOSE, 1L);
  set(CURLOPT_DEBUGFUNCTION, &my_trace);
  set(CURLOPT_DEBUGDATA, this);
  const std::string boundary = setBody();
  for (const auto& [name, value] : request_.headers) {
    // This form sends a header without a value instead of leaving it out.
    std::string line = value.empty() ? name + ";" : name + ": " + value;
    if (name == "Content-Type" && !boundary.empty()) line += "; boundary=" + boundary;
    headers_ = curl_slist_append(headers_, line.c_str());
  }
  set(CURLOPT_HTTPHEADER, headers_);
}

xpHandleInfo::~xpHandleInfo() {
  curl_easy_cleanup(handle_);
  curl_mime_free(form_);
  curl_slist_free_all(headers_);
}

/// Gives the boundary of the parts, unless the library chooses one.
std::string xpHandleInfo::setBody() {
  size_t size = 0;
  for (const auto& [name, contents] : request_.parts) size += contents->size();
  if (size <= kMostInOnePiece) return setSmallBody();
  setForm();
  return {};
}

std::string xpHandleInfo::setSmallBody() {
  std::string boundary = "------------------------" + base::toHex(base::random().bytes(8));
  for (const auto& [name, contents] : request_.parts) {
    smallBody_ += "--" + boundary + "\r\nContent-Disposition: form-data; name=\"" + name +
                  "\"\r\n\r\n" + *contents + "\r\n";
  }
  smallBody_ += "--" + boundary + "--\r\n";
  curl_easy_setopt(handle_, CURLOPT_POSTFIELDSIZE_LARGE,
                   static_cast<curl_off_t>(smallBody_.size()));
  curl_easy_setopt(handle_, CURLOPT_POSTFIELDS, smallBody_.data());
  return boundary;
}

void xpHandleInfo::setForm() {
  form_ = curl_mime_init(handle_);
  parts_.reserve(request_.parts.size());
  for (const auto& [name, contents] : request_.parts) {
    parts_.push_back({contents});
    curl_mimepart* const part = curl_mime_addpart(form_);
    curl_mime_name(part, name.c_str());
    curl_mime_data_cb(part, static_cast<curl_off_t>(contents->size()), &readPart, &seekPart,
                      nullptr, &parts_.back());
  }
  curl_easy_setopt(handle_, CURLOPT_MIMEPOST, form_);
}

size_t xpHandleInfo::readPart(char* to, size_t one, size_t count, void* part) {
  auto& self = *static_cast<Part*>(part);
  const size_t size = std::min(one * count, self.contents->size() - self.read);
  std::memcpy(to, self.contents->data() + self.read, size);
  self.read += size;
  return size;
}

int xpHandleInfo::seekPart(void* part, curl_off_t offset, int origin) {
  if (origin != SEEK_SET) return CURL_SEEKFUNC_CANTSEEK;
  static_cast<Part*>(part)->read = static_cast<size_t>(offset);
  return CURL_SEEKFUNC_OK;
}

size_t xpHandleInfo::curl_writer(char* bytes, size_t one, size_t count, void* self) {
  std::string& response = static_cast<xpHandleInfo*>(self)->response_;
  if (response.size() + one * count > kMostResponse) return 0;
  response.append(bytes, one * count);
  return one * count;
}

int xpHandleInfo::xferinfo(void* self, curl_off_t, curl_off_t, curl_off_t total, curl_off_t sent) {
  auto& info = *static_cast<xpHandleInfo*>(self);
  const int64_t now = base::clock().monotonicMs();
  if (sent == 0 || now - info.lastProgressMs_ < kProgressMs) return 0;
  info.lastProgressMs_ = now;
  info.request_.progress(sent, total);
  return 0;
}

int xpHandleInfo::my_trace(CURL*, curl_infotype type, char* bytes, size_t size, void* self) {
  const char* const start = type == CURLINFO_TEXT         ? "i:["
                            : type == CURLINFO_HEADER_IN  ? "rh:["
                            : type == CURLINFO_HEADER_OUT ? "sh:["
                            : type == CURLINFO_DATA_IN    ? "rd:["
                                                          : nullptr;
  auto& info = *static_cast<xpHandleInfo*>(self);
  if (!start || info.trace_.size() > kMostTrace) return 0;
  // A key may come in two pieces, and only a whole one is found and masked.
  const bool goesOn = std::exchange(info.lastTraced_, type) == type && type == CURLINFO_DATA_IN;
  goesOn ? info.trace_.pop_back() : void(info.trace_ += start);
  info.trace_.append(bytes, std::min(size, kMostTrace)) += ']';
  return 0;
}

std::string xpHandleInfo::logTrace() const {
  std::string trace = xpToolKit::maskKeys(trace_);
  uploadInfo("ts:" + trace);
  return trace;
}

void xpHandleInfo::complete(int32_t code) const {
  request_.completion(code, xpToolKit::stripSpace(logTrace()), response_);
}

void xpHandleInfo::completeStopped() const {
  logTrace();
  request_.completion(0, {}, response_);
}
