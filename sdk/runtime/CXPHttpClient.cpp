#include "sdk/runtime/CXPHttpClient.h"

#include <algorithm>
#include <atomic>

#include "base/Format.h"
#include "base/Process.h"
#include "base/Text.h"
#include "sdk/runtime/XpFile.h"
#include "sdk/runtime/XpLog.h"
#include "sdk/runtime/XpSystem.h"
#include "sdk/runtime/XpText.h"
#include "sdk/runtime/http/HttpLog.h"
#include "sdk/runtime/http/HttpWorker.h"

using runtime::HttpForm;
using runtime::HttpRequest;
using runtime::HttpResponse;
using runtime::HttpUrl;
using runtime::HttpWorker;
using xp::io::CFile;

namespace {

/// Numbers the requests of the program for the log.
struct LogIds {
  std::atomic<uint64_t> next{1};
};

std::string newBoundary() {
  constexpr std::string_view kLetters =
      "0123456789abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ";
  std::string boundary;
  for (int i = 0; i < 6; ++i)
    boundary += kLetters[static_cast<size_t>(xp_rand()) % kLetters.size()];
  return boundary;
}

/// A name inside quotes of a form's head: it must not end them or begin a line.
std::string quotable(std::string_view name) {
  std::string text;
  for (const char c : name) {
    if (c == '"' || c == '\r' || c == '\n') {
      text += base::format("%%%02X", static_cast<unsigned char>(c));
    } else {
      text += c;
    }
  }
  return text;
}

/// The head of a form's file part.
std::string filePart(const HttpForm& form, const std::string& field, const std::string& fileName) {
  std::string text = "--" + form.boundary + "\r\nContent-Disposition: form-data; name=\"" +
                     quotable(field) + "\"; ";
  if (!fileName.empty()) text += "filename=\"" + quotable(CFile::GetFileName(fileName)) + "\"\r\n";
  return text +
         "Content-Type: application/octet-stream\r\nContent-Transfer-Encoding: binary\r\n\r\n";
}

}  // namespace

/// The client's side, on the owner task. Its worker's side only sends calls here, each with the
/// number of its request, so that a cancelled one is never heard of again.
class CXPHttpClient::Impl {
 public:
  Impl(CXPHttpClient& self, CScopePtr<CXPTaskBase> owner) : self_(self), owner_(std::move(owner)) {}
  ~Impl() {
    // Releases the file first, so that a resume finds its final length.
    if (running && !file.empty()) cancel();
    worker->end();
  }

  bool start(std::optional<HttpUrl> url, HttpRequest request);
  bool download(std::optional<HttpUrl> url, const std::filesystem::path& file, bool resume,
                std::optional<int64_t> modifiedSince);
  bool send(std::optional<HttpUrl> url, HTTPMETHOD method, std::string body);
  void cancel();
  /// Logs why a call is refused and returns false.
  bool refuse(XPLogLevel level, const std::string& why) const {
    runtime::httpLog(settings.logId, level, why);
    return false;
  }
  HttpForm& form();
  std::string encoded(const std::string& text) const {
    return settings.gbk ? xp::gbk(text).value_or(text) : text;
  }

  std::weak_ptr<IHttpClientSink> sink;
  /// What the next request starts from.
  HttpRequest settings;
  std::optional<HttpForm> fields;
  std::atomic<bool> running{false};
  HttpResponse response;
  /// That the last request downloads to.
  std::filesystem::path file;
  std::any customData;
  const std::shared_ptr<HttpWorker> worker = std::make_shared<HttpWorker>();

 private:
  HttpWorker::Events eventsFor(uint64_t number);
  void completed(HttpResponse last);

  CXPHttpClient& self_;
  const CScopePtr<CXPTaskBase> owner_;
  uint64_t number_ = 0;
  CScopeSource scope_;
};

