#include "app/services/tasks/notes/PictureSources.h"

#include <QRegularExpression>

#include "app/common/files/ZVFileUtils.h"
#include "app/services/tasks/notes/NotePictures.h"

namespace {

/// False when the text does not name the source.
bool replaceSource(ZelvarHtml& html, const QString& source, const QString& replacement) {
  QString text = html.noteHtmlContent();
  const QString named = text.contains(source) ? source : source.toHtmlEscaped();
  if (!text.contains(named)) return false;
  html.setNoteHtmlContent(text.replace(named, replacement));
  return true;
}

}  // namespace

ZelvarNotePicList picturesOf(const ZelvarNote& note) {
  const ZelvarHtmlPtr html = note.htmlText();
  return html ? html->notePics() : ZelvarNotePicList();
}

ZelvarNotePicList uploadedPicturesOf(const ZelvarNote& note) {
  ZelvarNotePicList pictures = NotePictures::localPicturesOf(note);
  pictures.removeIf([](const ZelvarNotePicPtr& each) { return each->picUrl().isEmpty(); });
  return pictures;
}

void refreshPicturePaths(ZelvarNote& note) {
  for (const ZelvarNotePicPtr& picture : NotePictures::localPicturesOf(note)) {
    const QString path = ZVFileUtils::refreshNoteImagePath(picture->localPath());
    if (!ZVFileUtils::checkFileExists(path)) continue;
    replaceSource(*note.htmlText(), picture->localPath(), path);
    picture->setLocalPath(path);
  }
}

void useAddresses(ZelvarNote& note, const ZelvarNotePicList& uploaded) {
  const ZelvarHtmlPtr html = note.htmlText();
  if (!html) return;
  ZelvarNotePicList pictures = html->notePics();
  for (const ZelvarNotePicPtr& each : uploaded) {
    const bool isShown = replaceSource(*html, each->localPath(), each->picUrl());
    const auto listed = std::ranges::find(pictures, each->localPath(), &ZelvarNotePic::localPath);
    if (listed != pictures.end()) {
      *listed = copyOf(*each);
    } else if (isShown) {
      pictures << copyOf(*each);
    }
  }
  html->setNotePics(pictures);
}

void dropPicturesWithoutAddress(ZelvarNote& note) {
  const ZelvarHtmlPtr html = note.htmlText();
  for (const ZelvarNotePicPtr& picture : NotePictures::localPicturesOf(note)) {
    if (!picture->picUrl().isEmpty()) continue;
    const QString source = QRegularExpression::escape(picture->localPath().toHtmlEscaped());
    const QRegularExpression element("<img[^<>]*\"" + source + "\"[^<>]*>");
    html->setNoteHtmlContent(html->noteHtmlContent().remove(element));
    ZelvarNotePicList pictures = html->notePics();
    pictures.removeOne(picture);
    html->setNotePics(pictures);
  }
}
