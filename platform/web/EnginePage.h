#pragma once

#include <QObject>
#include <QTimer>
#include <QWebChannel>
#include <QWebEnginePage>
#include <QWebEngineScript>
#include <QWebEngineView>
#include <deque>

#include "platform/desk/WebPage.h"
#include "platform/foundation/NotificationCenter.h"

class QQuickWidget;

namespace web {

/// What scripts can call. One for each page.
class ScriptHost : public QObject {
  Q_OBJECT
 public:
  std::function<void(const QString& name, const QVariant& value)> said;
  std::function<void(const QString& url)> leaving;
  std::function<void(bool isChinese)> fontWanted;

  Q_INVOKABLE void say(const QString& name, const QVariant& value) { said(name, value); }
  /// The page goes to this address; its text is as the page wrote it.
  Q_INVOKABLE void leave(const QString& url) { leaving(url); }
  Q_INVOKABLE void useFontFor(bool isChinese) { fontWanted(isChinese); }
};

/// A page of the engine in a widget that is never on screen: its picture is painted, events are
/// sent to it.
class EnginePage : public QObject, public desk::WebPage {
 public:
  explicit EnginePage(desk::WebPageEvents& events);
  ~EnginePage() override;

  void load(const desk::WebRequest& request) override;
  void loadHtml(const QByteArray& html, const QString& baseUrl) override;
  void stop() override;
  void reload() override;
  void goBack() override;
  void goForward() override;
  bool canGoBack() const override;
  bool canGoForward() const override;
  QString url() const override;
  void evaluate(const QString& script, std::function<void(const QVariant&)> answer) override;
  void addHandler(const QString& name) override;
  QString userAgent() const override;
  void setUserAgent(const QString& agent) override;
  void setRequestUserAgent(const QString& agent) override;
  void resize(QSizeF points, double scale) override;
  QImage picture() override;
  void scrollTo(QPointF offset) override;
  void scrollSideways(double y, double distance) override;
  void mouse(Mouse what, QPointF at) override;
  void openMenu(QPointF at) override;
  void keyEvent(QKeyEvent& event) override;
  void inputMethodEvent(QInputMethodEvent& event) override;
  QVariant inputMethodQuery(Qt::InputMethodQuery query) override;
  void setFocused(bool focused) override;
  QByteArray clipboardFile(int index) override;

 private:
  class Page;
  friend class Page;

  bool eventFilter(QObject* object, QEvent* event) override;
  bool accept(const QUrl& url, QWebEnginePage::NavigationType type, bool isMainFrame);
  desk::WebNavigation kindOf(QWebEnginePage::NavigationType type) const;
  void noteInput();
  void sendInput(std::function<void(QQuickWidget&)> send);
  void run(const QString& expression, const std::function<void(const QVariant&)>& answer);
  void scriptsAnswered(int64_t last);
  bool isExact() const;
  void leaveForOwn();
  void loadChanged(const QWebEngineLoadingInfo& info);
  bool wasGiven(QPointF offset);
  void addScript(const QString& source, QWebEngineScript::ScriptWorldId world);
  QQuickWidget* surface() const;

  desk::WebPageEvents& events_;
  QWebEngineView view_;
  Page* page_;  // owned by the view
  QWebChannel channel_;
  ScriptHost host_;
  QImage picture_;
  bool stale_ = true;
  bool focused_ = false;
  double scale_ = 1;
  QPointF wanted_;
  bool scrolling_ = false;
  /// Offsets that the page has not told yet.
  QList<QPointF> given_;
  /// Input and scripts that wait for their turn.
  struct Step {
    bool isInput;
    std::function<void()> run;
  };
  std::deque<Step> steps_;
  bool wasInput_ = false;  // the last that was sent
  /// The numbers of the last script that the page was given, and of the last that has run.
  int64_t lastScript_ = 0;
  int64_t lastAnswered_ = 0;
  /// Of a tap or key of the user.
  std::optional<int64_t> lastInputMs_;
  int alerts_ = 0;  // since then
  bool refused_ = false;
  bool stopped_ = false;
  QUrl ownJump_;       // to a scheme of the client
  QString exactText_;  // where the page last went, as it wrote it
  desk::WebNavigation ownKind_ = desk::WebNavigation::other;
  QTimer ownTimer_;
};

}  // namespace web
