#pragma once

#include <QImage>
#include <atomic>
#include <functional>
#include <optional>

#include "base/Wait.h"
#include "base/net/HttpServer.h"

/// Serves numbered pictures on loopback. Some of them come late, some do not exist, some are
/// damaged: the number decides.
class PictureServer {
 public:
  enum class Kind { good, slow, missing, damaged };
  static Kind kindOf(int number);

  /// Makes the file of a picture; called on the server's threads.
  using Draw = std::function<QByteArray(int number)>;
  explicit PictureServer(Draw draw = numbered);
  /// Releases the slow ones.
  ~PictureServer() { closing_.raise(); }

  QString url(int number) const;
  int requests() const { return requests_; }

  /// A picture that spells its number in grey fields, and reads it again at any size.
  static QByteArray numbered(int number);
  static std::optional<int> numberIn(const QImage& image);

 private:
  std::optional<base::HttpResponse> answer(const base::HttpRequest& request);

  const Draw draw_;
  std::atomic<int> requests_ = 0;
  const base::Signal closing_;
  const base::HttpServer server_;
};
