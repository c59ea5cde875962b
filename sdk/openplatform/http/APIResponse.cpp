#include "sdk/openplatform/http/APIResponse.h"

using platform::field;

std::optional<int> APIResponse::serverCode() const {
  const QVariant code = jsonResponse.value("ret");
  return platform::isNumber(code) ? std::optional(code.toInt()) : std::nullopt;
}

const platform::RecordTable& APIResponse::fields() {
  using R = APIResponse;
  static const auto table = platform::RecordTable::of<R>(
      "APIResponse", nullptr,
      {field<&R::detailRetCode>("detailRetCode"), field<&R::retCode>("retCode"),
       field<&R::seq>("seq"), field<&R::errorMsg>("errorMsg"),
       field<&R::jsonResponse>("jsonResponse"), field<&R::message>("message")});
  return table;
}
