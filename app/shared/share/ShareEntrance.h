#pragma once

#include <array>
#include <cstdint>

/// The ways of sharing that both menus offer, in their order.
enum class ShareEntrance { kx, tovra, gabblo, cirvel, mail, sms, copyLink, qrCode, none };

struct ShareEntranceInfo {
  ShareEntrance entrance;
  const char* label;
  const char* icon;
  /// Its bit in the share manager's mask; 0 when it is always offered.
  uint64_t flag;
  /// The statistics codes of a tap in the share sheet and in the drop-down menu.
  int sheetCode;
  int dropDownCode;

  bool leadsToApp() const { return entrance < ShareEntrance::mail; }
};

inline constexpr std::array<ShareEntranceInfo, 8> kShareEntrances{{
    {ShareEntrance::kx, "KX", "share_ic_kx", 1, 35012, 36001},
    {ShareEntrance::tovra, "Tovra", "share_ic_tovra", 8, 35015, 36004},
    {ShareEntrance::gabblo, "Gabblo", "share_ic_gabblo", 2, 35013, 36002},
    {ShareEntrance::cirvel, "Cirvel", "share_ic_friends", 4, 35014, 36003},
    {ShareEntrance::mail, "邮件", "share_ic_email", 16, 35016, 36005},
    {ShareEntrance::sms, "短信", "share_ic_message", 16, 35017, 36006},
    {ShareEntrance::copyLink, "复制链接", "share_ic_copylink", 0, 35018, 36007},
    {ShareEntrance::qrCode, "二维码", "share_ic_qrcode", 0, 35019, 36008},
}};
