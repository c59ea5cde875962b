#include "service/web/StorePage.h"

#include "service/web/Responses.h"

namespace service {
namespace {

constexpr auto kStorePath = "/store";
constexpr auto kStoreHtml = R"(<!doctype html>
<meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>Zelvar</title>
<body style="font-family: sans-serif; text-align: center; margin: 4em 2em">
<h1>Zelvar</h1>
<p>获取最新的源代码后再次运行 <code>./run</code>，即可升级。</p>
)";

void describeStorePage(base::Deployment& deployment, const std::string& origin) {
  deployment.setText("store.url", origin + kStorePath);
}

void addStorePage(Web& web) {
  web.add(kStorePath, [](const base::HttpRequest&) { return html(kStoreHtml); });
}

}  // namespace

const WebService kStorePage{describeStorePage, addStorePage};

}  // namespace service
