#include "service/web/StorePage.h"

#include "service/web/Responses.h"

namespace service {
namespace {

constexpr auto kPath = "/store";
constexpr auto kPage = R"(<!doctype html>
<meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>Zelvar</title>
<body style="font-family: sans-serif; text-align: center; margin: 4em 2em">
<h1>Zelvar</h1>
<p>获取最新的源代码后再次运行 <code>./run</code>，即可升级。</p>
)";

void describe(base::Deployment& deployment, const std::string& origin) {
  deployment.setText("store.url", origin + kPath);
}

void add(Web& web) {
  web.add(kPath, [](const base::HttpRequest&) { return html(kPage); });
}

}  // namespace

const WebService kStorePage{describe, add};

}  // namespace service
