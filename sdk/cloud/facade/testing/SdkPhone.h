#pragma once

#include <ostream>

#include "base/Process.h"
#include "base/Simulation.h"
#include "sdk/cloud/facade/testing/Shown.h"

class xpZelvarSDKContext;

inline void PrintTo(const QString& text, std::ostream* out) {
  *out << '"' << text.toStdString() << '"';
}

namespace facade::testing {

/// An app's context that leaves everything to one of the core's test contexts.
std::shared_ptr<ZelvarSDKContext> appContextOver(std::shared_ptr<xpZelvarSDKContext> phone);

/// The facade in a simulated program, asked one request at a time.
class SdkPhone {
 public:
  explicit SdkPhone(uint64_t seed = 1) : machine_(seed) {}

  /// Runs the block in the program, and then all that follows from it.
  void run(base::Block block) {
    machine_.post(program_, std::move(block));
    machine_.run();
  }

  /// Sets the facade's context. `make` runs in the program.
  void connect(const std::function<std::shared_ptr<xpZelvarSDKContext>()>& make) {
    run([&] {
      context_ = appContextOver(make());
      base::shared<ZelvarSDK>()->setContext(context_);
    });
  }

  /// The arguments of every call of the block, as they come: the list grows as long as it is held.
  template <class... Parameters, class... Arguments>
  auto calls(void (ZelvarSDK::*method)(Parameters...), const Arguments&... arguments) {
    using Block = std::tuple_element_t<sizeof...(Arguments), std::tuple<Parameters...>>;
    auto [block, calls] = recorder(Block());
    if (withoutBlocks) block = nullptr;
    run([&, &block = block] {
      if constexpr (sizeof...(Parameters) == sizeof...(Arguments) + 2) {
        std::invoke(method, base::shared<ZelvarSDK>(), arguments..., block, QString());
      } else {
        std::invoke(method, base::shared<ZelvarSDK>(), arguments..., block);
      }
    });
    return calls;
  }

  /// The arguments of the last call.
  template <class Method, class... Arguments>
  auto last(Method method, const Arguments&... arguments) {
    return calls(method, arguments...)->constLast();
  }

  /// The same as text, such as "[a.jpg,b.jpg] ok"; "silent" when there was no call.
  template <class Method, class... Arguments>
  QString ask(Method method, const Arguments&... arguments) {
    const QStringList texts = textsOf(*calls(method, arguments...));
    return texts.isEmpty() ? "silent" : texts.last();
  }

  template <class Call>
  static QStringList textsOf(const QList<Call>& calls) {
    QStringList texts;
    for (const Call& call : calls) {
      texts << std::apply([](const auto&... each) { return QStringList{shown(each)...}.join(' '); },
                          call);
    }
    return texts;
  }

  bool withoutBlocks = false;

 private:
  template <class... Results>
  static auto recorder(std::function<void(Results...)> block) {
    const auto calls = std::make_shared<QList<std::tuple<Results...>>>();
    block = [calls](Results... results) { calls->emplaceBack(results...); };
    return std::pair(block, calls);
  }

  base::Simulation machine_;
  const base::Simulation::Program program_ = machine_.start("phone");
  std::shared_ptr<ZelvarSDKContext> context_;
};

}  // namespace facade::testing
