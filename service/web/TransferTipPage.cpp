#include "service/web/TransferTipPage.h"

#include "service/web/Responses.h"

namespace service {
namespace {

constexpr auto kTransferTip = R"(<!doctype html>
<meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>网盘空间不足</title>
<body style="font-family: sans-serif; margin: 3em 2em; line-height: 1.8">
<p>删除不再需要的文件并清空回收站，或为这台电脑的磁盘腾出空间，然后重试。</p>
<p><a href="zelvar://uploadmanager/restartall">重试全部任务</a></p>
<p><a href="zelvar://activity/finish">返回任务列表</a></p>
)";

void addTransferTipPage(Web& web) {
  web.add("/tips/space", [](const base::HttpRequest&) { return html(kTransferTip); });
}

}  // namespace

const WebService kTransferTipPage{nullptr, addTransferTipPage};

}  // namespace service
