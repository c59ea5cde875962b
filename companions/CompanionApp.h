#pragma once

#include <QList>
#include <functional>

#include "platform/foundation/text/Url.h"
#include "platform/ui/Object.h"

/// A desk has no partner apps, so these play their side of the links and pasteboards. What they
/// are handed stays on this machine.
namespace companions {

/// What an app was handed.
struct Request {
  /// What is asked of it, in the user's words: "分享给好友".
  QString action;
  QString title;
  QString text;
  QString link;
  /// The bytes of picture files.
  QByteArray thumbnail;
  QByteArray picture;
  /// The link by which the request came.
  platform::Url url;
};

/// Another app on this phone: owns some schemes, has each request agreed to or refused, and comes
/// back by a link. A link that it agrees to take lies on the clipboard then, for another phone.
/// Main thread.
///
///   const auto kx = CompanionApp::install<KXApp>();
///   kx->setConduct(Conduct::agree);
class CompanionApp : public ui::Object {
 public:
  /// `ask` shows the request to the person; tests choose one of the others.
  enum class Conduct { ask, agree, refuse, neverAnswer };

  /// The phone keeps the app from then on.
  template <class App, class... Arguments>
  static std::shared_ptr<App> install(Arguments... arguments) {
    const auto app = std::make_shared<App>(std::move(arguments)...);
    app->setInstalled(true);
    return app;
  }
  /// Takes the app off the phone, or puts it back.
  void setInstalled(bool isInstalled);

  const QString& name() const { return name_; }
  void setConduct(Conduct conduct) { conduct_ = conduct; }
  /// All so far, the oldest first.
  const QList<Request>& requests() const { return requests_; }

 protected:
  /// Writes the answer's pasteboards and gives the link that leads back; an invalid one for none.
  using Answer = std::function<platform::Url(bool agreed)>;

  CompanionApp(QString name, QStringList schemes);

  virtual void open(const platform::Url& url) = 0;
  /// The caller is inactive until the answer's link has reached it.
  void decide(const Request& request, const Answer& answer);

 private:
  const QString name_;
  const QStringList schemes_;
  Conduct conduct_ = Conduct::ask;
  QList<Request> requests_;
};

}  // namespace companions
