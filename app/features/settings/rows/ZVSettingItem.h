#pragma once

#include <optional>

#include "platform/ui/pages/ViewController.h"

enum class ZVSettingName : int64_t {
  // The settings list
  backup = 1,
  security = 2,
  invite = 3,
  about = 4,
  help = 5,
  clearCache = 6,
  restore = 7,
  logOut = 8,
  debug = 9,
  // The backup settings
  backupPhotos = 102,
  backupVideos = 103,
  wifiOnly = 104,
  intelligentFilter = 105,
  pauseOnLowBattery = 106,
  compressedVideo = 107,
  originalVideo = 108,
};

enum class ZVSettingType { disclosure = 0, action = 1, value = 2, check = 3, toggle = 4 };

/// A row of the settings, described by its name. Main thread.
class ZVSettingItem {
 public:
  explicit ZVSettingItem(ZVSettingName name);
  virtual ~ZVSettingItem() = default;

  ZVSettingName name() const { return name_; }
  ZVSettingType type() const { return type_; }
  const QString& title() const { return title_; }
  /// A value or an explanation; null when it has neither.
  QString subTitle() const;
  /// Reported when the row is tapped.
  std::optional<int32_t> statCode() const { return statCode_; }
  /// The cache row also is while the size is being counted.
  bool disabled() const;
  void setDisabled(bool disabled) { disabled_ = disabled; }

  /// A new page at each call; null for a row that acts in place. The pages lie in a higher folder,
  /// so their owner says how to make them.
  ui::PagePtr targetViewController() const { return makeTarget_ ? makeTarget_() : nullptr; }
  void setTarget(std::function<ui::PagePtr()> make) { makeTarget_ = std::move(make); }

 private:
  const ZVSettingName name_;
  ZVSettingType type_ = ZVSettingType::check;
  QString title_;
  QString subTitle_;
  std::optional<int32_t> statCode_;
  bool disabled_ = false;
  std::function<ui::PagePtr()> makeTarget_;
};
