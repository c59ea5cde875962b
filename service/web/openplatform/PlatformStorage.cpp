#include "service/web/openplatform/PlatformStorage.h"

#include <QJsonArray>

#include "base/Bytes.h"
#include "base/Digest.h"
#include "base/RandomSource.h"

namespace service::openplatform {
namespace {

using base::HttpRequest;
using base::HttpResponse;

constexpr uint32_t kMagic = 0xABCD9876;
constexpr size_t kKeyBytes = 16;
constexpr size_t kMostEntries = 16;
constexpr size_t kLargestEntry = 8 << 20;
constexpr int kRefused = 100000;
constexpr auto kTransferPath = "/vlt_handler";

HttpResponse refusal() {
  return json({{"ret", kRefused}});
}

HttpResponse transferReply(uint32_t code, const std::string& body = {}) {
  base::ByteWriter reply;
  reply.write<uint32_t>(kMagic).write<uint32_t>(code).write<uint32_t>(0);
  return {.body = reply.writeCounted<uint32_t>(body).bytes()};
}

class Storage {
 public:
  using Step = HttpResponse (Storage::*)(const std::string& kind, const HttpRequest&);

  explicit Storage(const std::string& origin)
      : address_(QString::fromStdString(origin).section("://", 1)) {}

  HttpResponse run(Step step, const std::string& kind, const HttpRequest& request) {
    const std::lock_guard lock(mutex_);
    return (this->*step)(kind, request);
  }

  /// A file's id is its check key, too.
  HttpResponse announce(const std::string& kind, const HttpRequest& request) {
    if (files_.size() >= kMostEntries) return refusal();
    const std::string id = base::toHex(base::random().bytes(kKeyBytes));
    files_[id] = {kind, request.query("name")};
    return success({{"data", QJsonObject{{"csum", id.c_str()},
                                         {"file_id", id.c_str()},
                                         {"host", address_},
                                         {"port", port()}}}});
  }

  HttpResponse takeBlock(const std::string&, const HttpRequest& request) {
    base::ByteReader packet(request.body);
    if (packet.read<uint32_t>() != kMagic) packet.fail();
    packet.skip(12);
    const auto file = files_.find(base::toHex(packet.takeCounted<uint16_t>().substr(0, kKeyBytes)));
    const std::string_view sha = packet.takeCounted<uint16_t>();
    const auto size = packet.read<uint32_t>();
    const auto offset = packet.read<uint32_t>();
    const std::string_view block = packet.takeCounted<uint32_t>();
    if (!packet.ok() || file == files_.end() || size > kLargestEntry)
      return transferReply(kRefused);

    std::string& bytes = file->second.bytes;
    if (offset == bytes.size() && offset < size) bytes += block.substr(0, size - offset);
    if (bytes.size() < size) {
      const auto next = static_cast<uint32_t>(bytes.size());
      return transferReply(0, base::ByteWriter().write<uint8_t>(0).write<uint32_t>(next).bytes());
    }
    file->second.isWhole = base::sha1(bytes) == sha;
    return file->second.isWhole ? transferReply(0, "\1") : transferReply(kRefused);
  }

  HttpResponse locate(const std::string&, const HttpRequest& request) {
    const std::string id = request.query("file_id");
    if (!files_.contains(id) || !files_[id].isWhole) return refusal();
    return success({{"data", QJsonObject{{"dl_encrypt_url", "file"},
                                         {"dl_cookie_name", "key"},
                                         {"dl_cookie_value", id.c_str()},
                                         {"dl_svr_host", address_.section(':', 0, 0)},
                                         {"dl_svr_port", port()}}}});
  }

  HttpResponse giveFile(const std::string&, const HttpRequest& request) {
    const std::string cookie = request.header("Cookie");
    const auto file = files_.find(cookie.substr(cookie.find('=') + 1));
    if (file == files_.end() || !file->second.isWhole) return transferReply(kRefused);
    return {200, {{"Content-Type", "application/octet-stream"}}, file->second.bytes};
  }

  HttpResponse list(const std::string& kind, const HttpRequest&) {
    QJsonArray content;
    for (const auto& [id, file] : files_) {
      if (file.kind != kind || !file.isWhole) continue;
      content << QJsonObject{{"file_id", id.c_str()}, {"file_name", file.name.c_str()}};
    }
    return success({{"data", QJsonObject{{"content", content}}}});
  }

  HttpResponse remove(const std::string&, const HttpRequest& request) {
    return files_.erase(request.query("file_id")) > 0 ? success() : refusal();
  }

  HttpResponse record(const std::string& verb, const HttpRequest& request) {
    auto fields = fieldsOf(request);
    const QString key = QString::fromStdString(fields["key"]);
    if (verb == "query_all")
      return success({{"data", QJsonArray::fromStringList(records_.keys())}});
    if (records_.contains(key) == (verb == "create")) return refusal();
    if (verb == "get") return success({{"data", records_.value(key)}});
    if (verb == "delete") records_.remove(key);
    if (verb == "delete" || verb == "check") return success();
    const bool isFull = verb == "create" && records_.size() >= qsizetype{kMostEntries};
    if (isFull || fields["value"].size() > kLargestEntry) return refusal();
    records_[key] = base::toHex(fields["value"]).c_str();
    return success();
  }

 private:
  struct File {
    std::string kind;
    std::string name;
    std::string bytes;
    bool isWhole = false;
  };

  QString port() const { return address_.contains(':') ? address_.section(':', 1) : "443"; }

  /// With the port, which the address of an upload has no other place for.
  const QString address_;
  std::mutex mutex_;
  std::map<std::string, File> files_;
  QJsonObject records_;
};

}  // namespace

void addStorage(Web& web, const std::shared_ptr<PlatformState>& state) {
  const auto storage = std::make_shared<Storage>(web.context().deployment.text("web.origin"));
  const auto handler = [&](Storage::Step step, const std::string& kind = {}) -> Web::Handler {
    return std::bind_front(&Storage::run, storage, step, kind);
  };
  const auto addCall = [&](const std::string& name, Storage::Step step, const std::string& kind) {
    web.add("/zelvar/" + name, state->authorised(handler(step, kind)));
  };
  for (const std::string kind : {"photo", "video", "music"}) {
    addCall("upload_" + kind, &Storage::announce, kind);
    addCall("download_" + kind, &Storage::locate, kind);
    addCall("get_" + kind + "_list", &Storage::list, kind);
    addCall("delete_" + kind, &Storage::remove, kind);
  }
  addCall("get_photo_thumb", &Storage::locate, "photo");
  for (const std::string verb : {"check", "delete", "get", "create", "modify", "query_all"}) {
    addCall(verb + "_record", &Storage::record, verb);
  }
  web.add(kTransferPath, handler(&Storage::takeBlock));
  web.add(std::string(kTransferPath) + '/', handler(&Storage::giveFile));
}

}  // namespace service::openplatform
