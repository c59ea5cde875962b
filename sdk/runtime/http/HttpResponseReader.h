#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "sdk/runtime/IHttpClientSink.h"
#include "sdk/runtime/XpLog.h"
#include "sdk/runtime/http/CDataWriter.h"
#include "sdk/runtime/http/CHttpChunker.h"
#include "sdk/runtime/http/HttpResponseHead.h"

namespace runtime {

/// Reads one response off a connection, its body into a writer, and tells what has to happen next.
class HttpResponseReader {
 public:
  enum class Outcome {
    more,       // wait for further bytes
    complete,   // see result()
    redirect,   // see location()
    again,      // the rest has to be asked for
    startOver,  // the writer was emptied: ask for everything
  };

  /// The writer outlives the reader. What it holds is of the version, if that is known.
  HttpResponseReader(uint64_t logId, CDataWriter& writer, std::string version, bool post, bool gbk)
      : logId_(logId), writer_(writer), version_(std::move(version)), post_(post), gbk_(gbk) {}

  /// Takes the response's bytes; those behind it stay.
  Outcome take(std::string_view& bytes);
  /// What it means that nothing more will come.
  Outcome ended();

  /// The body has no announced end: silence and a closed connection end it.
  bool isOpenEnded() const { return (status_ == 200 || status_ == 206) && !chunker_ && !left_; }
  /// Nothing has arrived yet.
  bool isUntouched() const { return start_.empty() && !hasHead(); }
  bool hasHead() const { return !head_.text().empty(); }
  HttpResult result() const { return result_; }
  uint32_t status() const { return status_; }
  const HttpResponseHead& head() const { return head_; }
  /// As the server wrote it.
  std::string location() const { return head_.find("Location").value_or(""); }
  /// What tells one version of the body from the next; empty when nothing does.
  const std::string& version() const { return version_; }
  /// How much of the body was there before.
  uint64_t held() const { return held_; }
  /// The length of the whole body; 0 when it was not announced.
  uint64_t total() const { return total_.value_or(0); }
  /// The coding of a body that is complete while the end of its coding is still on the way.
  std::optional<CHttpChunker>& coding() { return chunker_; }

 private:
  Outcome takeHead(std::string_view& bytes);
  Outcome judge();
  Outcome prepareBody();
  Outcome preparePart();
  std::string versionNow() const;
  CDataWriter& out();
  Outcome takeBody(std::string_view& bytes);
  Outcome takeChunks(std::string_view& bytes);
  Outcome bodyEnded() const;
  Outcome fail(HttpResult result);
  Outcome fail(HttpResult result, XPLogLevel level, const std::string& why);
  Outcome emptyAndStartOver();

  const uint64_t logId_;
  CDataWriter& writer_;
  CDataWriter complaint_;
  std::string version_;
  const bool post_;
  const bool gbk_;
  std::string start_;  // what has come before the head was whole
  HttpResponseHead head_;
  uint32_t status_ = 0;
  uint64_t held_ = 0;
  HttpResult result_ = HttpResult::success;
  std::optional<uint64_t> total_;
  std::optional<uint64_t> left_;  // of the body that this response brings
  std::optional<CHttpChunker> chunker_;
};

}  // namespace runtime
