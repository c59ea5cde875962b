#include "service/preview/PreviewServer.h"

#include <QBuffer>
#include <QFile>
#include <QJsonArray>
#include <list>
#include <map>

#include "base/Files.h"
#include "platform/documents/ArchiveConverter.h"
#include "platform/documents/OfficeConverter.h"
#include "platform/documents/PdfDocument.h"
#include "platform/foundation/files/Unzip.h"
#include "platform/foundation/records/Json.h"
#include "platform/foundation/text/FileSize.h"
#include "platform/foundation/text/NameOrder.h"
#include "platform/sandbox/Places.h"
#include "platform/sandbox/Sandbox.h"
#include "platform/text/TextDecoding.h"
#include "service/account/Cloud.h"
#include "service/content/Content.h"
#include "service/preview/PreviewPage.h"

namespace service {
namespace {

using base::HttpRequest;
using base::HttpResponse;
using platform::PdfDocument;
using Document = platform::OfficeConverter::Document;

constexpr int kPagesPerBatch = 10;
constexpr size_t kMostOpened = 4;
constexpr qint64 kTextBytesPerPage = 16 << 10;
constexpr QSizeF kMostPixels(1080, 4096);
constexpr int kMostRows = 2000;
constexpr const char* kDamaged = "文件已损坏或格式不支持";
constexpr const char* kTooLarge = "文件太大，请下载后用其他应用打开";
constexpr const char* kNoSpace = "网盘空间不足，无法预览";

/// Thrown with the words that the page shows instead of the file.
struct Unreadable {
  const char* reason;
};

HttpResponse respond(int status, const char* type, std::string body) {
  return {status,
          {{"Content-Type", type},
           {"Cache-Control", "no-store"},
           {"X-Content-Type-Options", "nosniff"}},
          std::move(body)};
}

HttpResponse json(const QJsonObject& object) {
  return respond(200, "application/json", platform::toJson(object).toStdString());
}

HttpResponse batch(const QJsonArray& pages, std::optional<qint64> next, qint64 total) {
  return json(
      {{"pages", pages}, {"next", next ? QJsonValue(*next) : QJsonValue()}, {"total", total}});
}

int64_t numberIn(const HttpRequest& request, const char* name) {
  return base::toNumber<uint32_t>(request.query(name)).value_or(0);
}

HttpResponse textPage(const QString& path, qint64 offset) {
  QFile file(path);
  if (!file.open(QIODevice::ReadOnly)) throw Unreadable{kDamaged};
  const platform::Utf16 utf16 = platform::utf16Of(file.peek(2));
  if (!file.seek(offset)) throw Unreadable{kDamaged};
  const auto piece =
      platform::decodePiece(file.read(kTextBytesPerPage + 1), kTextBytesPerPage, utf16);
  if (piece.text.isEmpty()) throw Unreadable{piece.bytesUsed == 0 ? "空文本" : kDamaged};
  const qint64 end = offset + piece.bytesUsed;
  return batch({QJsonObject{{"text", piece.text}}},
               end < file.size() ? std::optional(end) : std::nullopt,
               file.size() / kTextBytesPerPage + 1);
}

/// Folders first, all in the order of the client's lists. A folder needs no entry of its own: the
/// paths of its files name it.
HttpResponse listFolder(const QString& archive, const QString& folder) {
  const auto all = platform::zipEntries(archive);
  if (!all) throw Unreadable{kDamaged};
  std::map<std::tuple<bool, QByteArray, QString>, int64_t> children;
  for (const platform::ZipEntry& entry : *all) {
    if (!entry.path.startsWith(folder) || entry.path == folder) continue;
    const QString rest = entry.path.mid(folder.size());
    const QString name = rest.section('/', 0, 0);
    children[{!rest.contains('/'), platform::nameSortKey(name), name}] = entry.size;
  }
  QJsonArray entries;
  for (const auto& [key, bytes] : children) {
    if (entries.size() == kMostRows) break;
    const auto& [isFile, order, name] = key;
    const QString size = isFile ? platform::fileSizeText(bytes) : "";
    entries << QJsonObject{{"name", name}, {"isFolder", !isFile}, {"size", size}};
  }
  return json({{"entries", entries}, {"hidden", qint64(children.size()) - entries.size()}});
}

class PreviewServer {
 public:
  explicit PreviewServer(const Web::Context& context)
      : cloud_(context.cloud),
        content_(context.content),
        probe_(content_.previewFolder() / "probe"),
        converter_(QString::fromStdString(content_.previewFolder())),
        archiveConverter_(QString::fromStdString(content_.previewFolder())) {}

  HttpResponse answer(const HttpRequest& request) {
    const std::string path = request.path();
    if (path.ends_with(".html")) return respond(200, "text/html; charset=utf-8", kPreviewPage);
    const auto document = documentOf(request);
    if (!document) return respond(403, "text/plain", "预览已过期，请重新打开");
    const auto turn = turns_.take(document->digest.toStdString());
    if (!turn) return {.status = 503};
    try {
      if (path.ends_with("/pages")) return pages(*document, numberIn(request, "from"));
      if (path.ends_with("/picture")) return picture(*document, numberIn(request, "page"));
      if (!path.ends_with("/files")) return {.status = 404};
      return listFolder(zipOf(*document), QString::fromStdString(request.query("path")));
    } catch (const Unreadable& unreadable) {
      if (platform::areSandboxJobsEnded()) return {.status = 503};  // the file may be sound
      // Many files are read through a copy.
      const bool isFull =
          unreadable.reason == kDamaged && !base::replaceFile(probe_, "x", base::Durable::process);
      return respond(422, "text/plain", isFull ? kNoSpace : unreadable.reason);
    }
  }

