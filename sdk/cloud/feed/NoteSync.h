#pragma once

#include "sdk/cloud/cache/ListSync.h"
#include "sdk/cloud/feed/xpCloudNoteBiz.h"

/// Merges what the service has changed into the user's notes.
class xpCloudNoteBiz::Sync final : public cloud::ListSync<zelvar::NoteInfoListGetMsgRsp> {
 public:
  Sync(xpCloudNoteBiz& notes, const cloud::Login& login, NoteListBlock block)
      : notes_(notes), login_(login), block_(std::move(block)) {}

 private:
  void begin(bool anew) override;
  void request(const cloud::ListPlace& place) override;
  cloud::PageEnd endOf(const zelvar::NoteInfoListGetMsgRsp& page) const override;
  bool use(const std::shared_ptr<const zelvar::NoteInfoListGetMsgRsp>& page,
           const Step& step) override;
  void fail(int code) override;

  /// `lost` are the phone's notes that no page up to the version has shown as they are here.
  void findLost(const std::string& version, const cloud::NoteList& lost);
  void bringBack(const cloud::NoteList& lost, size_t next);

  xpCloudNoteBiz& notes_;
  const cloud::Login login_;
  const NoteListBlock block_;
  /// That of the notes in memory, as this sync knows them.
  std::optional<std::string> known_;
};
