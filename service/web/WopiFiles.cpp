#include "service/web/WopiFiles.h"

#include "base/RandomSource.h"
#include "base/Text.h"
#include "sdk/cloud/protocol/library.pb.h"
#include "service/account/CloudCaller.h"
#include "service/account/FileKind.h"
#include "service/content/Content.h"
#include "service/web/Responses.h"

namespace service {
namespace {

using namespace std::chrono_literals;

constexpr base::Millis kOfficeCodeLife = 5min;
constexpr base::Millis kOfficeTokenLife = 24h;
constexpr base::Millis kDocumentLockLife = 30min;
constexpr std::string_view kDocumentContent = "/contents";
constexpr const char* kLockHeader = "X-WOPI-Lock";

const base::HttpResponse kNoOfficeToken{401, {{"WWW-Authenticate", "Bearer"}}, ""};

/// Clients name a document by their device, its folder and its id: "DEVICE_FOLDER_ID".
std::string documentIdIn(std::string path) {
  if (path.ends_with(kDocumentContent)) path.resize(path.size() - kDocumentContent.size());
  return path.substr(path.find_last_of("/_") + 1);
}

std::string officeTokenIn(const base::HttpRequest& request) {
  constexpr std::string_view kBearer = "Bearer ";
  const std::string header = request.header("Authorization");
  return header.starts_with(kBearer) ? header.substr(kBearer.size())
                                     : request.query("access_token");
}

std::optional<zelvar::FileItem> findDocument(Cloud& cloud, uint64_t user, const std::string& id) {
  zelvar::LibBatchQueryGroupStarMsgReq request;
  request.add_files()->set_file_id(id);
  const auto found =
      CloudCaller(cloud, user).ask<zelvar::LibBatchQueryGroupStarMsgRsp>(26251, request);
  return found.files_size() == 1 ? std::optional(found.files(0)) : std::nullopt;
}

base::HttpResponse documentFacts(const zelvar::FileItem& file, uint64_t user) {
  const QString owner = QString::number(user);
  return json({{"BaseFileName", QString::fromStdString(file.file_name())},
               {"Size", qint64(file.file_size())},
               {"Version", QString::fromStdString(base::toHex(file.sha()))},
               {"OwnerId", owner},
               {"UserId", owner},
               {"UserCanWrite", true},
               {"SupportsLocks", true},
               {"SupportsUpdate", true}});
}

}  // namespace

WopiFiles::WopiFiles(const Web::Context& context)
    : context_(context),
      tickets_(base::random().bytes(32), std::bind_front(&Cloud::loginSeal, &context.cloud)) {}

std::string WopiFiles::codeFor(const TicketLogin& login) const {
  return tickets_.issue(TicketKind::authorisation, login, kOfficeCodeLife);
}

base::HttpResponse WopiFiles::token(const base::HttpRequest& request) const {
  const std::string code = base::HttpRequest{"GET", "/?" + request.body}.query("code");
  const auto holder = tickets_.open(TicketKind::authorisation, code);
  const bool isGranted =
      holder && !holder->expired &&
      context_.cloud.useUpTicket(base::fromHex(code).value_or(""), base::random().bytes(16));
  if (!isGranted) return {.status = 400, .body = R"({"error": "invalid_grant"})"};
  const std::string token = tickets_.issue(TicketKind::accessToken, *holder, kOfficeTokenLife);
  return json({{"access_token", QString::fromStdString(token)},
               {"token_type", "Bearer"},
               {"expires_in", qint64(kOfficeTokenLife / 1s)}});
}

std::optional<TicketLogin> WopiFiles::visitorOf(const base::HttpRequest& request) const {
  const auto holder = tickets_.open(TicketKind::accessToken, officeTokenIn(request));
  return holder && !holder->expired ? holder : std::nullopt;
}

std::optional<uint64_t> WopiFiles::senderOf(const base::HttpRequest& head) const {
  const auto holder = visitorOf(head);
  return holder ? std::optional(holder->user) : std::nullopt;
}

base::HttpResponse WopiFiles::file(const base::HttpRequest& request) {
  const auto holder = visitorOf(request);
  if (!holder) return kNoOfficeToken;
  const std::string id = documentIdIn(request.path());
  const auto file = findDocument(context_.cloud, holder->user, id);
  if (!file || fileKind(file->file_name()) != FileKind::document) return {.status = 404};
  const bool isContent = request.path().ends_with(kDocumentContent);
  if (request.method == "POST") {
    return isContent ? write(holder->user, id, request) : changeLock(id, request);
  }
  if (!isContent) return documentFacts(*file, holder->user);
  const auto bytes = context_.content.read(file->sha());
  if (!bytes) return {.status = 404};
  return {200, {{"Content-Type", "application/octet-stream"}}, *bytes};
}

std::string WopiFiles::lockOf(const std::string& id) const {
  const auto found = locks_.find(id);
  const bool stands =
      found != locks_.end() && found->second.end > base::Millis(base::clock().wallMs());
  return stands ? found->second.name : "";
}

base::HttpResponse WopiFiles::changeLock(const std::string& id, const base::HttpRequest& request) {
  const std::string what = request.header("X-WOPI-Override");
  const std::string name = request.header(kLockHeader);
  if (name.empty()) return {.status = 400};
  const std::lock_guard lock(mutex_);
  const std::string standing = lockOf(id);
  // Another may have written since a lock ran out, so only an app that reads anew gets a new one.
  const bool begins = what == "LOCK" && standing.empty();
  if (standing != name && !begins) return {409, {{kLockHeader, standing}}, ""};
  if (what == "UNLOCK") {
    locks_.erase(id);
  } else if (what == "LOCK" || what == "REFRESH_LOCK") {
    locks_[id] = {name, base::Millis(base::clock().wallMs()) + kDocumentLockLife};
  } else {
    return {.status = 501};
  }
  return {};
}

base::HttpResponse WopiFiles::write(uint64_t user, const std::string& id,
                                    const base::HttpRequest& request) {
  const std::lock_guard lock(mutex_);
  const std::string standing = lockOf(id);
  if (standing.empty() || standing != request.header(kLockHeader)) {
    return {409, {{kLockHeader, standing}}, ""};
  }
  const std::string sha = context_.content.add(request.body);
  const bool isWritten = context_.cloud.replaceContent(user, id, sha, std::ssize(request.body));
  return {.status = isWritten ? 200 : 404};
}

}  // namespace service
