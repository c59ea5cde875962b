#include "app/services/tasks/notes/UnconfirmedSave.h"

#include <QCryptographicHash>

#include "base/Process.h"
#include "platform/net/HttpClient.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarNote.h"

using platform::Error;

namespace {

const QString kDigestKey = QStringLiteral("sentAddDigest");
const QString kTimeKey = QStringLiteral("sentAddTime");
constexpr double kListTimeoutSeconds = 120;

QString digestOf(const ZelvarNote& note) {
  const ZelvarHtmlPtr html = note.htmlText();
  const ZelvarHtmlPtr remark = note.noteArtcileComment();
  const QString text = note.name() + '\n' + (html ? html->noteHtmlContent() : QString()) +
                       (remark ? remark->noteHtmlContent() : QString());
  return QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Sha256).toHex();
}

/// The service's list, once.
void fetchCurrentList(const std::function<void(const ZelvarNoteList&, const Error&)>& block) {
  const auto hasEnded = std::make_shared<std::atomic<bool>>(false);
  const auto end = [hasEnded, block](const ZelvarNoteList& notes, const Error& error) {
    if (!hasEnded->exchange(true)) block(notes, error);
  };
  platform::Queue::global().after(kListTimeoutSeconds, [end] {
    end({}, {.domain = platform::kHttpErrorDomain, .code = platform::httpTimedOut});
  });
  base::shared<ZelvarSDK>()->fetchNoteList(
      [end](const ZelvarNoteList& notes, bool finished, const Error& error) {
        if (finished) end(notes, error);
      });
}

}  // namespace

void UnconfirmedSave::record(ZVTaskInfo& task, const ZelvarNote& note, int64_t notBeforeMs) {
  QVariantMap info = task.userInfo();
  info[kDigestKey] = digestOf(note);
  info[kTimeKey] = qlonglong{notBeforeMs};
  task.setUserInfo(info);
}

std::optional<UnconfirmedSave> UnconfirmedSave::of(const ZVTaskInfo& task) {
  const QVariantMap info = task.userInfo();
  if (!info.contains(kDigestKey)) return std::nullopt;
  UnconfirmedSave add;
  add.digest_ = info[kDigestKey].toString();
  add.notBeforeMs_ = info[kTimeKey].toLongLong();
  return add;
}

bool UnconfirmedSave::sent(const ZelvarNote& note) const {
  return digestOf(note) == digest_;
}

bool UnconfirmedSave::mayHaveMade(const ZelvarNote& note, const QStringList& otherIds) const {
  const bool isOlder = static_cast<int64_t>(note.ctime()) < notBeforeMs_;
  return !isOlder && !otherIds.contains(note.fid());
}

ZelvarNotePtr UnconfirmedSave::noteIn(const ZelvarNoteList& notes,
                                      const QStringList& otherIds) const {
  const auto found = std::ranges::find_if(notes, [&](const ZelvarNotePtr& note) {
    return mayHaveMade(*note, otherIds) && sent(*note);
  });
  return found == notes.end() ? nullptr : *found;
}

void UnconfirmedSave::findNote(const QStringList& otherIds, Found found) const {
  fetchCurrentList([add = *this, otherIds, found](ZelvarNoteList notes, const Error& error) {
    if (error) return found(nullptr, error);
    notes.removeIf([&](const auto& note) { return !add.mayHaveMade(*note, otherIds); });
    add.compare(std::move(notes), found);
  });
}

void UnconfirmedSave::compare(ZelvarNoteList candidates, const Found& found) const {
  if (candidates.isEmpty()) return found(nullptr, {});
  const QString id = candidates.takeFirst()->fid();
  base::shared<ZelvarSDK>()->fetchNoteDetail(
      id, [add = *this, candidates, found](const ZelvarNotePtr& whole, const Error& error) {
        if (error) return found(nullptr, error);
        if (!add.sent(*whole)) return add.compare(candidates, found);
        whole->setHtmlText(nullptr);  // as in the response to an add
        found(whole, {});
      });
}
