#pragma once

#include <tuple>

#include "base/Process.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/facade/convert/ToMessages.h"
#include "sdk/cloud/facade/convert/ToModels.h"

class xpZelvarSDK;
enum class xpZelvarDataFrom;

/// Callbacks for the core that call a caller's block: one for each shape of response. With an empty
/// block they do nothing, not even convert.
namespace facade {

xpZelvarSDK& core();

/// None for 0.
inline platform::Error errorOf(int code) {
  return code == 0 ? platform::Error() : platform::Error{.domain = ZelvarErrorDomain, .code = code};
}

inline ZelvarDataFrom sourceOf(xpZelvarDataFrom source) {
  return static_cast<ZelvarDataFrom>(source);
}

/// Any shape: `call` gets the block and all that the core delivers.
template <class Block, class Call>
auto calling(Block block, Call call) {
  return [block = std::move(block), call = std::move(call)](const auto&... delivery) {
    if (block) call(block, delivery...);
  };
}

/// (code): the error or none.
inline auto status(ZelvarSDK::StatusBlock block) {
  return calling(std::move(block), [](const auto& block, int code) { block(errorOf(code)); });
}

/// Around the callback of each request that changes something which a list may show.
template <class Report>
auto changing(Report report) {
  return [report = std::move(report)](const auto&... delivery) {
    report(delivery...);
    base::shared<ZelvarSDK>()->cloudChanged();
  };
}

/// Calls a block with null, empty, 0 and false beside the error.
template <class... Arguments>
void fail(const std::function<void(Arguments...)>& block, int code) {
  std::tuple<Arguments...> arguments;
  std::get<platform::Error>(arguments) = {.domain = ZelvarErrorDomain, .code = code};
  std::apply(block, std::move(arguments));
}

/// (response, code): `convert` makes the block's result of the response, or a tuple of its results.
/// It runs only on success. A response that is a null pointer is a failure, also with the code 0.
template <class Block, class Convert>
auto converting(Block block, Convert convert) {
  return calling(std::move(block), [convert](const Block& block, const auto& response, int code) {
    if (code != 0) return fail(block, code);
    if constexpr (requires { *response; }) {
      if (!response) return fail(block, code);
    }
    auto results = std::tuple(convert(pointee(response)));
    std::apply([&](auto&... result) { block(std::move(result)..., {}); }, results);
  });
}

/// (list, code): a model for each item.
template <class Block, class Convert>
auto list(Block block, Convert convert) {
  return converting(std::move(block),
                    [convert](const auto& items) { return modelsOf(items, convert); });
}

}  // namespace facade