HttpWorker::Events CXPHttpClient::Impl::eventsFor(uint64_t number) {
  // The client may be gone when the worker calls: nothing of it is touched but on the owner task,
  // and there only if the request is still wanted. Without an owner it is the worker's own task:
  // the call comes after the worker's step, which the sink may cancel or replace.
  const CScopePtr<CXPTaskBase> task = owner_ ? owner_ : worker->task();
  const auto toOwner = [task, alive = scope_.Holder(), this, number](auto call) {
    CXPTaskBase::PushTask(task, CScopeCall(alive, [this, number, call = std::move(call)]() mutable {
                            if (running && number == number_) call();
                          }));
  };
  HttpWorker::Events events;
  events.tell = [this, toOwner](auto call) {
    toOwner([this, call = std::move(call)] {
      if (const auto receiver = sink.lock()) call(*receiver, self_);
    });
  };
  events.redirected = [this, toOwner, number](HttpResponse soFar, std::string url) {
    toOwner([this, number, soFar = std::move(soFar), url = std::move(url)]() mutable {
      response = std::move(soFar);
      const CScopeHolder alive = scope_.Holder();
      const auto keep = worker;
      if (const auto receiver = sink.lock()) receiver->OnRedirected(self_, url);
      if (!alive.expired() && running && number == number_) keep->followRedirect(std::move(url));
    });
  };
  events.completed = [this, toOwner](HttpResponse last) {
    toOwner([this, last = std::move(last)]() mutable { completed(std::move(last)); });
  };
  return events;
}

void CXPHttpClient::Impl::completed(HttpResponse last) {
  response = std::move(last);
  const HttpResult result = response.result;
  runtime::httpLog(
      settings.logId, XPLogLevel::debug,
      base::format(" notify OnDownloadComplete dwCode[%u]", static_cast<unsigned>(result)));
  settings.logId = 0;
  running = false;
  // The last thing to do: the sink may start the next request or destroy the client.
  if (const auto receiver = sink.lock()) receiver->OnDownloadComplete(self_, result);
}

bool CXPHttpClient::Impl::start(std::optional<HttpUrl> url, HttpRequest request) {
  if (running) {
    xpsyslog(XPLogLevel::error, "Http", __LINE__, "Id[%llu] Error Download,m_bRunning[1] [%s]",
             static_cast<unsigned long long>(settings.logId), url ? url->text.c_str() : "");
    return false;
  }
  running = true;
  ++number_;
  response = {};
  if (settings.logId == 0) settings.logId = base::shared<LogIds>()->next++;
  request.logId = settings.logId;
  file = request.download;
  // Headers and form fields belong to one request.
  settings.headers.clear();
  settings.overrides.clear();
  fields.reset();
  if (!url) {
    runtime::httpLog(settings.logId, XPLogLevel::error, "Error CrackUrl Fail");
    if (!owner_) {
      worker->refuse(eventsFor(number_));
      return true;
    }
    // Told like every other failure, after the call.
    CXPTaskBase::PushTask(owner_, CScopeCall(scope_.Holder(), [this, number = number_] {
                            if (number != number_ || !running) return;
                            completed({.result = HttpResult::badRequest});
                          }));
    return true;
  }
  request.url = std::move(*url);
  worker->request(std::move(request), eventsFor(number_));
  return true;
}

bool CXPHttpClient::Impl::download(std::optional<HttpUrl> url, const std::filesystem::path& file,
                                   bool resume, std::optional<int64_t> modifiedSince) {
  HttpRequest request = settings;
  request.download = file;
  request.resume = request.resume || resume;
  request.modifiedSince = modifiedSince;
  return start(std::move(url), std::move(request));
}

bool CXPHttpClient::Impl::send(std::optional<HttpUrl> url, HTTPMETHOD method, std::string body) {
  HttpRequest request = settings;
  request.post = method == HTTPMETHOD::post;
  request.body = std::move(body);
  return start(std::move(url), std::move(request));
}

void CXPHttpClient::Impl::cancel() {
  ++number_;
  running = false;
  response = {};
  worker->cancel(!file.empty());
  file.clear();
}

HttpForm& CXPHttpClient::Impl::form() {
  if (!fields) fields = HttpForm{newBoundary(), ""};
  return *fields;
}

CXPHttpClient::CXPHttpClient(CScopePtr<CXPTaskBase> owner)
    : impl_(std::make_unique<Impl>(*this, std::move(owner))) {}
CXPHttpClient::~CXPHttpClient() = default;

