#pragma once

#include "app/features/clipboard/ZVClipboard.h"
#include "app/services/tasks/notes/ZVNoteTaskManager.h"
#include "app/testing/World.h"
#include "sdk/cloud/protocol/clipboard.pb.h"
#include "service/account/CloudCaller.h"

namespace clipboard::testing {

using app::testing::Phone;
using app::testing::World;
using Texts = std::vector<std::string>;

inline app::testing::PhoneOptions withClipboard() {
  return {.services = [] {
    return ZVServiceManager::Services{ZVNoteTaskManager::sharedInstance(),
                                      ZVClipboard::sharedInstance()};
  }};
}

inline RecvMsgList storedItems(Phone& phone) {
  return std::get<0>(phone.await<RecvMsgList>(
      [](auto done) { ZVClipboard::sharedInstance()->loadMessages(1000, done); }));
}

/// Sorted.
inline Texts storedTexts(Phone& phone) {
  Texts texts;
  for (const RecvMsgData& item : storedItems(phone)) texts.push_back(item.content.toStdString());
  std::ranges::sort(texts);
  return texts;
}

/// Sorted.
inline Texts textsAtService(World& world, uint64_t user) {
  Texts texts;
  const auto read = [&](service::CloudCaller& cloud) {
    const auto reply =
        cloud.ask<zelvar::ClipBoardDownloadMsgRsp>(13002, zelvar::ClipBoardDownloadMsgReq());
    for (const auto& message : reply.msgs()) texts.push_back(message.items(0).content());
  };
  world.inCloud(read, user);
  std::ranges::sort(texts);
  return texts;
}

}  // namespace clipboard::testing
