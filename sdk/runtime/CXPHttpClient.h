#pragma once

#include <any>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "sdk/runtime/CXPTaskBase.h"
#include "sdk/runtime/IHttpClientSink.h"

enum class HTTPMETHOD { get, post };

/// Sends one HTTP/1.1 request at a time: keeps the connection for the next one to the same server,
/// follows redirects, tries again when a connection breaks and goes on with half-done downloads.
/// The work is done on a task of the client's own; the sink is called on the owner task, on which
/// the client is also used and destroyed. Without an owner it is called on the client's own task.
/// Plain HTTP only: an https address is refused.
class CXPHttpClient {
 public:
  /// Events that the sink hears only when asked for; they join to a mask.
  enum Event { kConnecting = 1, kConnected = 2, kDownloadStart = 4, kProgress = 16 };

  explicit CXPHttpClient(CScopePtr<CXPTaskBase> owner);
  ~CXPHttpClient();
  CXPHttpClient(const CXPHttpClient&) = delete;
  CXPHttpClient& operator=(const CXPHttpClient&) = delete;

  // Settings for the next request.
  void SetSink(std::weak_ptr<IHttpClientSink> sink);
  /// For each address, for the longest silence, and how many connections are tried.
  void SetRequestTimeout(base::Millis connect, base::Millis receive, uint32_t tries);
  /// Whether what was sent whole is sent again when the connection ends without a response.
  void SetMayRepeat(bool may);
  /// Through the program's proxy (XPSetGlobalProxyInfo), if one is set.
  void SetUseProxy(bool use);
  void SetIpAndPortToBind(const std::string& address, uint16_t port);
  /// The largest TCP segments of a new connection; 0 leaves that to the system.
  void SetMaxSegment(int size);
  /// A new connection breaks when the server's machine acknowledges nothing for so long.
  void SetAcknowledgeTimeout(base::Millis limit);
  /// A longer body ends the request as a failure of storage.
  void SetLargestBuffer(size_t size);
  void SetEventMask(int events);
  /// Keep what a download's file already holds, as if each download said so.
  void SetAutoResume(bool resume);
  /// Form names and response heads are in GBK.
  void SetUseGBKHead(bool gbk);
  /// Begins the log lines of the next request; 0 takes the next free number.
  void SetLogId(uint64_t id);
  /// The number of the running request, or the one set for the next; 0 when there is none.
  uint64_t GetLogId() const;

  /// Whatever the caller wants to find again when the sink is called; kept until it is replaced.
  void SetCustomData(std::any data);
  const std::any& GetCustomData() const;

  // Headers and form fields of the next request only. False when the name or value is unusable.
  bool AddInfo(const std::string& name, const std::string& value);
  void ClearRequestHeader();
  bool AddFormData(const std::string& name, const std::string& value);
  void ResetFormData();

  // Requests. False when an argument is missing or a request still runs; then no call of the sink
  // follows. It hears of everything else that is wrong. Times are seconds since 1970.
  bool DownloadToBuffer(const std::string& url, std::optional<int64_t> modifiedSince = {});
  bool Download(const std::string& url, const std::filesystem::path& file, bool resume = false,
                std::optional<int64_t> modifiedSince = {});
  bool HttpRequestToBuffer(const std::string& url, HTTPMETHOD method, std::string body);
  bool Upload(const std::string& url, std::string body);

  // The same on the first of several hosts that answers.
  bool Download(const std::string& path, uint16_t port, const std::vector<std::string>& hosts,
                const std::filesystem::path& file, bool resume = false,
                std::optional<int64_t> modifiedSince = {});
  bool HttpRequestToBuffer(const std::string& path, uint16_t port,
                           const std::vector<std::string>& hosts, HTTPMETHOD method,
                           std::string body);

  bool UploadFile(const std::string& url, const std::filesystem::path& file, uint64_t offset = 0);
  /// The form fields added before and, when given, one file part.
  bool UploadFormData(const std::string& url, const std::string& fieldName, std::string data,
                      const std::string& fileName);
  bool UploadFormFile(const std::string& url, const std::string& fieldName,
                      const std::filesystem::path& file);

  /// Sends the head as it stands, with the empty line at its end, and the body behind it.
  bool Post(const std::string& ip, uint16_t port, std::string head, std::string body);

  bool IsRunning() const;
  /// Ends the running request; no call of the sink follows.
  void CancelDownload();

  // The response, from OnDownloadComplete until the next request.
  uint32_t GetStatusCode() const;
  /// The body, when it did not go to a file.
  const std::string& GetDownloadedBuffer() const;
  /// Where the body went; empty when it went to no file.
  const std::filesystem::path& GetDownloadedFilePath() const;
  std::string GetRawResponseHeader() const;
  /// The value of a response header, whatever its letter case.
  std::optional<std::string> QueryInfo(const std::string& name) const;
  /// The plain file name that the header offers, else the last part of the address.
  std::string GetResponseFileName(const std::string& header = "Content-Disposition") const;

  struct Server {
    std::string ip;
    uint16_t port = 0;
  };
  /// As the address of the last request names it.
  Server GetIpAndPort() const;
  /// The other end of the connection.
  Server GetPeerName() const;
  /// -1 when there is no connection.
  int64_t NativeSocket() const;

 private:
  class Impl;
  const std::unique_ptr<Impl> impl_;
};
