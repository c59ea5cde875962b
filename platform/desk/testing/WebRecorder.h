#pragma once

#include <QStringList>

#include "base/Executor.h"
#include "platform/desk/WebPage.h"

namespace desk::testing {

/// A browser that loads nothing: it notes what it is asked and lets the test speak as the page.
class WebRecorder final : public WebPage {
 public:
  explicit WebRecorder(WebPageEvents& events) : events(events) {}

  /// Web views made after this get one; `latest` is the youngest.
  static void install(WebRecorder*& latest) {
    setMaker([&latest](WebPageEvents& events) {
      auto page = std::make_unique<WebRecorder>(events);
      latest = page.get();
      return page;
    });
  }

  WebPageEvents& events;
  QStringList calls;
  QString agent = "Browser";
  QString address;
  bool hasHistory = false;
  /// As after the end of its process: nothing is answered any more.
  bool isGone = false;
  QByteArray clipboard;
  /// What the next scripts return; an invalid value when empty.
  std::function<QVariant(const QString& script)> answer;

  void load(const WebRequest& request) override { note("load " + request.url); }
  void loadHtml(const QByteArray& html, const QString&) override { note("html " + html); }
  void stop() override { note("stop"); }
  void reload() override { note("reload"); }
  void goBack() override { note("back"); }
  void goForward() override { note("forward"); }
  bool canGoBack() const override { return hasHistory; }
  bool canGoForward() const override { return false; }
  QString url() const override { return address; }
  void evaluate(const QString& script, std::function<void(const QVariant&)> done) override {
    note("script " + script);
    if (isGone) return;
    const QVariant value = answer ? answer(script) : QVariant();
    if (done) base::postToMain([done = std::move(done), value] { done(value); });
  }
  void addHandler(const QString& name) override { note("handler " + name); }
  QString userAgent() const override { return agent; }
  void setUserAgent(const QString& text) override { agent = text; }
  void resize(QSizeF, double) override {}
  QImage picture() override { return {}; }
  QByteArray clipboardFile(int) override { return clipboard; }
  void scrollTo(QPointF offset) override { note(QString("scroll %1").arg(offset.y())); }
  void mouse(Mouse what, QPointF at) override {
    if (what == Mouse::up) note(QString("click %1,%2").arg(at.x()).arg(at.y()));
  }
  void keyEvent(QKeyEvent& event) override { note("key " + event.text()); }
  void inputMethodEvent(QInputMethodEvent& event) override {
    note("commit " + event.commitString());
  }
  QVariant inputMethodQuery(Qt::InputMethodQuery) override { return {}; }
  void setFocused(bool focused) override { note(focused ? "focus" : "blur"); }

 private:
  void note(const QString& call) { calls.push_back(call); }
};

}  // namespace desk::testing
