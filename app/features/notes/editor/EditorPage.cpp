#include "app/features/notes/editor/EditorPage.h"

#include <QCryptographicHash>
#include <QDir>
#include <QFile>

#include "platform/foundation/Deployment.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/foundation/text/HtmlText.h"

using platform::Queue;

namespace {

constexpr double kAnswerTimeoutSeconds = 15;

QByteArray resource(const QString& name) {
  QFile file(":/editor/page/" + name);
  return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

/// Joins the page's own scripts and its libraries, which name each other as in the programs that
/// these were written for.
QByteArray editorScript() {
  QByteArray script =
      "'use strict'; const scripts = {}; const modules = {};"
      "function require(name) {"
      "  if (!modules[name]) scripts[name](modules[name] = {exports: {}}, modules[name].exports);"
      "  return modules[name].exports;"
      "}\n";
  for (const QString& file : QDir(":/editor/page").entryList({"*.js"})) {
    script += "scripts['" + file.chopped(3).toUtf8() + "'] = (module, exports) => {\n" +
              resource(file) + "};\n";
  }
  return script + "require('editor');";
}

}  // namespace

QString addSlashes(QString text) {
  static const std::pair<QChar, const char*> kEscapes[] = {
      {'\\', "\\\\"}, {'"', "\\\""},          {'\r', "\\r"},
      {'\n', "\\n"},  {u'\u2028', "\\u2028"}, {u'\u2029', "\\u2029"},
  };
  for (const auto& [letter, escape] : kEscapes) text.replace(letter, QLatin1String(escape));
  return text;
}

void EditorPage::load() const {
  static const QByteArray script = editorScript();
  const QByteArray hash = QCryptographicHash::hash(script, QCryptographicHash::Sha256).toBase64();
  const QString style = platform::kForeignHtmlStyle + QString(resource("editor.css"));
  const QString page = QString(resource("editor.html")).arg(QString(hash), style, QString(script));
  webView_->addHandler("editor");
  // The cloud, which has the pictures, answers its own pages alone.
  webView_->loadHtml(page.toUtf8(), platform::deploymentText("web.origin"));
}

void EditorPage::ask(const QString& expression, Answer answer) const {
  const auto once = [waiting = std::make_shared<Answer>(std::move(answer))](const QVariant& value) {
    if (const Answer answer = std::exchange(*waiting, nullptr)) answer(value);
  };
  const base::Delayed timeout = Queue::main().after(kAnswerTimeoutSeconds, [once] { once({}); });
  // Not inside the engine's call: the answer may close the screen, and the page with it.
  webView_->evaluate(expression, [once, timeout, main = Queue::main()](const QVariant& value) {
    main.cancel(timeout);
    main.async([once, value] { once(value); });
  });
}
