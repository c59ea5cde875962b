#include "service/content/UploadEndpoint.h"

#include <cjson/cJSON.h>

#include <algorithm>
#include <cmath>

#include "base/Bytes.h"
#include "base/Clock.h"
#include "base/Format.h"
#include "base/Log.h"
#include "base/RandomSource.h"
#include "service/content/Multipart.h"

namespace service {
namespace {

constexpr int kMostChannels = 3;
constexpr size_t kMostSessions = 200;      // each holds two open files
constexpr size_t kMostBlocks = 4'000'000;  // two terabytes
constexpr size_t kLongestKey = 200;
constexpr size_t kLongestText = 64 << 10;
constexpr size_t kLongestBlockEntry = 128;  // in the list of a file's blocks

// Refusals, by codes that the app has a text for. It shows codes below 100 as network errors.
constexpr int kBadRequest = 190013;
constexpr int kDamagedBlock = 10003;
constexpr int kNoSpace = 1053;
constexpr int kTryAgain = 1013;
/// As when a connection has broken: then clients announce the file again.
constexpr int kNotAnnounced = 20056;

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

/// Found without taking the text apart, which needs many times its size: anybody may send one.
std::string_view uploadKeyIn(std::string_view json) {
  constexpr std::string_view kName = "\"uploadkey\"";
  const size_t name = json.find(kName);
  if (name == json.npos) return {};
  json.remove_prefix(name + kName.size());
  const std::vector<std::string_view> parts = base::split(json.substr(0, kLongestKey), '"');
  return parts.size() > 2 ? parts[1] : std::string_view();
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
struct UploadEndpoint::Reply {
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

  std::string toJson() const;
};

std::string UploadEndpoint::Reply::toJson() const {
  const auto write = [](const Channel& channel) {
    return base::format("{\"id\": %lld, \"offset\": %lld}", static_cast<long long>(channel.id),
                        static_cast<long long>(channel.offset));
  };
  std::string json = base::format("{\"retcode\": %d, \"retmsg\": \"%s\", \"uploadstate\": %d",
                                  retcode, retcode == 0 ? "" : "refused", state);
  if (!key.empty()) {
    json += base::format(", \"ukeyid\": \"%s\", \"uploadeddatalen\": %lld, \"channels\": [",
                         key.c_str(), static_cast<long long>(uploaded));
    for (size_t i = 0; i < channels.size(); ++i) json += (i ? ", " : "") + write(channels[i]);
    json += "]";
  }
  if (next) json += ", \"channel\": " + write(*next) + ", \"ex\": \"" + ex + "\"";
  return json + "}";
}

/// One announced file with its open channels.
struct UploadEndpoint::Session {
  struct Channel {
    size_t next = 0;  // the block that was asked for
    bool ended = false;
    std::string ex;
  };

  Session(std::string key, std::string vltToken, ArrivingContent arriving)
      : checkKey(std::move(key)), token(std::move(vltToken)), content(std::move(arriving)) {}

  std::mutex mutex;
  const std::string checkKey;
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

UploadEndpoint::UploadEndpoint(ContentStore& store, const ContentRights& rights)
    : store_(store), rights_(rights) {}
UploadEndpoint::~UploadEndpoint() = default;

base::HttpResponse UploadEndpoint::answer(const base::HttpRequest& request) {
  const auto form = readForm(request);
  const auto field = [&](const char* name) -> std::optional<std::string_view> {
    const auto found = form ? form->find(name) : decltype(form->end()){};
    if (!form || found == form->end()) return std::nullopt;
    return found->second;
  };
  Reply reply = Reply::refuse(kBadRequest);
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
  return {200, {{"Content-Type", "application/json"}}, reply.toJson()};
}

std::optional<uint64_t> UploadEndpoint::senderOf(const base::HttpRequest& head) const {
  const uint64_t user = base::toNumber<uint64_t>(head.query("uin")).value_or(0);
  const bool isExpected =
      rights_.expectsUpload(user, base::fromHex(head.query("filesha")).value_or(""),
                            base::toNumber<int64_t>(head.query("filesize")).value_or(0));
  return isExpected ? std::optional(user) : std::nullopt;
}

UploadEndpoint::Reply UploadEndpoint::create(const base::HttpRequest& request,
                                             std::string_view json,
                                             std::optional<std::string_view> data) {
  const auto checkKey = base::fromHex(uploadKeyIn(json));
  const auto upload = checkKey ? rights_.upload(*checkKey) : std::nullopt;
  if (!upload) return Reply::refuse(kNotAnnounced);
  const size_t blocks = ArrivingContent::blockCount(upload->size);
  if (json.size() > kLongestText + blocks * kLongestBlockEntry) return Reply::refuse(kBadRequest);
  const Json root = parse(json);
  const auto sha1 = base::fromHex(request.query("filesha"));
  const auto size = base::toNumber<int64_t>(request.query("filesize"));
  const auto user = base::toNumber<int64_t>(request.query("uin"));
  if (sha1 != upload->sha || size != upload->size ||
      static_cast<uint64_t>(user.value_or(0)) != upload->user) {
    return Reply::refuse(kBadRequest);
  }
  auto digests = readBlocks(cJSON_GetObjectItemCaseSensitive(root.get(), "blocks"), upload->size);
  if (!digests || digests->back() != upload->sha) return Reply::refuse(kBadRequest);
  // A digest is no proof that the sender has the content.
  if (upload->isOwned && store_.has(upload->sha, upload->size)) return done(*checkKey);
  if (data) {
    if (std::ssize(*data) != upload->size || base::sha1(*data) != upload->sha) {
      return Reply::refuse(kDamagedBlock);
    }
    if (rights_.smallContent && upload->size <= Cloud::kLargestSmallContent) {
      Reply reply = done(*checkKey, *data);
      return reply.retcode == 0 ? std::move(reply) : Reply::refuse(kNoSpace);
    }
    return store_.add(upload->sha, *data) ? done(*checkKey) : Reply::refuse(kNoSpace);
  }
  return begin(*checkKey, *upload, std::move(*digests), text(root.get(), "vlttoken"));
}

UploadEndpoint::Reply UploadEndpoint::begin(const std::string& checkKey, const Upload& upload,
                                            std::vector<std::string> digests, std::string token) {
  store_.dropAbandoned();
  auto session = std::make_shared<Session>(
      checkKey, std::move(token),
      ArrivingContent(store_, upload.user, std::move(digests), upload.size));
  if (session->content.isWhole()) {
    return session->content.finish() ? done(checkKey) : Reply::refuse(kNoSpace);
  }
  Reply reply{.key = base::toHex(base::random().bytes(16)),
              .uploaded = session->content.acceptedBytes()};
  for (int64_t id = 1; id <= kMostChannels; ++id) {
    const auto block = session->nextBlock();
    if (!block) break;
    session->channels[id].next = *block;
    reply.channels.push_back({id, session->content.offset(*block)});
  }
  std::lock_guard lock(mutex_);
  if (sessions_.size() >= kMostSessions) {
    sessions_.erase(std::min_element(sessions_.begin(), sessions_.end(), [](auto& a, auto& b) {
      return a.second->lastUseMs < b.second->lastUseMs;
    }));
  }
  session->lastUseMs = base::clock().monotonicMs();
  sessions_[reply.key] = std::move(session);
  return reply;
}

std::shared_ptr<UploadEndpoint::Session> UploadEndpoint::find(const std::string& key) {
  std::lock_guard lock(mutex_);
  const auto found = sessions_.find(key);
  if (found == sessions_.end()) return nullptr;
  found->second->lastUseMs = base::clock().monotonicMs();
  return found->second;
}

UploadEndpoint::Reply UploadEndpoint::accept(std::string_view json, std::string_view data) {
  const Json root = parse(json.substr(0, kLongestText));
  const auto session = find(text(root.get(), "ukeyid"));
  if (!session) return Reply::refuse(kTryAgain);
  const cJSON* const place = cJSON_GetObjectItemCaseSensitive(root.get(), "channel");
  const int64_t id = number(place, "id");
  const int64_t offset = number(place, "offset");
  const std::string ex = text(root.get(), "ex");

  std::unique_lock lock(session->mutex);
  if (session->content.isDropped()) return Reply::refuse(kTryAgain);
  const auto channel = session->channels.find(id);
  const bool known = channel != session->channels.end() && offset >= 0 &&
                     offset % kBlockSize == 0 && offset < session->content.size();
  // A block that is sent again comes without its text.
  if (!known || session->token != text(root.get(), "vlttoken") ||
      (!ex.empty() && ex != channel->second.ex)) {
    return Reply::refuse(kBadRequest);
  }
  const auto block = static_cast<size_t>(offset / kBlockSize);
  if (!session->content.has(block)) {
    const auto outcome = session->content.accept(block, data);
    if (outcome == ArrivingContent::Outcome::damaged) return Reply::refuse(kDamagedBlock);
    if (outcome == ArrivingContent::Outcome::diskFailed) return Reply::refuse(kNoSpace);
  }
  if (session->content.isWhole()) {
    const bool stored = session->content.finish();
    if (!stored) session->from = 0;
    lock.unlock();
    return stored ? done(session->checkKey) : Reply::refuse(kNoSpace);
  }
  // When the last answer was lost, the same block is named again.
  if (channel->second.next == block || session->content.has(channel->second.next)) {
    channel->second.ended = true;
    const auto next = session->nextBlock();
    if (!next) return {.state = kChannelDone};
    channel->second = {*next, false, base::toHex(base::random().bytes(4))};
  }
  return {.next = Reply::Channel{id, session->content.offset(channel->second.next)},
          .ex = channel->second.ex};
}

/// The account hears before the client, so that a file reported as uploaded is in its folder.
UploadEndpoint::Reply UploadEndpoint::done(const std::string& checkKey,
                                           std::string_view smallContent) const {
  if (!rights_.finishUpload(checkKey, smallContent)) return Reply::refuse(kTryAgain);
  return {.state = kWhole};
}

}  // namespace service
