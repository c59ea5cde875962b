#pragma once

#include <curl/curl.h>

#include <functional>
#include <optional>

#include "base/Files.h"
#include "platform/net/HttpDelivery.h"

namespace platform {

/// One running request of the libcurl transport: its handle with all settings, and what comes back.
/// Lives on the transport's thread.
class CurlTransfer {
 public:
  /// `authorities` is a PEM file of whom to trust; the system's when empty.
  CurlTransfer(const HttpRequest& request, std::shared_ptr<HttpDelivery> delivery,
               const QString& authorities);
  ~CurlTransfer();
  CurlTransfer(const CurlTransfer&) = delete;
  CurlTransfer& operator=(const CurlTransfer&) = delete;

  CURL* easy() const { return easy_; }
  /// Why it cannot even start.
  const Error& refusal() const { return refusal_; }

  /// Hands out what this turn of the loop has brought.
  void flush();
  void finish(CURLcode code);

  /// When nothing may have moved for too long, unless something does until then.
  int64_t silentAtMs() const;

  /// Called when the receiver has enough waiting. resume() goes on.
  std::function<void()> whenPaused;
  void resume();

  const std::shared_ptr<HttpDelivery> delivery;

 private:
  template <class Value>
  void set(CURLoption option, Value value) {
    curl_easy_setopt(easy_, option, value);
  }
  void setBasics(const QString& authorities);
  void setMethod();
  void openBody();
  void setHeaders();
  void setAddress();
  void refuse(const char* reason);

  void moved();
  void takeHeader(QByteArray line);
  void passCookiesOn();
  void tellResponse();

  static size_t onHeader(char* bytes, size_t one, size_t count, void* self);
  static size_t onData(char* bytes, size_t one, size_t count, void* self);
  static int onProgress(void* self, curl_off_t, curl_off_t received, curl_off_t total,
                        curl_off_t sent);
  static size_t onRead(char* to, size_t one, size_t count, void* self);
  static int onSeek(void* self, curl_off_t offset, int origin);

  const HttpRequest request_;
  CURL* const easy_;
  curl_slist* headers_ = nullptr;
  curl_slist* connectTo_ = nullptr;
  std::optional<base::File> body_;
  char errorText_[CURL_ERROR_SIZE] = {};
  Error refusal_;
  HttpResponse response_;
  bool answered_ = false;
  bool isResponseNew_ = false;  // not handed out yet
  bool isRefused_ = false;      // by the sink
  bool paused_ = false;
  QByteArray piece_;
  int64_t received_ = 0;
  int64_t sent_ = 0;
  int64_t sentTotal_ = 0;
  int64_t sentTold_ = 0;
  int64_t lastMoveMs_ = 0;
};

}  // namespace platform
