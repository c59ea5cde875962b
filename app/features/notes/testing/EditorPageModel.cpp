#include "app/features/notes/testing/EditorPageModel.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QRegularExpression>

namespace app::testing {

QVariant EditorPageModel::evaluate(const QString& script) {
  const auto argument = [&](int index) {
    const qsizetype start = script.indexOf("(\"", script.contains("getField") ? 20 : 0) + 1;
    const QString list = '[' + script.mid(start).chopped(2) + ']';
    return QJsonDocument::fromJson(list.toUtf8())[index].toString();
  };
  if (script.contains(".setHTML(")) html = argument(0);
  if (script.contains(".followHTML(")) {
    // It merges more, but in one line nobody's words go behind another's.
    const QString added = html.mid(argument(0).size());
    if (!html.startsWith(argument(0)) || !(added + "<div>").startsWith("<div>")) return {};
    html = argument(1) + added;
  }
  if (script.contains(".addPictureFile(")) paths[argument(0)] = argument(1);
  if (script.contains(".insertLocalImage(")) placeholders << argument(0);
  if (script.contains(".removeImageByID(")) placeholders.removeAll(argument(0));
  if (script.contains(".replaceLocalImage(")) {
    placeholders.removeAll(argument(0));
    html += "<img src=\"" + argument(2) + "\">";
  }
  if (script.contains("WithRemoteImage(") && paths.contains(argument(0))) {
    html.replace(paths[argument(0)], argument(1));
  }
  if (!answers || !(script.contains("getBody") || script.contains("followHTML"))) return {};
  QStringList sources;
  const QRegularExpression picture("<img src=\"([^\"]*)");
  for (auto found = picture.globalMatch(html); found.hasNext();)
    sources << found.next().captured(1);
  const QString theirs = script.contains(".followHTML(") ? argument(1) : QString();
  return QVariantList{html, html.isEmpty(), sources.join("||"), !placeholders.isEmpty(), theirs};
}

}  // namespace app::testing
