// What the page reports to ZVEditorView.

#include <QDir>
#include <QFileInfo>

#include "app/features/notes/editor/ZVEditorView.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "base/Clock.h"
#include "platform/foundation/files/Files.h"
#include "platform/net/HttpClient.h"

using platform::Url;
using Delegate = ZVEditorViewDelegate;

namespace {

const QString kContentFieldId = QStringLiteral("zvrichTextField");
constexpr int64_t kQuickLossMs = 60'000;
constexpr double kSecondsAfterQuickLoss = 20;

QString stringByDecodingURLFormat(QString text) {
  return platform::percentDecoded(text.replace('+', ' '));
}

/// Office programs put the pictures of a copied text there. A web page could name any other file.
QByteArray temporaryFile(const QString& address) {
  const QString path = QFileInfo(QUrl(address).toLocalFile()).canonicalFilePath();
  const bool isTemporary = path.startsWith(QDir::tempPath() + '/') && platform::files::isFile(path);
  return isTemporary ? platform::files::read(path).value_or(QByteArray()) : QByteArray();
}

}  // namespace

/// The part of "callback-NAME:a=1~b=2" behind the colon.
class ZVEditorView::Callback {
 public:
  explicit Callback(const QString& url)
      : items(url.section(':', 1).split('~', Qt::SkipEmptyParts)) {}

  /// Decoded; null when there is none.
  QString operator[](const QString& name) const {
    for (const QString& item : items) {
      if (item.section('=', 0, 0) == name) return stringByDecodingURLFormat(item.section('=', 1));
    }
    return {};
  }

  std::optional<Caret> caret() const {
    const QString yOffset = (*this)["yOffset"];
    const QString height = (*this)["height"];
    if (yOffset.isNull() || height.isNull()) return std::nullopt;
    return Caret{.yOffset = yOffset.toFloat(), .height = height.toFloat()};
  }

  const QStringList items;
};

/// The page itself is all that ever loads: another one in its place would be saved over the note.
bool ZVEditorView::shouldStartLoad(desk::WebView&, const QString& url, desk::WebNavigation kind) {
  if (kind == desk::WebNavigation::linkClicked || handleWebViewCallbackURL(url)) return false;
  return !std::exchange(isPageRequested_, true) && !contentField_;
}

void ZVEditorView::didFinishLoad(desk::WebView&) {
  tell(&Delegate::editorViewDidFinishLoading);
}

/// The page's process has ended: nothing else of it can be lost. It gets another, but a text that
/// ends them all must not keep the phone busy.
void ZVEditorView::didFailLoad(desk::WebView&, const platform::Error& error) {
  if (error.code != platform::httpConnectionLost || calls_.isPlanned("load")) return;
  const int64_t now = base::clock().monotonicMs();
  const std::optional<int64_t> last = std::exchange(pageLostAtMs_, now);
  contentField_ = nullptr;
  isPageRequested_ = false;
  webView_->setTakesKeys(false);
  tell(&Delegate::editorViewDidLosePage);
  loadPage(last && now - *last < kQuickLossMs ? kSecondsAfterQuickLoss : 0);
}

void ZVEditorView::didReceiveMessage(desk::WebView&, const QString&, const QVariant& url) {
  handleWebViewCallbackURL(url.toString());
}

bool ZVEditorView::handleWebViewCallbackURL(const QString& url) {
  using View = ZVEditorView;
  static const QHash<QString, void (View::*)(const Callback&)> callbackHandles = {
      {"callback-dom-loaded", &View::handleDOMLoadedCallback},
      {"callback-input", &View::handleInputCallback},
      {"callback-selection-changed", &View::handleSelectionChangedCallback},
      {"callback-selection-style", &View::handleSelectionStyleCallback},
      {"callback-new-field", &View::handleNewFieldCallback},
      {"callback-link-tap", &View::handleLinkTappedCallback},
      {"callback-image-tap", &View::handleImageTappedCallback},
      {"callback-video-tap", &View::handleVideoTappedCallback},
      {"callback-video-fullscreen-started", &View::handleVideoFullScreenStartedCallback},
      {"callback-video-fullscreen-ended", &View::handleVideoFullScreenEndedCallback},
      {"callback-image-pasted", &View::handleImagePastedCallback},
      {"callback-image-replaced", &View::handleImageReplacedCallback},
      {"callback-media-removed", &View::handleMediaRemovedCallback},
      {"callback-paste-refused", &View::handlePasteRefusedCallback},
      {"callback-text-used", &View::handleTextUsedCallback},
      {"callback-focus-in", nullptr},
      {"callback-focus-out", nullptr},
      {"callback-log", nullptr},
      {"callback-log-error", nullptr},
  };
  const auto handler = callbackHandles.find(url.section(':', 0, 0));
  if (handler == callbackHandles.end()) return false;
  if (*handler) std::invoke(*handler, *this, Callback(url));
  return true;
}

