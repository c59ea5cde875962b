#include "service/web/openplatform/PlatformState.h"

#include "base/RandomSource.h"
#include "service/content/Multipart.h"

namespace service::openplatform {
namespace {

constexpr size_t kMostTokens = 100;
constexpr int kBadToken = 100014;

void addPairs(std::map<std::string, std::string>& fields, std::string_view pairs) {
  for (const std::string_view pair : base::split(pairs, '&')) {
    const size_t equals = pair.find('=');
    if (equals == std::string_view::npos) continue;
    fields[std::string(pair.substr(0, equals))] =
        base::percentDecode(pair.substr(equals + 1)).value_or("");
  }
}

}  // namespace

QJsonObject PlatformState::grant() {
  const std::string token = base::toUpperHex(base::random().bytes(16));
  const std::lock_guard lock(mutex_);
  tokens_.push_back(token);
  if (tokens_.size() > kMostTokens) tokens_.pop_front();
  return {{"access_token", token.c_str()}, {"openid", kOpenId}, {"expires_in", "86400"}};
}

bool PlatformState::knows(const std::string& token) {
  const std::lock_guard lock(mutex_);
  return std::ranges::count(tokens_, token) > 0;
}

Web::Handler PlatformState::authorised(Web::Handler handler) {
  return [self = shared_from_this(), handler](const base::HttpRequest& request) {
    if (self->knows(fieldsOf(request)["access_token"])) return handler(request);
    return json({{"ret", kBadToken}, {"msg", "access token expired"}});
  };
}

bool PlatformState::keep(const std::string& text) {
  return received_.keep(base::random().uuid() + ".txt", text);
}

std::map<std::string, std::string> fieldsOf(const base::HttpRequest& request) {
  std::map<std::string, std::string> fields;
  if (const size_t mark = request.target.find('?'); mark != std::string::npos) {
    addPairs(fields, std::string_view(request.target).substr(mark + 1));
  }
  if (const auto form = readForm(request)) {
    fields.insert(form->begin(), form->end());
  } else {
    addPairs(fields, request.body);
  }
  return fields;
}

base::HttpResponse success(QJsonObject object) {
  object["ret"] = 0;
  return json(object);
}

}  // namespace service::openplatform
