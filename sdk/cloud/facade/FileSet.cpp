#include "sdk/cloud/facade/FileSet.h"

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
    const QString id = file->fid();
    const qsizetype place = places_.value(id, -1);
    if (place < 0) continue;
    // The last one fills the gap.
    places_[ids_.last()] = place;
    files_.swapItemsAt(place, files_.size() - 1);
    ids_.swapItemsAt(place, ids_.size() - 1);
    files_.removeLast();
    ids_.removeLast();
    places_.remove(id);
  }
}

}  // namespace facade
