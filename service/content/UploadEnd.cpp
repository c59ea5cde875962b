#include "service/content/UploadEnd.h"

#include <cjson/cJSON.h>

#include <algorithm>
#include <cmath>

#include "base/Bytes.h"
#include "base/Clock.h"
#include "base/Log.h"
#include "base/RandomSource.h"
#include "service/content/Multipart.h"

namespace service {
namespace {

constexpr int kMostChannels = 3;
constexpr size_t kMostUploads = 1000;
constexpr size_t kMostBlocks = 4'000'000;  // two terabytes

enum Refusal {
  badRequest = -101,
  badCheckKey = -102,
  damagedBlock = -103,
  unknownUpload = -104,
  diskFailed = -105,
  refusedByAccount = -106,
};

constexpr int kWhole = 2;
constexpr int kChannelDone = 3;

using Json = std::unique_ptr<cJSON, decltype(&cJSON_Delete)>;

Json parse(std::string_view text) {
  return {cJSON_ParseWithLength(text.data(), text.size()), cJSON_Delete};
}

std::string text(const cJSON* object, const char* name) {
  const char* const value = cJSON_GetStringValue(cJSON_GetObjectItemCaseSensitive(object, name));
  return value ? value : "";
}

int64_t number(const cJSON* object, const char* name) {
  const double value = cJSON_GetNumberValue(cJSON_GetObjectItemCaseSensitive(object, name));
  return std::abs(value) < 1e15 ? static_cast<int64_t>(value) : -1;
}

/// The digests of the announced blocks; none when the list does not cut the file as agreed.
std::optional<std::vector<std::string>> readBlocks(const cJSON* blocks, int64_t size) {
  const size_t count = ArrivingContent::blockCount(size);
  if (count == 0 || count > kMostBlocks) return std::nullopt;
  std::vector<std::string> digests;
  const cJSON* block = nullptr;
  cJSON_ArrayForEach(block, blocks) {
    const int64_t offset = static_cast<int64_t>(digests.size()) * kBlockSize;
    const auto digest = base::fromHex(text(block, "sha"));
    if (!digest || digest->size() != 20 || number(block, "offset") != offset ||
        number(block, "size") != std::min(kBlockSize, size - offset)) {
      return std::nullopt;
    }
    digests.push_back(*digest);
  }
  if (digests.size() != count) return std::nullopt;
  return digests;
}

}  // namespace

/// What one answer says, before it becomes text.
struct UploadEnd::Reply {
  struct Channel {
    int64_t id = 0;
    int64_t offset = 0;
  };

  int retcode = 0;
  int state = 0;
  std::string key;
  int64_t uploaded = 0;
  std::vector<Channel> channels;  // of "createfile"
  std::optional<Channel> next;    // of "upload"
  std::string ex;

  static Reply refuse(int code) { return {.retcode = code}; }

  std::string toJson(const std::optional<ContentFault>& fault) const;
};

std::string UploadEnd::Reply::toJson(const std::optional<ContentFault>& fault) const {
  const auto faulty = [&](ContentFault::Kind kind) { return fault && fault->kind == kind; };
  const char* const tail = faulty(ContentFault::Kind::fractions) ? ".0" : "";
  const auto write = [&](const Channel& channel) {
    const int64_t id = faulty(ContentFault::Kind::badChannel) ? 0 : channel.id;
    const int64_t at = faulty(ContentFault::Kind::badOffset) ? fault->value : channel.offset;
    return base::format("{\"id\": %lld%s, \"offset\": %lld%s}", static_cast<long long>(id), tail,
                        static_cast<long long>(at), tail);
  };
  const int code = faulty(ContentFault::Kind::retcode) ? static_cast<int>(fault->value) : retcode;
  std::string json = base::format("{\"retcode\": %d, \"retmsg\": \"%s\", \"uploadstate\": %d", code,
                                  code == 0 ? "" : "refused", state);
  if (!key.empty()) {
    json += base::format(", \"ukeyid\": \"%s\", \"uploadeddatalen\": %lld%s, \"channels\": [",
                         key.c_str(), static_cast<long long>(uploaded), tail);
    for (size_t i = 0; i < channels.size(); ++i) json += (i ? ", " : "") + write(channels[i]);
    json += "]";
  }
  if (next) json += ", \"channel\": " + write(*next) + ", \"ex\": \"" + ex + "\"";
  return json + "}";
}

/// One announced file with its open channels.
struct UploadEnd::Upload {
  struct Channel {
    size_t next = 0;  // the block that was asked for
    bool ended = false;
    std::string ex;
  };

