#pragma once

#include "companions/CompanionApp.h"
#include "platform/net/HttpClient.h"

namespace companions {

/// Plays the office apps: fetches a document of the cloud, has it opened by a program of this
/// computer, writes the changed copy back and returns. Main thread.
class OfficeApp final : public CompanionApp {
 public:
  OfficeApp();

 private:
  /// What a launch link names.
  struct Document {
    QString app;  // "word"
    QString address;
    QString name;
    QString returnCode;
  };
  using Answer = std::function<void(const platform::HttpResponse& response)>;

  void open(const platform::Url& url) override;
  /// Asks the user to authorise this app. The result comes as a link to "ms-word-tp:".
  void authorise();
  void takeAuthorisation(const platform::Url& url);
  void load();
  void edit(const QByteArray& content);
  void save(const QByteArray& before, const QString& path);
  void leave();

  void send(const QByteArray& method, const QString& part, platform::HttpHeaders headers,
            const QByteArray& body, const Answer& answer);
  void fail(const QString& text);

  Document document_;
  QString token_;
};

}  // namespace companions
