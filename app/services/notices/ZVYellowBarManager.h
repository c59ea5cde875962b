#pragma once

#include <QList>
#include <functional>

#include "app/services/account/ZVServiceManager.h"
#include "platform/foundation/records/Model.h"

class ZVYellowBarViewHeader;

/// Posted on main after every operation of the manager. User info: the first ZVYellowBarObjPtr
/// under kZVYellowBarFirstObjectKey, which is missing when no notice is left.
inline const QString kZVYellowBarDataDidChange = QStringLiteral("kZV_YellowBarDataDidChange");
inline const QString kZVYellowBarFirstObjectKey = QStringLiteral("firstObject");

enum class ZVYellowBarType { notice = 0, activity = 1 };

/// One notice of the bar.
struct ZVYellowBarObj {
  ZVYellowBarType type = ZVYellowBarType::notice;
  QString showText;
  /// Of an activity banner, its ZelvarYellowBarActivity.
  std::shared_ptr<platform::Model> userInfo;
  std::function<void(ZVYellowBarViewHeader&, const ZVYellowBarObj&)> didSelectedBlock;

  /// A notice without text or payload equals only itself.
  bool isEqual(const ZVYellowBarObj& other) const;
};
using ZVYellowBarObjPtr = std::shared_ptr<const ZVYellowBarObj>;

/// Queues the notices for the bar above the list screens: plain ones first, the newest of them on
/// top, then activity banners as they came. Main thread.
class ZVYellowBarManager final : public ZVServiceProtocol {
 public:
  static const std::shared_ptr<ZVYellowBarManager>& share();

  /// Null when there is none.
  ZVYellowBarObjPtr firstYellowBarObj() const { return notices_.value(0); }

  /// One that equals a queued notice is not added again.
  ZVYellowBarObjPtr addYellowBarObj(ZVYellowBarObj notice);
  void removeObject(const ZVYellowBarObj& notice);
  void removeFirstObject();
  void clearnAllObj();

  void willLogout() override { clearnAllObj(); }

 private:
  qsizetype indexOf(const ZVYellowBarObj& notice) const;
  void yellowBarPostChangeNotifacation() const;

  QList<ZVYellowBarObjPtr> notices_;
};