 private:
  /// The key is the address of the content. That of a thumbnail needs no cookie and opens nothing.
  std::optional<Document> documentOf(const HttpRequest& request) const {
    const std::string key = base::fromHex(request.header("X-Preview-Key")).value_or("");
    if (!key.starts_with("/content/")) return std::nullopt;
    const auto download = cloud_.download(key, request.header("X-Preview-Cookie"));
    if (!download) return std::nullopt;
    return Document{.path = QString::fromStdString(content_.path(download->sha)),
                    .extension = QString::fromStdString(request.query("type")),
                    .digest = QByteArray::fromStdString(download->sha)};
  }

  QString zipOf(const Document& document) {
    const QString path =
        document.extension == "zip" ? document.path : convert(archiveConverter_, document);
    if (!path.isNull()) return path;
    throw Unreadable{platform::ArchiveConverter::isLocked(document.path)
                         ? "压缩包已加密，请下载后查看"
                         : kDamaged};
  }

  /// Keeps nothing of a file that has been erased since it was read.
  QString convert(platform::SandboxConverter& converter, const Document& document) const {
    const QString path = converter.convert(document);
    if (path.isNull() && converter.isTooLarge(document.digest)) throw Unreadable{kTooLarge};
    if (path.isNull() || content_.size(document.digest.toStdString())) return path;
    QFile::remove(path);
    return {};
  }

  std::shared_ptr<PdfDocument> open(const Document& document) {
    const QString path =
        document.extension == "pdf" ? document.path : convert(converter_, document);
    if (path.isNull()) {
      throw Unreadable{platform::OfficeConverter::isLocked(document.path)
                           ? "文档已加密，请下载后用其他应用打开"
                           : kDamaged};
    }
    if (const auto known = openedBefore(path)) return known;
    const auto pdf = std::make_shared<PdfDocument>(path);
    if (pdf->state() == PdfDocument::State::locked) throw Unreadable{"文档已加密，请下载后查看"};
    if (pdf->pageCount() == 0) throw Unreadable{kDamaged};
    const std::lock_guard lock(mutex_);
    opened_.emplace_front(path, pdf);
    if (opened_.size() > kMostOpened) opened_.pop_back();
    return pdf;
  }

  std::shared_ptr<PdfDocument> openedBefore(const QString& path) {
    const std::lock_guard lock(mutex_);
    const auto found = std::ranges::find(opened_, path, &Opened::first);
    if (found == opened_.end()) return nullptr;
    opened_.splice(opened_.begin(), opened_, found);
    return found->second;
  }

  void forget(const std::shared_ptr<PdfDocument>& pdf) {
    const std::lock_guard lock(mutex_);
    opened_.remove_if([&](const Opened& each) { return each.second == pdf; });
  }

  HttpResponse pages(const Document& document, int64_t from) {
    if (document.extension == "txt") return textPage(document.path, from);
    const auto pdf = open(document);
    const int total = pdf->pageCount();
    const int first = static_cast<int>(std::min<int64_t>(from, total));
    const int end = std::min(first + kPagesPerBatch, total);
    QJsonArray pages;
    for (int page = first; page < end; ++page) {
      const QSizeF size = pdf->pageSize(page);
      pages << QJsonObject{{"page", page}, {"width", size.width()}, {"height", size.height()}};
    }
    return batch(pages, end < total ? std::optional<qint64>(end) : std::nullopt, total);
  }

  HttpResponse picture(const Document& document, int64_t number) {
    const auto pdf = open(document);
    const int page = static_cast<int>(number);
    const QSizeF size = pdf->pageSize(page);
    if (size.isEmpty()) throw Unreadable{kDamaged};
    const double scale = size.scaled(kMostPixels, Qt::KeepAspectRatio).width() / size.width();
    QBuffer jpeg;
    if (!pdf->picture(page, scale).save(&jpeg, "JPEG", 88)) {
      forget(pdf);  // it draws no page again that once took too long
      throw Unreadable{kDamaged};
    }
    return respond(200, "image/jpeg", jpeg.data().toStdString());
  }

  const Cloud& cloud_;
  const Content& content_;
  const std::filesystem::path probe_;  // can be written unless the disk is full
  /// What others ask of the cloud does not wait for documents.
  platform::Places turns_{base::LoopbackServer::kMostPeers / 4};
  platform::OfficeConverter converter_;
  platform::ArchiveConverter archiveConverter_;
  /// A preview asks for one page after the other. The latest first.
  using Opened = std::pair<QString, std::shared_ptr<PdfDocument>>;
  std::list<Opened> opened_;
  std::mutex mutex_;
};

}  // namespace

void addPreviewServer(Web& web) {
  web.add("/vlt_doc_previewer/",
          std::bind_front(&PreviewServer::answer, std::make_shared<PreviewServer>(web.context())));
}

}  // namespace service
