#include "service/home/Control.h"

#include <algorithm>
#include <array>

#include "base/Text.h"
#include "service/content/ContentFaults.h"
#include "service/login/LoginServer.h"

namespace service {
namespace {

/// In the order of the enumerations.
constexpr std::array<std::string_view, 13> kAccessFaults = {
    "late",   "never", "code",  "businessCode", "empty",    "replaced", "damaged",
    "cutOff", "twice", "close", "closeAfter",   "overload", "redirect"};
constexpr std::array<std::string_view, 13> kContentFaults = {
    "late",      "dropBefore",  "dropAfter", "status", "retcode",    "badChannel", "badOffset",
    "fractions", "errorHeader", "cutOff",    "slow",   "wrongRange", "ignoreRange"};
constexpr std::array<std::string_view, 5> kLoginFaults = {"none", "silent", "close", "damaged",
                                                          "code"};

static_assert(static_cast<size_t>(LoginFault::code) + 1 == kLoginFaults.size());
static_assert(static_cast<size_t>(AccessFault::Kind::redirect) + 1 == kAccessFaults.size());
static_assert(static_cast<size_t>(ContentFault::Kind::ignoreRange) + 1 == kContentFaults.size());

template <class Kind, size_t count>
std::optional<Kind> kindNamed(const std::array<std::string_view, count>& names,
                              const std::string& name) {
  const auto found = std::ranges::find(names, name);
  if (found == names.end()) return std::nullopt;
  return static_cast<Kind>(found - names.begin());
}

int64_t number(const base::HttpRequest& request, const char* name, int64_t usual = 0) {
  return base::toNumber<int64_t>(request.query(name)).value_or(usual);
}

base::HttpResponse text(std::string body) {
  return {200, {{"Content-Type", "text/plain"}}, std::move(body)};
}

const base::HttpResponse kUnknown{400, {}, "no such thing\n"};

}  // namespace

Control::Control(Cloud& cloud, AccessServer& access, Content& content, LoginServer& login,
                 std::string key)
    : cloud_(cloud), access_(access), content_(content), login_(login), key_(std::move(key)) {}

base::HttpResponse Control::answer(const base::HttpRequest& request) {
  // A web page can post here from a browser, but not with this header.
  const bool isAllowed = !key_.empty() && request.header("X-Control-Key") == key_;
  if (request.method != "POST" || !isAllowed) return {403, {}, ""};
  const std::string path = request.path();
  const std::string what = path.substr(path.rfind('/') + 1);
  const auto user = static_cast<uint64_t>(number(request, "user"));
  if (what == "authorise") return text(access_.authorise(user));
  if (what == "password-ticket") {
    return text(base::toBase64(login_.handedOver(static_cast<uint32_t>(user))));
  }
  if (what == "fault") return addFault(request);
  if (what == "content-fault") return addContentFault(request);
  if (what == "login-fault") return addLoginFault(request);
  if (what == "requests") {
    return text(std::to_string(access_.faults().count(request.query("command"))));
  }
  if (what == "push") {
    access_.push(user, request.query("tag"), request.body);
    return text("");
  }
  if (what == "release") {
    cloud_.publish({static_cast<uint64_t>(number(request, "version")), request.query("name"),
                    request.body, number(request, "forced") != 0});
    return text("");
  }
  if (what == "calm") {
    access_.faults().clear();
    content_.faults().clear();
    login_.clearFaults();
    return text("");
  }
  return kUnknown;
}

base::HttpResponse Control::addFault(const base::HttpRequest& request) {
  const auto kind = kindNamed<AccessFault::Kind>(kAccessFaults, request.query("kind"));
  if (!kind) return kUnknown;
  access_.faults().add({*kind, number(request, "value"),
                        static_cast<int>(number(request, "times", 1)), request.query("command"),
                        request.query("address"), request.body});
  return text("");
}

base::HttpResponse Control::addContentFault(const base::HttpRequest& request) {
  const auto kind = kindNamed<ContentFault::Kind>(kContentFaults, request.query("kind"));
  if (!kind) return kUnknown;
  content_.faults().add({*kind, number(request, "value"),
                         static_cast<int>(number(request, "times", 1)), request.query("target")});
  return text("");
}

base::HttpResponse Control::addLoginFault(const base::HttpRequest& request) {
  const auto kind = kindNamed<LoginFault::Kind>(kLoginFaults, request.query("kind"));
  if (!kind) return kUnknown;
  login_.addFault({*kind, static_cast<uint8_t>(number(request, "value"))},
                  static_cast<int>(number(request, "times", 1)));
  return text("");
}

}  // namespace service
