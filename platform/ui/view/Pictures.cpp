#include "platform/ui/view/Pictures.h"

#include <QFile>
#include <QSvgRenderer>
#include <cmath>
#include <mutex>
#include <unordered_map>

#include "base/Process.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Screen.h"

/// Outside of all namespaces, as Qt's macro wants it.
static void loadPictures() {
  Q_INIT_RESOURCE(pictures);
}

namespace ui {
namespace {

/// How a named picture is made from an icon of the set.
enum class Shape {
  line,   // the icon in one colour
  solid,  // the same, filled
  disc,   // white on a coloured disc
  tile,   // white on a rounded square, as for kinds of files
  plate,  // no icon: a rounded rectangle that stretches
  ring,   // no icon: an empty circle
  empty,  // large and pale, for screens without content
};

struct Recipe {
  const char* name;
  Shape shape;
  const char* icon;
  double size;
  uint32_t color;
};

constexpr uint32_t kBlue = 0x367BE7;
constexpr uint32_t kGrey = 0x8A919C;
constexpr uint32_t kRed = 0xF2553D;
constexpr uint32_t kGreen = 0x2FB66B;
constexpr uint32_t kWhite = 0xFFFFFF;

constexpr Recipe kRecipes[] = {
    // Navigation bar
    {"navbar_ic_back", Shape::line, "chevron-left", 24, kWhite},
    {"navbar_ic_add", Shape::line, "plus", 26, kWhite},
    {"navbar_ic_check", Shape::line, "list", 24, kWhite},
    {"navbar_ic_more_cd", Shape::line, "ellipsis", 24, kGrey},
    {"navbar_ic_upload_default", Shape::line, "download", 24, kWhite},
    {"navbar_ic_upload_uploading", Shape::line, "cloud-upload", 24, kWhite},
    {"navbar_ic_upload_fail", Shape::line, "cloud-off", 24, kWhite},
    {"navbar_bg", Shape::plate, "", 0, kBlue},
    {"navbar_tab_nor", Shape::plate, "", 4, kBlue},
    {"navbar_tab_selected", Shape::plate, "", 4, kWhite},
    {"loading_navbar", Shape::line, "loader-circle", 20, kWhite},
    {"back", Shape::line, "chevron-left", 24, kWhite},
    // Tabs
    {"tab_ic_recent", Shape::line, "clock-3", 25, kGrey},
    {"tab_ic_recent_selected", Shape::line, "clock-3", 25, kBlue},
    {"tab_ic_file", Shape::line, "folder", 25, kGrey},
    {"tab_ic_file_selected", Shape::line, "folder", 25, kBlue},
    {"tab_ic_photo", Shape::line, "image", 25, kGrey},
    {"tab_ic_photo_selected", Shape::line, "image", 25, kBlue},
    {"tab_ic_my", Shape::line, "circle-user-round", 25, kGrey},
    {"tab_ic_my_selected", Shape::line, "circle-user-round", 25, kBlue},
    {"tab_bg", Shape::plate, "", 0, 0xFAFBFC},
    {"ic_reddot", Shape::disc, "", 9, 0xFF3B30},
    // Tool bar
    {"bottombar_ic_share", Shape::line, "share-2", 24, kBlue},
    {"bottombar_ic_download", Shape::line, "download", 24, kBlue},
    {"bottombar_ic_dele", Shape::line, "trash-2", 24, kBlue},
    {"bottombar_ic_star", Shape::line, "star", 24, kBlue},
    {"bottombar_ic_star_selected", Shape::solid, "star", 24, 0xFFB400},
    {"rename", Shape::line, "pencil", 24, kBlue},
    {"zelvar_down", Shape::line, "hard-drive-upload", 24, kBlue},
    // Buttons and fields
    {"btn_blue", Shape::plate, "", 5, kBlue},
    {"btn_blue_nor", Shape::plate, "", 5, kBlue},
    {"btn_blue_pressed", Shape::plate, "", 5, 0x2A65C4},
    {"btn_blue_disable", Shape::plate, "", 5, 0xA9C6F3},
    {"btn_white", Shape::plate, "", 5, kWhite},
    {"btn_white_pressed", Shape::plate, "", 5, 0xE6E9EE},
    {"btn_gray", Shape::plate, "", 5, 0xC9CED6},
    {"btn_nor", Shape::plate, "", 5, kWhite},
    {"btn_pressed", Shape::plate, "", 5, 0xE6E9EE},
    {"btn_setting_item", Shape::plate, "", 0, kWhite},
    {"login_btn_blue_nor", Shape::plate, "", 5, kBlue},
    {"login_btn_green_nor", Shape::plate, "", 5, kGreen},
    {"searchbar_bg", Shape::plate, "", 0, 0xF2F4F7},
    {"searchbar_input_bg", Shape::plate, "", 5, kWhite},
    {"btn_radio_normal", Shape::ring, "", 22, 0xC4C9D2},
    {"btn_radio_selected", Shape::disc, "check", 22, kBlue},
    {"upload_check_l_off", Shape::ring, "", 24, 0xC4C9D2},
    {"upload_check_l_on", Shape::disc, "check", 24, kBlue},
    {"checkbox_off", Shape::ring, "", 22, 0xC4C9D2},
    {"checkbox_on", Shape::disc, "check", 22, kBlue},
    {"ic_check", Shape::line, "check", 20, kBlue},
    // Login
    {"ico_login_clear", Shape::disc, "x", 17, 0xC4C9D2},
    {"ico_login_delete", Shape::line, "x", 18, kGrey},
    {"ico_login_more", Shape::line, "chevron-down", 18, kGrey},
    {"ico_login_more_s", Shape::line, "chevron-up", 18, kGrey},
    {"ic_loading_s", Shape::line, "loader-circle", 18, kWhite},
    {"ic_loading", Shape::line, "loader-circle", 24, kGrey},
    {"loading_content", Shape::line, "loader-circle", 38, kWhite},
    // Messages
    {"ico_tip_succcess", Shape::line, "circle-check", 38, kWhite},
    {"ico_tip_err", Shape::line, "circle-x", 38, kWhite},
    {"ico_tip_alert", Shape::line, "circle-alert", 38, kWhite},
    {"ico_uploadwarning", Shape::line, "triangle-alert", 18, kRed},
    {"ico_warnning_blue", Shape::line, "info", 18, kBlue},
    // Files
    {"ico_folder_small", Shape::tile, "folder", 40, 0xFFC247},
    {"ico_folder_share_large", Shape::tile, "users", 60, 0xFFC247},
    {"dir_grid_dir", Shape::tile, "folder", 80, 0xFFC247},
    {"ic_default_photo_l", Shape::empty, "image", 90, 0xB8C2D2},
    {"ic_default_photo_s", Shape::empty, "image", 40, 0xB8C2D2},
    {"ico_fav_photo", Shape::solid, "star", 14, 0xFFB400},
    {"ico_clip", Shape::line, "link", 16, kGrey},
    {"ico_share_folder", Shape::tile, "users", 40, 0xFFC247},
    // Tool box and settings
    {"ic_setting", Shape::tile, "settings", 30, 0x7C8CA8},
    {"ic_recycle", Shape::tile, "trash-2", 30, 0xF2793D},
    {"ic_star", Shape::tile, "star", 30, 0xFFB400},
    {"ic_clipboard_toolbox", Shape::tile, "clipboard", 30, 0x35B6C4},
    {"ic_contacts", Shape::tile, "contact-round", 30, kGreen},
    {"ic_mobile", Shape::tile, "smartphone", 30, kBlue},
    {"ic_vip_activity", Shape::tile, "crown", 30, 0xE0A93C},
    {"ic_done", Shape::line, "circle-check", 22, kGreen},
    {"ic_done_cloud", Shape::line, "cloud", 22, kBlue},
    {"ic_share", Shape::line, "share-2", 22, kBlue},
    {"ic_sharelink", Shape::line, "link", 22, kBlue},
    {"ic_dele", Shape::line, "trash-2", 22, kRed},
    {"ic_refresh", Shape::line, "refresh-cw", 22, kGrey},
    {"ic_albumslist_add", Shape::line, "plus", 28, kGrey},
    {"photo_ic_albumslist", Shape::line, "images", 24, kGrey},
    {"ic_play", Shape::disc, "play", 28, kBlue},
    {"ic_play_pressed", Shape::disc, "play", 28, 0x2A65C4},
    {"ic_pause", Shape::disc, "pause", 28, kGrey},
    {"ic_pause_pressed", Shape::disc, "pause", 28, 0x6C737E},
    {"video_ic_s_play", Shape::solid, "play", 14, kWhite},
    {"user_avatar", Shape::disc, "user", 60, 0xB8C2D2},
    {"share_group", Shape::tile, "users", 40, kBlue},
    {"share_creat", Shape::line, "folder-plus", 24, kBlue},
    {"share_ic_copylink", Shape::disc, "link", 50, 0x4A8BF0},
    {"share_ic_email", Shape::disc, "mail", 50, 0x35B6C4},
    {"share_ic_message", Shape::disc, "message-circle", 50, kGreen},
    {"share_ic_qrcode", Shape::disc, "qr-code", 50, 0x7C8CA8},
    {"share_ic_friends", Shape::disc, "users", 50, 0xF2793D},
    {"share_ic_kx", Shape::disc, "send", 50, kBlue},
    {"share_ic_gabblo", Shape::disc, "message-circle", 50, 0x2FB66B},
    {"share_ic_tovra", Shape::disc, "wifi", 50, 0xA07BE0},
    {"logo", Shape::tile, "cloud", 80, kBlue},
    {"img_logo", Shape::tile, "cloud", 80, kBlue},
    {"icon", Shape::tile, "cloud", 60, kBlue},
    {"logo_gray", Shape::line, "cloud", 40, 0xC4C9D2},
    {"logo_zelvar_screenlock", Shape::line, "cloud", 60, kWhite},
    // Nothing here yet
    {"img_empty_list", Shape::empty, "folder-open", 120, 0xA9B7CC},
    {"img_empty_doc", Shape::empty, "file-text", 120, 0xA9B7CC},
    {"img_empty_photo", Shape::empty, "image", 120, 0xA9B7CC},
    {"img_empty_video", Shape::empty, "video", 120, 0xA9B7CC},
    {"img_empty_music", Shape::empty, "music", 120, 0xA9B7CC},
    {"img_empty_note", Shape::empty, "notebook-pen", 120, 0xA9B7CC},
    {"img_empty_recent", Shape::empty, "clock-3", 120, 0xA9B7CC},
    {"img_empty_trash", Shape::empty, "trash-2", 120, 0xA9B7CC},
    {"img_empty_favorites", Shape::empty, "star", 120, 0xA9B7CC},
    {"img_boost_emptyfolder", Shape::empty, "folder-plus", 120, 0xA9B7CC},
    {"img_qrcode_link_broken", Shape::empty, "unlink", 120, 0xA9B7CC},
    {"img_qrcode_wifi", Shape::empty, "wifi-off", 120, 0xA9B7CC},
};

/// Kinds of files: "ico_KIND_small", "dir_grid_KIND" and "dir_grid_small_KIND".
struct Kind {
  const char* name;
  const char* icon;
  uint32_t color;
};

constexpr Kind kKinds[] = {
    {"normal", "file", 0x9AA5B8},       {"bmp", "image", 0x35B6C4},
    {"bat", "settings", 0x7C8CA8},      {"xls", "layout-grid", 0x34B37A},
    {"doc", "file-text", 0x4A8BF0},     {"ai", "pencil", 0xF2A03D},
    {"xml", "link", 0x5C9BD6},          {"mp3", "music", 0xF06A8A},
    {"fon", "book-open", 0x8A7BD8},     {"swf", "wand-sparkles", 0xE8574A},
    {"hlp", "info", 0x5C9BD6},          {"zip", "archive", 0xA07BE0},
    {"mov", "video", 0x7A6BF0},         {"ppt", "layers", 0xF2793D},
    {"txt", "file-text", 0x7C8CA8},     {"pdf", "book-open", 0xE8574A},
    {"note", "notebook-pen", 0xF5B23C}, {"psd", "layers", 0x3D7BD0},
    {"apk", "smartphone", 0x6CBF4B},    {"ipa", "smartphone", 0x7C8CA8},
};

void drawIcon(QPainter& painter, const QRectF& rect, const QString& name, const QColor& color,
              double stroke, bool filled) {
  loadPictures();
  QFile file(":/pictures/" + name + ".svg");
  if (!file.open(QIODevice::ReadOnly)) return;
  QByteArray svg = file.readAll();
  const QByteArray colorName = color.name(QColor::HexRgb).toLatin1();
  svg.replace("currentColor", colorName);
  if (filled) svg.replace("fill=\"none\"", "fill=\"" + colorName + "\"");
  svg.replace("stroke-width=\"2\"", "stroke-width=\"" + QByteArray::number(stroke) + "\"");
  QSvgRenderer renderer(svg);
  const double before = painter.opacity();
  painter.setOpacity(before * color.alphaF());
  renderer.render(&painter, rect);
  painter.setOpacity(before);
}

QRectF inner(const QRectF& rect, double share) {
  const double margin = rect.width() * (1 - share) / 2;
  return rect.adjusted(margin, margin, -margin, -margin);
}

Image drawn(const Recipe& recipe) {
  const QColor color = rgb(recipe.color);
  const double scale = Screen::main().scale();
  if (recipe.shape == Shape::plate) {
    if (recipe.size == 0) return Image::ofColor(color, {4, 4});
    const double side = recipe.size * 2 + 2;
    return drawImage({side, side}, scale, false,
                     [&](QPainter& painter, const QRectF& rect) {
                       fillRounded(painter, rect, recipe.size, color);
                     })
        .withCapInsets({recipe.size, recipe.size, recipe.size, recipe.size});
  }
  // Thinner lines on larger pictures look alike.
  const double stroke = recipe.size > 50 ? 1.4 : recipe.size > 30 ? 1.7 : 1.8;
  return drawImage(
      {recipe.size, recipe.size}, scale, false, [&](QPainter& painter, const QRectF& rect) {
        const QString icon = QString::fromLatin1(recipe.icon);
        switch (recipe.shape) {
          case Shape::line:
          case Shape::solid:
            return drawIcon(painter, rect, icon, color, stroke, recipe.shape == Shape::solid);
          case Shape::disc:
            fillRounded(painter, rect.adjusted(0.5, 0.5, -0.5, -0.5), rect.width() / 2, color);
            return drawIcon(painter, inner(rect, 0.56), icon, Qt::white, recipe.size < 30 ? 3 : 2,
                            icon == "play");
          case Shape::tile: {
            QLinearGradient light(rect.topLeft(), rect.bottomLeft());
            light.setColorAt(0, color.lighter(112));
            light.setColorAt(1, color);
            fillRounded(painter, rect, rect.width() * 0.2, light);
            return drawIcon(painter, inner(rect, 0.58), icon, Qt::white, 1.9, icon == "folder");
          }
          case Shape::ring:
            painter.setPen(QPen(color, 1.5));
            painter.setBrush(QColor(255, 255, 255, 60));
            painter.drawEllipse(rect.adjusted(1, 1, -1, -1));
            return;
          case Shape::empty: {
            QColor pale = color;
            pale.setAlphaF(0.16f);
            fillRounded(painter, rect, rect.width() / 2, pale);
            return drawIcon(painter, inner(rect, 0.5), icon, color, 1.5, false);
          }
          case Shape::plate:
            return;
        }
      });
}

struct Cache {
  std::mutex mutex;
  std::unordered_map<std::string, Image> images;
};

template <class Make>
Image cached(const std::string& key, const Make& make) {
  Cache& cache = *base::shared<Cache>();
  {
    std::lock_guard lock(cache.mutex);
    if (const auto found = cache.images.find(key); found != cache.images.end()) {
      return found->second;
    }
  }
  const Image image = make();
  std::lock_guard lock(cache.mutex);
  return cache.images.emplace(key, image).first->second;
}

}  // namespace

Image namedPicture(const QString& name) {
  QString plain = name;
  if (plain.endsWith(".png")) plain.chop(4);
  if (plain.endsWith("@2x") || plain.endsWith("@3x")) plain.chop(3);
  const std::string key = plain.toStdString();
  for (const Recipe& recipe : kRecipes) {
    if (key == recipe.name) return cached(key, [&] { return drawn(recipe); });
  }
  for (const Kind& kind : kKinds) {
    const std::string small = std::string("ico_") + kind.name + "_small";
    const std::string grid = std::string("dir_grid_") + kind.name;
    const std::string smallGrid = std::string("dir_grid_small_") + kind.name;
    const double size = key == small ? 40 : key == grid ? 80 : key == smallGrid ? 50 : 0;
    if (size == 0) continue;
    return cached(key, [&] { return drawn({"", Shape::tile, kind.icon, size, kind.color}); });
  }
  return {};
}

Image icon(const QString& name, double size, const QColor& color, double stroke) {
  const QString key = QString("%1|%2|%3|%4").arg(name).arg(size).arg(color.rgba()).arg(stroke);
  return cached(key.toStdString(), [&] {
    return drawImage({size, size}, Screen::main().scale(), false,
                     [&](QPainter& painter, const QRectF& rect) {
                       drawIcon(painter, rect, name, color, stroke, false);
                     });
  });
}

}  // namespace ui
