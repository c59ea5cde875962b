#include "sdk/openplatform/messages/MarvaneApiReq.h"

#include "base/Process.h"

using platform::field;
using platform::RecordTable;

const RecordTable& MarvaneApiReq::fields() {
  using R = MarvaneApiReq;
  static const auto table =
      RecordTable::of<R>("MarvaneApiReq", nullptr,
                         {field<&R::nMessageType>("nMessageType"),
                          field<&R::nPlatform>("nPlatform"), field<&R::nSdkVersion>("nSdkVersion"),
                          field<&R::nSeq>("nSeq"), field<&R::arrMessage>("arrMessage"),
                          field<&R::sAppID>("sAppID"), field<&R::sDescription>("description")});
  return table;
}

const RecordTable& MarvaneApiResp::fields() {
  using R = MarvaneApiResp;
  static const auto table =
      RecordTable::of<R>("MarvaneApiResp", nullptr,
                         {field<&R::nRetCode>("nRetCode"), field<&R::sRetMsg>("sRetMsg"),
                          field<&R::objReq>("objReq")});
  return table;
}

MarvaneReqMgr& MarvaneReqMgr::instance() {
  return *base::shared<MarvaneReqMgr>();
}

int64_t MarvaneReqMgr::addReq(const MarvaneApiReqPtr& request) {
  if (const int64_t held = find(*request)) return held;
  requests_[++lastSeq_] = request;
  return lastSeq_;
}

int64_t MarvaneReqMgr::find(const MarvaneApiReq& request) const {
  for (const auto& [seq, held] : requests_.asKeyValueRange()) {
    if (held->nSeq == request.nSeq && held->nPlatform == request.nPlatform) return seq;
  }
  return 0;
}
