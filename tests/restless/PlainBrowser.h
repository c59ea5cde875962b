#pragma once

#include "app/features/notes/testing/EditorPageModel.h"
#include "platform/desk/WebPage.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/net/NetworkFacts.h"

namespace restless {

/// A browser that finds a page at every address, a moment later, while there is a network. It knows
/// what the note editor's page and the online preview say.
class PlainBrowser final : public desk::WebPage {
 public:
  explicit PlainBrowser(desk::WebPageEvents& events) : events_(events) {}

  static void install() {
    setMaker([](desk::WebPageEvents& events) { return std::make_unique<PlainBrowser>(events); });
  }

  void load(const desk::WebRequest& request) override { open(request.url, kOther); }
  void loadHtml(const QByteArray&, const QString&) override { open("about:blank", kOther); }
  void stop() override { ++*load_; }
  void reload() override { open(url(), desk::WebNavigation::reload); }
  void goBack() override { moveBy(-1); }
  void goForward() override { moveBy(1); }
  bool canGoBack() const override { return at_ > 0; }
  bool canGoForward() const override { return at_ + 1 < history_.size(); }
  QString url() const override { return history_.value(at_); }

  void evaluate(const QString& script, std::function<void(const QVariant&)> answer) override {
    if (script.contains("addMorePage") || script.contains("showFileList")) {
      later([this] { events_.mayStart("jsbridge://q/loadFinish?p=%7B%7D", kOther); });
    }
    const QVariant value = editor_.evaluate(script);
    if (answer)
      platform::Queue::main().async([answer = std::move(answer), value] { answer(value); });
  }
  void addHandler(const QString& name) override { isEditor_ |= name == "editor"; }
  QString userAgent() const override { return agent_; }
  void setUserAgent(const QString& agent) override { agent_ = agent; }

  void resize(QSizeF, double) override {}
  QImage picture() override { return {}; }
  void scrollTo(QPointF) override {}
  void mouse(Mouse, QPointF) override {}
  void keyEvent(QKeyEvent& event) override {
    editor_.html += event.text();
    if (isEditor_) events_.said("editor", "callback-input:id=zvrichTextField");
  }
  void inputMethodEvent(QInputMethodEvent&) override {}
  QVariant inputMethodQuery(Qt::InputMethodQuery) override { return {}; }
  void setFocused(bool) override {}

 private:
  static constexpr auto kOther = desk::WebNavigation::other;
  static constexpr double kLoadSeconds = 0.3;

  /// Unless another page is loaded, or this one is closed, before.
  void later(const base::Block& block) {
    platform::Queue::main().after(kLoadSeconds,
                                  [block, load = *load_, known = std::weak_ptr(load_)] {
                                    const auto current = known.lock();
                                    if (current && *current == load) block();
                                  });
  }

  void moveBy(int steps) {
    if (at_ + steps < 0 || at_ + steps >= history_.size()) return;
    at_ += steps;
    open(url(), desk::WebNavigation::backForward);
  }

  void open(const QString& url, desk::WebNavigation how) {
    const int load = ++*load_;
    if (!events_.mayStart(url, how) || load != *load_) return;
    if (how == kOther) {
      history_ = history_.mid(0, at_ + 1) << url;
      at_ = history_.size() - 1;
    }
    events_.started();
    later([this] { finish(); });
  }

  void finish() {
    const bool isLocal = url().startsWith("file:") || url().startsWith("about:");
    if (!isLocal && platform::NetworkFacts::current().status == platform::NetworkFacts::none) {
      return events_.failed({"NSURLErrorDomain", -1009, "offline"});
    }
    events_.titled("网页");
    events_.progressed(1);
    events_.finished();
    if (!isEditor_) return;
    events_.said("editor", "callback-new-field:id=zvrichTextField");
    events_.said("editor", "callback-dom-loaded:");
  }

  desk::WebPageEvents& events_;
  QStringList history_;
  qsizetype at_ = 0;
  QString agent_ = "Browser";
  bool isEditor_ = false;
  app::testing::EditorPageModel editor_;
  /// The number of the latest load.
  const std::shared_ptr<int> load_ = std::make_shared<int>(0);
};

}  // namespace restless
