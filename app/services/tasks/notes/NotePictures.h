#pragma once

#include "platform/foundation/Error.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/net/HttpClient.h"
#include "sdk/cloud/model/ZelvarNote.h"

/// Brings the local pictures of one note to the service, side by side, leaving out those that it
/// has. Lives on the given queue; dropping the object ends it without a word.
class NotePictures : public std::enable_shared_from_this<NotePictures> {
 public:
  using Completion = std::function<void(const platform::Error&)>;

  explicit NotePictures(platform::Queue queue) : queue_(std::move(queue)) {}
  ~NotePictures();

  /// Writes facts, id and address into the pictures. Files that are missing are skipped, or empty,
  /// as a power failure may leave them. The completion comes once: with the first error, or when
  /// all have arrived.
  void uploadPhotos(const ZelvarNotePicList& pictures, Completion completion);
  /// Those that have a file on this phone. Any thread.
  static ZelvarNotePicList localPicturesOf(const ZelvarNote& note);
  /// Whether the path lies directly in the editor's picture folder. A note's HTML can name any
  /// file; no other may be uploaded or deleted. Any thread.
  static bool isLocalPicture(const QString& path);
  /// The login as the picture service wants it; null without a host or a chat-app ticket.
  static QString cookieHeader(const QString& host);

 private:
  void checked();
  platform::Error uploadPhoto(const ZelvarNotePicPtr& picture);
  void photoEnded(const ZelvarNotePicPtr& picture, const platform::Error& error);
  void end(const platform::Error& error);

  const platform::Queue queue_;
  Completion completion_;
  /// Those that have yet to arrive.
  ZelvarNotePicList lastPics_;
  std::vector<std::shared_ptr<platform::HttpCall>> calls_;
};
