#include "sdk/cloud/facade/FileSet.h"

#include <QSet>

#include "sdk/cloud/model/ZelvarFile.h"

namespace facade {

void FileSet::insert(ZelvarFileList files) {
  if (files.size() > places_.size()) places_.reserve(places_.size() + files.size());
  for (ZelvarFilePtr& file : files) {
    QString id = file->fid();
    qsizetype& place = places_[id];
    if (places_.size() == files_.size()) {
      files_[place] = std::move(file);
      continue;
    }
    place = files_.size();
    files_.append(std::move(file));
    ids_.append(std::move(id));
  }
}

void FileSet::remove(const ZelvarFileList& files) {
  for (const ZelvarFilePtr& file : files) {
    const qsizetype place = places_.value(file->fid(), -1);
    if (place >= 0) removeAt(place);
  }
}

void FileSet::keepOnly(const std::vector<std::string>& ids) {
  QSet<QString> kept;
  kept.reserve(static_cast<qsizetype>(ids.size()));
  for (const std::string& id : ids) kept.insert(QString::fromStdString(id));
  for (qsizetype place = ids_.size() - 1; place >= 0; --place) {
    if (!kept.contains(ids_.at(place))) removeAt(place);
  }
}

/// The last one fills the gap.
void FileSet::removeAt(qsizetype place) {
  const QString id = ids_.at(place);
  places_[ids_.last()] = place;
  files_.swapItemsAt(place, files_.size() - 1);
  ids_.swapItemsAt(place, ids_.size() - 1);
  files_.removeLast();
  ids_.removeLast();
  places_.remove(id);
}

}  // namespace facade
