#pragma once

#include <QImage>
#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QMap>
#include <QVariant>
#include <functional>
#include <memory>

#include "platform/foundation/Error.h"

namespace desk {

struct WebRequest {
  QString url;  // kept as it was written
  QMap<QByteArray, QByteArray> headers;
  QByteArray method = "GET";
  QByteArray body;
  bool usesCache = true;
};

/// How the user, or the page, got to a new address. A script's click on a link is `other`.
enum class WebNavigation {
  linkClicked = 0,
  formSubmitted = 1,
  backForward = 2,
  reload = 3,
  formResubmitted = 4,
  other = 5,
};

/// What a page tells the view that shows it. Main thread.
class WebPageEvents {
 public:
  virtual ~WebPageEvents() = default;
  virtual bool mayStart(const QString& url, WebNavigation kind) = 0;
  virtual void started() = 0;
  virtual void finished() = 0;
  virtual void failed(const platform::Error& error) = 0;
  virtual void progressed(double share) = 0;
  virtual void titled(const QString& title) = 0;
  virtual void said(const QString& handler, const QVariant& message) = 0;
  /// The page asks the user something and waits.
  virtual void alerted(const QString& text) = 0;
  virtual void sized(QSizeF content) = 0;
  virtual void scrolled(QPointF offset) = 0;
  virtual void repainted() = 0;
};

/// One page in a browser without a window of its own. platform/web makes it with a real engine,
/// tests with a recorder.
class WebPage {
 public:
  virtual ~WebPage() = default;
  using Maker = std::function<std::unique_ptr<WebPage>(WebPageEvents& events)>;
  static void setMaker(Maker maker);
  /// Null until a maker is set.
  static std::unique_ptr<WebPage> make(WebPageEvents& events);

  virtual void load(const WebRequest& request) = 0;
  virtual void loadHtml(const QByteArray& html, const QString& baseUrl) = 0;
  virtual void stop() = 0;
  virtual void reload() = 0;
  virtual void goBack() = 0;
  virtual void goForward() = 0;
  virtual bool canGoBack() const = 0;
  virtual bool canGoForward() const = 0;
  virtual QString url() const = 0;

  /// The result comes later, in order. Never wait for it.
  virtual void evaluate(const QString& script, std::function<void(const QVariant&)> answer) = 0;
  /// Pages call zelvarHandlers.NAME.postMessage(value).
  virtual void addHandler(const QString& name) = 0;
  /// One for all pages.
  virtual QString userAgent() const = 0;
  virtual void setUserAgent(const QString& agent) = 0;
  /// The User-Agent header of this page's requests alone.
  virtual void setRequestUserAgent(const QString& /*agent*/) {}

  virtual void resize(QSizeF points, double scale) = 0;
  virtual QImage picture() = 0;
  virtual void scrollTo(QPointF offset) = 0;
  /// What is wider than the page, such as a table, at this height of the view.
  virtual void scrollSideways(double /*y*/, double /*distance*/) {}
  enum class Mouse { down, move, up };
  virtual void mouse(Mouse what, QPointF at) = 0;
  /// A right click: what is selected elsewhere is none of the menu's.
  virtual void openMenu(QPointF /*at*/) {}
  virtual void keyEvent(QKeyEvent& event) = 0;
  virtual void inputMethodEvent(QInputMethodEvent& event) = 0;
  virtual QVariant inputMethodQuery(Qt::InputMethodQuery query) = 0;
  virtual void setFocused(bool focused) = 0;
  /// Of the files that a paste into the page brings, or of its one picture; null without any.
  virtual QByteArray clipboardFile(int /*index*/) { return {}; }
};

}  // namespace desk