void ZVEditorView::handleNewFieldCallback(const Callback& callback) {
  if (callback["id"] != kContentFieldId) return;
  contentField_ = std::make_unique<ZVEditorField>(kContentFieldId, page_);
  tell(&Delegate::fieldCreated, *contentField_);
}

void ZVEditorView::handleDOMLoadedCallback(const Callback&) {
  if (contentField_) contentField_->handleDOMLoaded();
  setupPage();
  tell(&Delegate::editorViewDidFinishLoadingDOM);
  setTitleFieldHidden(true);
  // Only now does the field have the caret.
  page_.ask("true;", weakly([this](const QVariant&) { webView_->setTakesKeys(true); }));
}

void ZVEditorView::handleTextUsedCallback(const Callback&) {
  tell(&Delegate::editorTextIsUsed);
}

void ZVEditorView::handleInputCallback(const Callback& callback) {
  caret_ = callback.caret();
  if (!callback["id"].isNull()) tell(&Delegate::editorTextDidChange);
  refreshVisibleViewportAndContentSize();
}

void ZVEditorView::handleSelectionChangedCallback(const Callback& callback) {
  caret_ = callback.caret();
}

void ZVEditorView::handleSelectionStyleCallback(const Callback& callback) {
  static const struct {
    QString prefix;
    QString Selected::*value;
    QString listedAs;
  } kValues[] = {
      {"link:", &Selected::linkURL, "link"},
      {"link-title:", &Selected::linkTitle},
      {"image:", &Selected::imageURL, "image"},
      {"image-alt:", &Selected::imageAlt},
  };
  selected_ = {};
  QStringList styles = callback.items;
  for (QString& style : styles.replaceInStrings("//", "")) {
    for (const auto& [prefix, value, listedAs] : kValues) {
      if (!style.startsWith(prefix)) continue;
      selected_.*value = stringByDecodingURLFormat(style.mid(prefix.size()));
      if (!listedAs.isNull()) style = listedAs;
    }
  }
  tell(&Delegate::stylesForCurrentSelection, styles);
}

void ZVEditorView::handleLinkTappedCallback(const Callback& callback) {
  tell(&Delegate::linkTapped, Url(callback["url"]), callback["title"]);
}

void ZVEditorView::handleImageTappedCallback(const Callback& callback) {
  tell(&Delegate::imageTapped, callback["id"], Url(callback["url"]), callback["meta"]);
}

void ZVEditorView::handleVideoTappedCallback(const Callback& callback) {
  tell(&Delegate::videoTapped, callback["id"], Url(callback["url"]));
}

void ZVEditorView::handleVideoFullScreenStartedCallback(const Callback&) {
  saveSelection();
  resignFirstResponder();
}

void ZVEditorView::handleImagePastedCallback(const Callback& callback) {
  const auto bytes = [&]() -> QByteArray {
    const QString data = callback["data"];
    if (!data.isNull()) return QByteArray::fromBase64(data.toLatin1());
    const QString address = callback["address"];
    if (!address.isNull()) return temporaryFile(address);
    return webView_->page()->clipboardFile(callback["file"].toInt());
  };
  tell(&Delegate::imagePasted, callback["id"], bytes(), callback["count"].toInt());
}

void ZVEditorView::handleImageReplacedCallback(const Callback& callback) {
  tell(&Delegate::imageReplaced, callback["id"]);
}

void ZVEditorView::handleMediaRemovedCallback(const Callback& callback) {
  tell(&Delegate::mediaRemoved, callback["id"]);
}

void ZVEditorView::handlePasteRefusedCallback(const Callback&) {
  ZVMessageTip::error("内容过长，无法粘贴，请分成几篇笔记");
}
