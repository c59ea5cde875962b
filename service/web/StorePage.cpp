#include "service/web/StorePage.h"

#include "service/web/Responses.h"

namespace service {
namespace {

constexpr auto kStoreStyle = R"(<!doctype html>
<meta charset="utf-8"><meta name="viewport" content="width=device-width">
<body style="font-family: sans-serif; text-align: center; margin: 4em 2em">
)";
const std::string kStorePath = "/store";

/// Those that the phones can open: the setting that names the page of each, and its name.
constexpr std::pair<const char*, const char*> kOtherApps[] = {
    {"store.gabblo", "Gabblo"},          {"store.kx", "KX"},
    {"office.store.word", "办公"},       {"office.store.excel", "办公"},
    {"office.store.powerpoint", "办公"},
};

std::string storePathOf(const std::string& setting) {
  return kStorePath + '/' + setting.substr(setting.rfind('.') + 1);
}

void describeStorePage(base::Deployment& deployment, const std::string& origin) {
  deployment.setText("store.url", origin + kStorePath);
  for (const auto& [setting, name] : kOtherApps) {
    deployment.setText(setting, origin + storePathOf(setting));
  }
}

void addStoreText(Web& web, const std::string& path, const std::string& name,
                  const std::string& text) {
  const std::string page =
      kStoreStyle + ("<title>" + name + "</title><h1>" + name + "</h1>\n<p>" + text + "</p>\n");
  web.add(path, [page](const base::HttpRequest&) { return html(page); });
}

void addStorePage(Web& web) {
  addStoreText(web, kStorePath, "Zelvar",
               "获取最新的源代码后再次运行 <code>./run</code>，即可升级。");
  for (const auto& [setting, name] : kOtherApps) {
    addStoreText(web, storePathOf(setting), name,
                 "在手机窗口的“应用”菜单中选择“" + std::string(name) + "”，即可安装。");
  }
}

}  // namespace

const WebService kStorePage{describeStorePage, addStorePage};

}  // namespace service
