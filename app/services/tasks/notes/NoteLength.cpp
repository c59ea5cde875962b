#include "app/services/tasks/notes/NoteLength.h"

#include <QRegularExpression>

#include "app/common/files/ZVFileUtils.h"
#include "app/services/tasks/notes/NoteText.h"
#include "base/RandomSource.h"
#include "platform/foundation/files/Files.h"
#include "platform/ui/view/Drawing.h"

namespace notelength {
namespace {

/// A part of a text ends with the first line that ends behind the one, or else at the other.
constexpr qsizetype kGoodPart = 384 << 10;
constexpr qsizetype kLargestPart = 448 << 10;
/// Deeply nested elements would fill each part anew.
constexpr qsizetype kMostOpenTags = 16 << 10;
constexpr double kJpegQuality = 0.9;

/// Up to the source, and the source. A drawing is text, and no file that the picture service takes.
const QRegularExpression& pastedPicture() {
  static const QRegularExpression pattern(
      R"re((<img\b[^<>]*?\ssrc=")(data:image/(?!svg)[^"<>]*+))re");
  return pattern;
}

qsizetype bytesOf(const ZelvarHtmlPtr& html) {
  return html ? html->noteHtmlContent().toUtf8().size() : 0;
}

/// What the picture service is told to get. A picture that only the web engine can read goes as it
/// is.
QByteArray jpegOf(const QString& source) {
  const QByteArray bytes = QByteArray::fromBase64(source.section(',', 1).toLatin1());
  if (bytes.startsWith("\xff\xd8\xff")) return bytes;
  const ui::Image picture = ui::Image::decoded(bytes);
  return picture ? ui::jpegFile(picture, kJpegQuality) : bytes;
}

/// Null when it is no picture or cannot be written.
ZelvarNotePicPtr fileOf(const QString& source) {
  const QByteArray jpeg = jpegOf(source);
  const QString name = QString::fromStdString(base::random().uuid());
  const QString path = ZVFileUtils::noteImageCachePathWithName(name);
  // It takes the place of the only copy there is.
  constexpr auto kDurable = base::Durable::machine;
  if (jpeg.isEmpty() || !platform::files::replace(path, jpeg, kDurable)) return nullptr;
  const auto picture = std::make_shared<ZelvarNotePic>();
  picture->setPicId(name);
  picture->setPicType(ZelvarNotePic::fromPhone);
  picture->setLocalPath(path);
  return picture;
}

/// Cuts HTML between tags and words. Elements that are open at a cut are closed before it and
/// opened again behind it.
class Cutter {
 public:
  QStringList cut(const QString& text) {
    const QString html = QString::fromUtf8(text.toUtf8());  // half a character would match nothing
    static const QRegularExpression tokens(
        R"re(<(/?)(\w+)(?:[^<>"]|"[^"]*+")*+>|&#?\w*;?|[^<&]{0,400}[\s，。；！？]|[^<&]{1,400}|<)re");
    for (auto found = tokens.globalMatch(html); found.hasNext();) add(found.next());
    return parts_ << part_;
  }

 private:
  void add(const QRegularExpressionMatch& token) {
    const QString text = token.captured();
    const qsizetype size = text.toUtf8().size();
    if (!part_.isEmpty() && bytes_ + size > kLargestPart) endPart();
    part_ += text;
    bytes_ += size;
    if (const QString name = token.captured(2).toLower(); !name.isEmpty()) {
      follow(name, token.captured(1).isEmpty() ? text : QString());
      if (bytes_ > kGoodPart && endsLine(name, text)) endPart();
    }
  }

  static bool endsLine(const QString& name, const QString& tag) {
    static const QStringList blocks{"div", "p", "li", "section"};
    return name == "br" || (tag.startsWith("</") && blocks.contains(name));
  }

  /// A null start tag ends the element.
  void follow(const QString& name, const QString& startTag) {
    static const QStringList empty{"br", "hr", "img", "input", "col", "source", "wbr"};
    if (empty.contains(name)) return;
    if (!startTag.isNull()) {
      open_.push_back({name, startTag});
    } else if (!open_.empty() && open_.back().first == name) {
      open_.pop_back();
    }
  }

  void endPart() {
    qsizetype openSize = 0;
    for (const auto& each : open_) openSize += each.second.size();
    if (openSize > kMostOpenTags) open_.clear();  // the look goes, the text stays
    for (auto each = open_.rbegin(); each != open_.rend(); ++each) {
      part_ += "</" + each->first + '>';
    }
    parts_ << std::exchange(part_, {});
    for (const auto& [name, startTag] : open_) part_ += startTag;
    bytes_ = part_.toUtf8().size();
  }

  QStringList parts_;
  QString part_;
  qsizetype bytes_ = 0;
  /// Names and start tags.
  std::vector<std::pair<QString, QString>> open_;
};

/// Those that the text shows.
ZelvarNotePicList picturesIn(const QString& html, ZelvarNotePicList pictures) {
  pictures.removeIf([&](const ZelvarNotePicPtr& each) {
    const QString source = each->localPath().isEmpty() ? each->picUrl() : each->localPath();
    return !html.contains(source) && !html.contains(source.toHtmlEscaped());
  });
  return pictures;
}

}  // namespace

bool isTooLong(const QString& html) {
  qsizetype bytes = html.toUtf8().size();
  for (auto found = pastedPicture().globalMatch(html); found.hasNext();) {
    bytes -= found.next().capturedLength(2);
  }
  return bytes > kMostBytes;
}

bool isTooLong(const ZelvarNote& note) {
  return bytesOf(note.htmlText()) + bytesOf(note.noteArtcileComment()) +
             note.noteTextContent().toUtf8().size() + note.name().toUtf8().size() >
         kMostBytes;
}

QString tooLongText() {
  return "笔记内容过长，尚未上传，请分成几篇笔记";
}

bool movePicturesToFiles(ZelvarNote& note) {
  const ZelvarHtmlPtr html = note.htmlText();
  if (!html) return false;
  const QString text = html->noteHtmlContent();
  ZelvarNotePicList pictures = html->notePics();
  QString result;
  qsizetype done = 0;
  for (auto found = pastedPicture().globalMatch(text); found.hasNext();) {
    const QRegularExpressionMatch match = found.next();
    const ZelvarNotePicPtr picture = fileOf(match.captured(2));
    if (!picture) continue;
    result += text.mid(done, match.capturedStart(2) - done) + picture->localPath().toHtmlEscaped();
    done = match.capturedEnd(2);
    pictures << picture;
  }
  if (done == 0) return false;
  html->setNoteHtmlContent(result + text.mid(done));
  html->setNotePics(pictures);
  return true;
}

ZelvarNoteList partsOf(const ZelvarNote& note) {
  ZelvarNoteList parts;
  for (const QString& html : Cutter().cut(note.htmlText()->noteHtmlContent())) {
    const ZelvarNotePtr part = parts.isEmpty() ? copyOf(note) : std::make_shared<ZelvarNote>();
    part->setHtmlText(parts.isEmpty() ? copyOf(*note.htmlText()) : std::make_shared<ZelvarHtml>());
    part->htmlText()->setNoteHtmlContent(html);
    part->htmlText()->setNotePics(picturesIn(html, note.htmlText()->notePics()));
    part->setNoteSummary(getTitle(html).summary);
    if (!parts.isEmpty()) {
      part->setFid(QString::fromStdString(base::random().uuid()));
      part->setNoteType(ZelvarNote::richText);
      part->setName(QString("%1 (%2)").arg(note.name()).arg(parts.size() + 1));
    }
    parts << part;
  }
  return parts;
}

}  // namespace notelength