void CXPHttpClient::SetSink(std::weak_ptr<IHttpClientSink> sink) {
  impl_->sink = std::move(sink);
}
void CXPHttpClient::SetRequestTimeout(base::Millis connect, base::Millis receive, uint32_t tries) {
  impl_->settings.connectTimeout = connect;
  impl_->settings.receiveTimeout = receive;
  impl_->settings.tries = tries;
}
void CXPHttpClient::SetMayRepeat(bool may) {
  impl_->settings.mayRepeat = may;
}
void CXPHttpClient::SetUseProxy(bool use) {
  impl_->settings.useProxy = use;
}
void CXPHttpClient::SetIpAndPortToBind(const std::string& address, uint16_t port) {
  impl_->settings.bindAddress = address;
  impl_->settings.bindPort = port;
}
void CXPHttpClient::SetMaxSegment(int size) {
  impl_->settings.maxSegment = size;
}
void CXPHttpClient::SetAcknowledgeTimeout(base::Millis limit) {
  impl_->settings.acknowledgeTimeout = limit;
}
void CXPHttpClient::SetLargestBuffer(size_t size) {
  impl_->settings.largestBuffer = size;
}
void CXPHttpClient::SetEventMask(int events) {
  impl_->settings.events = events;
}
void CXPHttpClient::SetAutoResume(bool resume) {
  impl_->settings.resume = resume;
}
void CXPHttpClient::SetUseGBKHead(bool gbk) {
  impl_->settings.gbk = gbk;
}
void CXPHttpClient::SetLogId(uint64_t id) {
  impl_->settings.logId = id;
}
uint64_t CXPHttpClient::GetLogId() const {
  return impl_->settings.logId;
}
void CXPHttpClient::SetCustomData(std::any data) {
  impl_->customData = std::move(data);
}
const std::any& CXPHttpClient::GetCustomData() const {
  return impl_->customData;
}

bool CXPHttpClient::AddInfo(const std::string& name, const std::string& value) {
  const std::string key(base::trim(name)), text(base::trim(value));
  if (key.empty() || text.empty() || runtime::hasControlBytes(key + text)) return false;
  const std::string lower = base::toLower(key);
  if (lower == "accept" || lower == "user-agent" || lower == "pragma") {
    impl_->settings.overrides[lower] = text;
  } else {
    impl_->settings.headers += key + ":" + text + "\r\n";
  }
  return true;
}
void CXPHttpClient::ClearRequestHeader() {
  impl_->settings.overrides.clear();
  impl_->settings.headers.clear();
}

bool CXPHttpClient::AddFormData(const std::string& name, const std::string& value) {
  if (name.empty()) return false;
  HttpForm& form = impl_->form();
  form.preamble += "--" + form.boundary + "\r\nContent-Disposition: form-data; name=\"" +
                   quotable(impl_->encoded(name)) + "\"\r\n\r\n" + impl_->encoded(value) + "\r\n";
  return true;
}
void CXPHttpClient::ResetFormData() {
  impl_->fields.reset();
}

bool CXPHttpClient::DownloadToBuffer(const std::string& url, std::optional<int64_t> modifiedSince) {
  if (url.empty()) return false;
  HttpRequest request = impl_->settings;
  request.modifiedSince = modifiedSince;
  return impl_->start(HttpUrl::parse(url), std::move(request));
}

bool CXPHttpClient::Download(const std::string& url, const std::filesystem::path& file, bool resume,
                             std::optional<int64_t> modifiedSince) {
  if (url.empty() || file.empty())
    return impl_->refuse(XPLogLevel::error, "Error Download,Param Error");
  return impl_->download(HttpUrl::parse(url), file, resume, modifiedSince);
}
bool CXPHttpClient::Download(const std::string& path, uint16_t port,
                             const std::vector<std::string>& hosts,
                             const std::filesystem::path& file, bool resume,
                             std::optional<int64_t> modifiedSince) {
  if (hosts.empty()) return impl_->refuse(XPLogLevel::warning, "Download:strHost is empty");
  if (file.empty()) return impl_->refuse(XPLogLevel::warning, "Download:strFileName is empty");
  return impl_->download(HttpUrl::parse(path, port, hosts), file, resume, modifiedSince);
}

