#include "service/web/openplatform/PlatformPages.h"

#include "service/common/Page.h"
#include "service/web/Responses.h"
#include "service/web/openplatform/PlatformState.h"

namespace service::openplatform {
namespace {

constexpr auto kScript = R"html(<script>
const query = Object.fromEntries(new URLSearchParams(location.search));
const byId = id => document.getElementById(id);
</script>
)html";

constexpr auto kSharePage = R"html(<h1 id="title"></h1><p id="summary"></p><p id="targeturl"></p>
<p id="notice">这是本机上的模拟平台，内容不会发送给任何人</p>
<button id="yes">发送</button><button id="no">取消</button>
<script>
for (const id of ["title", "summary", "targeturl"]) byId(id).textContent = query[id] || "";
if (query.textData) byId("summary").textContent = query.textData;
if (query.targeturl) byId("notice").textContent =
    "这是本机上的模拟平台。发送后会复制完整的链接，可在另一部手机的 打开 > 链接 粘贴";
function leave(result, text) {
  location.href = `marvane${parseInt(query.appId)}://${host}/?#action=shareToKX&result=${result}`;
  // A browser that cannot open the app stays here.
  setTimeout(() => document.body.textContent = text + "，可以关闭此页", 1000);
}
function complete(ret) {
  const response = encodeURIComponent(JSON.stringify({ret}));
  const done = query.targeturl ? "链接已复制" : "已发送";
  leave("complete&response=" + response, ret == 0 ? done : "发送失败");
}
function send() {
  fetch("/cgi-bin/mwconn_share/send" + location.search, {method: "POST"})
      .then(answer => answer.json()).then(answer => complete(answer.ret), () => complete(-1));
}
function uploadImageCallback(result) {
  result.data.retcode == 0 ? send() : complete(Number(result.data.retcode));
}
byId("no").onclick = () => leave("cancel", "已取消");
byId("yes").onclick = () => {
  getSelection().selectAllChildren(byId("targeturl"));
  document.execCommand("copy");
  if (!query.uploadid) return send();
  const {openid, access_token} = query;
  location.href = "openjsbridge://uploadImage?" + new URLSearchParams({openid, access_token});
};
</script>
)html";

constexpr auto kLoginPage = R"html(<h1>用本机的模拟 KX 用户登录</h1><p id="scope"></p>
<button id="yes">授权</button><button id="no">取消</button>
<script>
byId("scope").textContent = query.scope || "";
const own = `marvane${parseInt(query.client_id)}://`;
const veiled = (token, key) => [...token].map((letter, i) =>
    (letter.charCodeAt(0) ^ key.charCodeAt(i % key.length)).toString(16).padStart(2, "0")).join("");
function leave(answer) {
  if (query.browser) answer.serial = query.serial;
  location.href = `${query.browser ? own : "auth://"}${host}#${new URLSearchParams(answer)}`;
}
byId("no").onclick = () => leave({error: "access_denied"});
byId("yes").onclick = async () => {
  const answer = await (await fetch("/oauth2.0/grant", {method: "POST"})).json();
  if (query.browser) answer.access_token = veiled(answer.access_token, query.token_key);
  leave(answer);
};
</script>
)html";

void addPage(Web& web, const std::string& path, const std::string& title, const std::string& body) {
  const std::string host = std::string("<script>const host = '") + kCallbackHost + "'</script>\n";
  web.add(path, [text = page(title, kScript + host + body)](const base::HttpRequest&) {
    return html(text);
  });
}

/// Title and text are HTML.
void addNoticePage(Web& web, const std::string& path, const std::string& title,
                   const std::string& text) {
  addPage(web, path, title, "<h1>" + title + "</h1><p>" + text + "</p>");
}

}  // namespace

void addPages(Web& web) {
  for (const char* path :
       {"/open/connect/widget/mobile/sdk_tzshare/index.htm",
        "/open/connect/widget/mobile/kxshare/index.html", "/api/check", "/api/check2"}) {
    addPage(web, path, "分享", kSharePage);
  }
  addPage(web, "/oauth2.0/m_authorize", "授权登录", kLoginPage);
  addNoticePage(web, "/favorite/favorite_error.html", "收藏失败", "请升级 KX 后再试。");
  addNoticePage(web, "/favorite/share_error.html", "分享失败", "请升级 KX 后再试。");
  addNoticePage(web, "/social/", "Tovra", "");
}

}  // namespace service::openplatform
