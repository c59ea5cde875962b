#pragma once

#include <optional>

#include "companions/CompanionApp.h"
#include "platform/foundation/queues/Timer.h"
#include "platform/net/HttpClient.h"
#include "platform/ui/pages/Alert.h"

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
    /// The token was given for opening it.
    bool isAuthorised = false;
  };
  /// What a program of this computer edits. It stays until the cloud has the changes, or the user
  /// deletes them.
  struct Copy {
    QString folder;  // of its own
    QString path;
    QByteArrayList inCloud;  // what may be there: after a lost answer the text before it or its own
  };
  using Answer = std::function<void(const platform::HttpResponse& response)>;

  void open(const platform::Url& url) override;
  /// Asks the user to authorise this app. The result comes as a link to "ms-word-tp:".
  void authorise(Document document);
  void takeAuthorisation(const platform::Url& url);
  void load(const Document& document);
  void edit(const Document& document, const QByteArray& content);
  /// Waits until the program has finished writing.
  void save(const Document& document, const Copy& copy);
  void write(const Document& document, const Copy& copy, const QByteArray& changed);
  void offerToRetry(const QString& problem, const Document& document, const Copy& copy);
  void giveUp(const QString& problem, const Document& document);
  void offerToDelete(const Copy& copy);
  void finish(const Document& document, const Copy& copy);
  /// With its folder, unless there is more in it.
  void remove(const Copy& copy);
  void leave(const Document& document);

  void changeLock(const Document& document, const QByteArray& how, const Answer& answer);
  void send(const Document& document, const QByteArray& method, const QString& part,
            platform::HttpHeaders headers, const QByteArray& body, const Answer& answer);
  /// The button is beside the one that closes the message.
  void fail(const QString& text, const QString& button = {}, const base::Block& pressed = {},
            const base::Block& closed = {});

  /// To be opened once the user has authorised this app.
  std::optional<Document> waiting_;
  QString token_;
  platform::Timer renewal_;  // of the document's lock
  /// Covers the caller while a document is read or written: another edit would share its copy.
  const std::shared_ptr<ui::Alert> progress_ = ui::Alert::make(name(), "正在读写文档...");
};

}  // namespace companions
