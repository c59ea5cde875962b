#pragma once

#include <QStringList>
#include <QVariantMap>
#include <concepts>
#include <memory>
#include <optional>

namespace ui {
class ViewController;
}

/// The option that carries a link's transition, as a number.
inline const QString kVcTransitionKey = QStringLiteral("vc_animation");
/// The parameter that carries the link itself, as a platform::Url.
inline const QString kZVOpenUrlKey = QStringLiteral("ZVOPENURL");

enum class ZVTransitionType { pushWithoutAnimation = 0, push = 1, modal = 2 };

/// A screen that a link can open. The shell's router maps hosts to such classes and creates them
/// through the two static functions of ZVLinkPage. On the main thread.
class ZVSchemeHandlerDelegate {
 public:
  virtual ~ZVSchemeHandlerDelegate() = default;

  /// The keys without which the link opens nothing. A screen that needs some hides this.
  static QStringList requiredParams() { return {}; }

  virtual ZVTransitionType transitionType() const { return ZVTransitionType::push; }
  /// Without one, the router adds a Close button to a modal screen. A screen that says nothing has
  /// one when its bar has a left item.
  virtual std::optional<bool> hasDismissButton() const { return std::nullopt; }
};

/// viewControllerWithUserInfos() returns null when the link needs no screen.
template <class Page>
concept ZVLinkPage = requires(const QVariantMap& params) {
  { Page::requiredParams() } -> std::same_as<QStringList>;
  {
    Page::viewControllerWithUserInfos(params)
    } -> std::convertible_to<std::shared_ptr<ui::ViewController>>;
};
