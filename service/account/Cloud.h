#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>

#include "service/content/Content.h"

namespace service {

struct Answer {
  /// 0, or the code that the client has a text for.
  int code = 0;
  /// The serialised envelope; empty with a failure.
  std::string body;
};

/// The accounts with all that they hold: folders, files, recycle bin, clipboard, settings. Answers
/// every command of the client and keeps its state in one database, so that whatever was answered
/// with success is still there when the program is killed the moment after. Any thread.
class Cloud {
 public:
  /// Takes up what an earlier run left in the folder. Without a store for contents it makes one of
  /// its own there. Files whose content arrives in the store appear by themselves.
  explicit Cloud(const std::filesystem::path& folder, std::shared_ptr<Content> content = nullptr);
  ~Cloud();
  Cloud(const Cloud&) = delete;
  Cloud& operator=(const Cloud&) = delete;

  /// Nothing happens when there is such a user already.
  void addUser(uint64_t user, const std::string& nickname);
  bool hasUser(uint64_t user) const;

  /// The command is the client's text, such as "zelvar.clip_board.13001"; its number alone counts.
  /// Request and answer are serialised message envelopes. Whoever calls has checked who asks.
  Answer answer(uint64_t user, const std::string& command, const std::string& request);

  /// The content of an upload that a command has agreed to lies whole in the store: the file
  /// appears in its folder. Calling it again changes nothing. False when nobody expects the file.
  bool finishUpload(const UploadPermit& permit);

  Content& content() { return *content_; }

 private:
  class Model;
  const std::shared_ptr<Content> content_;
  const std::unique_ptr<Model> model_;
};

}  // namespace service