  Upload(UploadPermit of, std::string vltToken, ArrivingContent arriving)
      : permit(std::move(of)), token(std::move(vltToken)), content(std::move(arriving)) {}

  std::mutex mutex;
  const UploadPermit permit;
  const std::string token;
  ArrivingContent content;
  std::map<int64_t, Channel> channels;
  int64_t lastUseMs = 0;

  /// A missing block that no channel brings; none when all are there or on their way.
  std::optional<size_t> nextBlock() {
    for (size_t block = from; block < content.blockCount(); ++block) {
      const bool taken = std::any_of(channels.begin(), channels.end(), [&](const auto& each) {
        return !each.second.ended && each.second.next == block;
      });
      if (!taken && !content.has(block)) return block;
      if (content.has(block) && block == from) ++from;
    }
    return std::nullopt;
  }
  size_t from = 0;  // all blocks before it are there
};

UploadEnd::UploadEnd(ContentStore& store, const Signer& signer) : store_(store), signer_(signer) {}
UploadEnd::~UploadEnd() = default;

void UploadEnd::onUploaded(Content::Uploaded uploaded) {
  std::lock_guard lock(mutex_);
  uploaded_ = std::move(uploaded);
}

std::string UploadEnd::checkKey(const UploadPermit& permit) const {
  base::ByteWriter fields;
  fields.write<uint64_t>(permit.user).write<int64_t>(permit.size);
  fields.writeCounted<uint8_t>(permit.sha1).writeCounted<uint16_t>(permit.fileId);
  return signer_.seal("upload", fields.bytes());
}

std::optional<UploadPermit> UploadEnd::openCheckKey(const std::string& key) const {
  const auto bytes = base::fromHex(key);
  const auto opened = bytes ? signer_.open("upload", *bytes) : std::nullopt;
  if (!opened) return std::nullopt;
  base::ByteReader fields(*opened);
  UploadPermit permit;
  permit.user = fields.read<uint64_t>();
  permit.size = fields.read<int64_t>();
  permit.sha1 = fields.takeCounted<uint8_t>();
  permit.fileId = fields.takeCounted<uint16_t>();
  return permit;
}

base::HttpResponse UploadEnd::answer(const base::HttpRequest& request,
                                     const std::optional<ContentFault>& fault) {
  const auto form = readForm(request);
  const auto field = [&](const char* name) -> std::optional<std::string_view> {
    const auto found = form ? form->find(name) : decltype(form->end()){};
    if (!form || found == form->end()) return std::nullopt;
    return found->second;
  };
  Reply reply = Reply::refuse(badRequest);
  const std::string method = request.query("method");
  if (method == "createfile" && field("jsoncreate")) {
    reply = create(request, *field("jsoncreate"), field("data"));
  } else if (method == "upload" && field("json") && field("data")) {
    reply = accept(*field("json"), *field("data"));
  }
  if (reply.retcode != 0) {
    base::logWarning("content", base::format("upload refused, method=%s code=%d", method.c_str(),
                                             reply.retcode));
  }
  return {200, {{"Content-Type", "application/json"}}, reply.toJson(fault)};
}

UploadEnd::Reply UploadEnd::create(const base::HttpRequest& request, std::string_view json,
                                   std::optional<std::string_view> data) {
  const Json root = parse(json);
  const auto permit = openCheckKey(text(root.get(), "uploadkey"));
  if (!permit) return Reply::refuse(badCheckKey);
  const auto sha1 = base::fromHex(request.query("filesha"));
  const auto size = base::toNumber<int64_t>(request.query("filesize"));
  const auto user = base::toNumber<int64_t>(request.query("uin"));
  if (sha1 != permit->sha1 || size != permit->size ||
      static_cast<uint64_t>(user.value_or(0)) != permit->user) {
    return Reply::refuse(badCheckKey);
  }
  auto digests = readBlocks(cJSON_GetObjectItemCaseSensitive(root.get(), "blocks"), permit->size);
  if (!digests || digests->back() != permit->sha1) return Reply::refuse(badRequest);
  if (store_.size(permit->sha1)) return done(*permit);
  if (data) {
    if (base::sha1(*data) != permit->sha1) return Reply::refuse(damagedBlock);
    return store_.add(permit->sha1, *data) ? done(*permit) : Reply::refuse(diskFailed);
  }
  return begin(*permit, std::move(*digests), text(root.get(), "vlttoken"));
}

UploadEnd::Reply UploadEnd::begin(const UploadPermit& permit, std::vector<std::string> digests,
                                  std::string token) {
  auto upload = std::make_shared<Upload>(permit, std::move(token),
                                         ArrivingContent(store_, std::move(digests), permit.size));
  if (upload->content.isWhole()) {
    return upload->content.finish() ? done(permit) : Reply::refuse(diskFailed);
  }
  Reply reply{.key = base::toHex(base::random().bytes(16)),
              .uploaded = upload->content.acceptedBytes()};
  for (int64_t id = 1; id <= kMostChannels; ++id) {
    const auto block = upload->nextBlock();
    if (!block) break;
    upload->channels[id].next = *block;
    reply.channels.push_back({id, upload->content.offset(*block)});
  }
  std::lock_guard lock(mutex_);
  if (uploads_.size() >= kMostUploads) {
    uploads_.erase(std::min_element(uploads_.begin(), uploads_.end(), [](auto& a, auto& b) {
      return a.second->lastUseMs < b.second->lastUseMs;
    }));
  }
  upload->lastUseMs = base::clock().monotonicMs();
  uploads_[reply.key] = std::move(upload);
  return reply;
}

std::shared_ptr<UploadEnd::Upload> UploadEnd::find(const std::string& key) {
  std::lock_guard lock(mutex_);
  const auto found = uploads_.find(key);
  if (found == uploads_.end()) return nullptr;
  found->second->lastUseMs = base::clock().monotonicMs();
  return found->second;
}

UploadEnd::Reply UploadEnd::accept(std::string_view json, std::string_view data) {
  const Json root = parse(json);
  const auto upload = find(text(root.get(), "ukeyid"));
  if (!upload) return Reply::refuse(unknownUpload);
  const cJSON* const place = cJSON_GetObjectItemCaseSensitive(root.get(), "channel");
  const int64_t id = number(place, "id");
  const int64_t offset = number(place, "offset");
  const std::string ex = text(root.get(), "ex");

  if (store_.size(upload->permit.sha1)) return done(upload->permit);
  std::unique_lock lock(upload->mutex);
  const auto channel = upload->channels.find(id);
  const bool known = channel != upload->channels.end() && offset >= 0 && offset % kBlockSize == 0 &&
                     offset < upload->permit.size;
  // A block that is sent again comes without its text.
  if (!known || upload->token != text(root.get(), "vlttoken") ||
      (!ex.empty() && ex != channel->second.ex)) {
    return Reply::refuse(badRequest);
  }
  const auto block = static_cast<size_t>(offset / kBlockSize);
  if (!upload->content.has(block)) {
    const auto outcome = upload->content.accept(block, data);
    if (outcome == ArrivingContent::Outcome::damaged) return Reply::refuse(damagedBlock);
    if (outcome == ArrivingContent::Outcome::diskFailed) return Reply::refuse(diskFailed);
  }
  if (upload->content.isWhole()) {
    const bool stored = upload->content.finish() || store_.size(upload->permit.sha1);
    lock.unlock();
    return stored ? done(upload->permit) : Reply::refuse(diskFailed);
  }
  // When the last answer was lost, the same block is named again.
  if (channel->second.next == block || upload->content.has(channel->second.next)) {
    channel->second.ended = true;
    const auto next = upload->nextBlock();
    if (!next) return {.state = kChannelDone};
    channel->second = {*next, false, base::toHex(base::random().bytes(4))};
  }
  return {.next = Reply::Channel{id, upload->content.offset(channel->second.next)},
          .ex = channel->second.ex};
}

/// The account hears before the client, so that a file reported as uploaded is in the directory.
UploadEnd::Reply UploadEnd::done(const UploadPermit& permit) {
  Content::Uploaded uploaded;
  {
    std::lock_guard lock(mutex_);
    uploaded = uploaded_;
  }
  if (uploaded && !uploaded(permit)) return Reply::refuse(refusedByAccount);
  return {.state = kWhole};
}

}  // namespace service