bool CXPHttpClient::HttpRequestToBuffer(const std::string& url, HTTPMETHOD method,
                                        std::string body) {
  return !url.empty() && impl_->send(HttpUrl::parse(url), method, std::move(body));
}
bool CXPHttpClient::HttpRequestToBuffer(const std::string& path, uint16_t port,
                                        const std::vector<std::string>& hosts, HTTPMETHOD method,
                                        std::string body) {
  if (hosts.empty())
    return impl_->refuse(XPLogLevel::warning, " HttpRequestToBuffer:strHost is empty");
  return impl_->send(HttpUrl::parse(path, port, hosts), method, std::move(body));
}

bool CXPHttpClient::Upload(const std::string& url, std::string body) {
  return !body.empty() && HttpRequestToBuffer(url, HTTPMETHOD::post, std::move(body));
}

bool CXPHttpClient::UploadFile(const std::string& url, const std::filesystem::path& file,
                               uint64_t offset) {
  if (url.empty() || file.empty()) return false;
  HttpRequest request = impl_->settings;
  request.post = true;
  request.upload = file;
  request.uploadOffset = offset;
  return impl_->start(HttpUrl::parse(url), std::move(request));
}

bool CXPHttpClient::UploadFormData(const std::string& url, const std::string& fieldName,
                                   std::string data, const std::string& fileName) {
  if (url.empty() || (data.empty() && !impl_->fields)) return false;
  HttpRequest request = impl_->settings;
  request.post = true;
  request.form = impl_->form();
  if (!data.empty()) {
    request.form->preamble +=
        filePart(*request.form, impl_->encoded(fieldName), impl_->encoded(fileName));
  }
  request.body = std::move(data);
  return impl_->start(HttpUrl::parse(url), std::move(request));
}

bool CXPHttpClient::UploadFormFile(const std::string& url, const std::string& fieldName,
                                   const std::filesystem::path& file) {
  if (url.empty() || file.empty()) return false;
  HttpRequest request = impl_->settings;
  request.post = true;
  request.form = impl_->form();
  request.form->preamble +=
      filePart(*request.form, impl_->encoded(fieldName), impl_->encoded(file.filename()));
  request.upload = file;
  return impl_->start(HttpUrl::parse(url), std::move(request));
}

bool CXPHttpClient::Post(const std::string& ip, uint16_t port, std::string head, std::string body) {
  if (ip.empty() || head.empty()) return false;
  HttpRequest request = impl_->settings;
  request.rawHead = std::move(head);
  request.body = std::move(body);
  return impl_->start(HttpUrl::parse("/", port, {ip}), std::move(request));
}

bool CXPHttpClient::IsRunning() const {
  return impl_->running;
}
void CXPHttpClient::CancelDownload() {
  impl_->cancel();
}

uint32_t CXPHttpClient::GetStatusCode() const {
  return impl_->response.status;
}
const std::string& CXPHttpClient::GetDownloadedBuffer() const {
  return impl_->response.body;
}
const std::filesystem::path& CXPHttpClient::GetDownloadedFilePath() const {
  return impl_->file;
}
std::string CXPHttpClient::GetRawResponseHeader() const {
  return impl_->response.head.text();
}
std::optional<std::string> CXPHttpClient::QueryInfo(const std::string& name) const {
  return impl_->response.head.find(name);
}

std::string CXPHttpClient::GetResponseFileName(const std::string& header) const {
  constexpr std::string_view kMark = "filename=";
  const std::string value = QueryInfo(header).value_or("");
  if (const size_t at = value.find(kMark); at != std::string::npos) {
    std::string_view name = std::string_view(value).substr(at + kMark.size());
    if (name.size() > 2 && name.front() == '"') name = name.substr(1, name.find('"', 1) - 1);
    return CFile::GetFileName(name);
  }
  const std::string& url = impl_->response.url;
  return CFile::GetFileName(std::string_view(url).substr(0, url.find('?')));
}

CXPHttpClient::Server CXPHttpClient::GetIpAndPort() const {
  return impl_->worker->connection().named;
}
CXPHttpClient::Server CXPHttpClient::GetPeerName() const {
  return impl_->worker->connection().peer;
}
int64_t CXPHttpClient::NativeSocket() const {
  return impl_->worker->connection().descriptor;
}
