#pragma once

#include <QHash>
#include <QString>
#include <string>
#include <vector>

#include "sdk/cloud/model/ModelTypes.h"

namespace facade {

/// Files with at most one model for each id, whose whole list is handed out without a copy. Not for
/// two threads at once.
class FileSet {
 public:
  /// In no order. Later changes of the set do not reach it.
  const ZelvarFileList& files() const { return files_; }
  /// Each takes the place of an equal one.
  void insert(ZelvarFileList files);
  void remove(const ZelvarFileList& files);
  void keepOnly(const std::vector<std::string>& ids);

 private:
  void removeAt(qsizetype place);

  ZelvarFileList files_;
  // Whoever holds a model may change its id, so the ids stand beside the models.
  QList<QString> ids_;
  QHash<QString, qsizetype> places_;
};

}  // namespace facade
