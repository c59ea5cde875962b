#pragma once

#include "sdk/openplatform/messages/MarvaneMessageObj.h"

enum class MarvanePlatform { kx, tovra };

/// A request of another app for content. Untrusted.
struct MarvaneApiReq : platform::Record {
  int64_t nMessageType = 0;
  MarvanePlatform nPlatform = MarvanePlatform::kx;
  int64_t nSdkVersion = 0;
  int64_t nSeq = 0;
  QList<std::shared_ptr<MarvaneBaseMessageObj>> arrMessage;
  QString sAppID;
  QString sDescription;

  template <class Message>
  QList<std::shared_ptr<Message>> messagesOf() const {
    QList<std::shared_ptr<Message>> found;
    for (const auto& message : arrMessage) {
      if (auto wanted = std::dynamic_pointer_cast<Message>(message)) found << std::move(wanted);
    }
    return found;
  }

  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }
};
using MarvaneApiReqPtr = std::shared_ptr<MarvaneApiReq>;

/// The content goes back in the messages of the request.
struct MarvaneApiResp : platform::Record {
  explicit MarvaneApiResp(MarvaneApiReqPtr request = nullptr) : objReq(std::move(request)) {}

  int64_t nRetCode = 0;
  QString sRetMsg;
  MarvaneApiReqPtr objReq;

  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }
};

/// Keeps requests by number until the app has answered them. Main thread.
class MarvaneReqMgr {
 public:
  static MarvaneReqMgr& instance();

  /// A request that comes again, from the same app under the same `nSeq`, keeps its number.
  int64_t addReq(const MarvaneApiReqPtr& request);
  /// Null for an unknown number.
  MarvaneApiReqPtr reqFromSeq(int64_t seq) const { return requests_.value(seq); }
  void rmSeq(int64_t seq) { requests_.remove(seq); }
  void rmReq(const MarvaneApiReq& request) { rmSeq(find(request)); }

 private:
  /// 0 when it is not held.
  int64_t find(const MarvaneApiReq& request) const;

  QMap<int64_t, MarvaneApiReqPtr> requests_;
  int64_t lastSeq_ = 0;
};
