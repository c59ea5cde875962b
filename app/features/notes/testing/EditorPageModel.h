#pragma once

#include <QMap>
#include <QVariant>

namespace app::testing {

/// What the note editor's page does with a body, since the web engine cannot run in a simulation.
struct EditorPageModel {
  QString html;
  /// Of the pictures, by their ids.
  QMap<QString, QString> paths;
  /// Of pictures that have no file yet, by their ids.
  QStringList placeholders;
  bool answers = true;

  QVariant evaluate(const QString& script);
};

}  // namespace app::testing
