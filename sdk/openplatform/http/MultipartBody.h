#pragma once

#include <QByteArray>
#include <QString>

namespace openplatform {

/// A "multipart/form-data" body, part by part. Any thread.
class MultipartBody {
 public:
  explicit MultipartBody(QByteArray boundary) : boundary_(std::move(boundary)) {}

  void addText(const QString& name, const QString& value) {
    addPart("name=" + quoted(name), value.toUtf8());
  }
  void addFile(const QString& name, const QString& fileName, const QByteArray& type,
               const QByteArray& bytes) {
    addPart("name=" + quoted(name) + "; filename=" + quoted(fileName) + "\r\nContent-Type: " + type,
            bytes);
  }

  QByteArray contentType() const { return "multipart/form-data; boundary=" + boundary_; }
  /// Ends with the closing boundary, without a line end.
  QByteArray closed() const { return parts_ + "--" + boundary_ + "--"; }

 private:
  /// Names may come from a web page: they must not end the header.
  static QByteArray quoted(const QString& name) {
    return '"' + name.toUtf8().replace('"', "%22").replace('\r', "%0D").replace('\n', "%0A") + '"';
  }
  void addPart(const QByteArray& head, const QByteArray& content) {
    parts_ += "--" + boundary_ + "\r\nContent-Disposition: form-data; " + head + "\r\n\r\n";
    parts_ += content + "\r\n";
  }

  QByteArray boundary_;
  QByteArray parts_;
};

}  // namespace openplatform
