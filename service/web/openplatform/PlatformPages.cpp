#include "service/web/openplatform/PlatformPages.h"

#include "service/web/Responses.h"
#include "service/web/openplatform/PlatformState.h"

namespace service::openplatform {
namespace {

constexpr auto kHead = R"html(<!doctype html>
<meta charset="utf-8"><meta name="viewport" content="width=device-width">
<style>
body { font-family: sans-serif; text-align: center; margin: 2em 1.5em; overflow-wrap: anywhere }
p { color: #777 }
button { display: block; width: 100%; margin-top: 12px; padding: 12px; border: 0;
         border-radius: 6px; font-size: 16px; background: #eee }
#yes { background: #2e9e6b; color: white; margin-top: 2em }
</style>
<script>
const query = Object.fromEntries(new URLSearchParams(location.search));
const byId = id => document.getElementById(id);
</script>
)html";

constexpr auto kSharePage = R"html(<title>分享</title>
<h3 id="title"></h3><p id="summary"></p><p id="targeturl"></p>
<p>这是本机上的模拟平台，内容不会发送给任何人</p>
<button id="yes">发送</button><button id="no">取消</button>
<script>
for (const id of ["title", "summary", "targeturl"]) byId(id).textContent = query[id] || "";
if (query.textData) byId("summary").textContent = query.textData;
function leave(result, text) {
  location.href = `marvane${parseInt(query.appId)}://${host}/?#action=shareToKX&result=${result}`;
  // A browser that cannot open the app stays here.
  setTimeout(() => document.body.textContent = text + "，可以关闭此页", 1000);
}
function complete(ret) {
  const response = encodeURIComponent(JSON.stringify({ret}));
  leave("complete&response=" + response, ret == 0 ? "已发送" : "发送失败");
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
  if (!query.uploadid) return send();
  const {openid, access_token} = query;
  location.href = "openjsbridge://uploadImage?" + new URLSearchParams({openid, access_token});
};
</script>
)html";

constexpr auto kLoginPage = R"html(<title>授权登录</title>
<h3>用本机的模拟 KX 用户登录</h3><p id="scope"></p>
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

void addPage(Web& web, const std::string& path, const std::string& body) {
  const std::string page =
      kHead + (std::string("<script>const host = '") + kCallbackHost + "'</script>\n") + body;
  web.add(path, [page](const base::HttpRequest&) { return html(page); });
}

/// Title and text are HTML.
void addNoticePage(Web& web, const std::string& path, const std::string& title,
                   const std::string& text) {
  addPage(web, path, "<title>" + title + "</title><h3>" + title + "</h3><p>" + text + "</p>");
}

}  // namespace

void addPages(Web& web) {
  for (const char* path :
       {"/open/connect/widget/mobile/sdk_tzshare/index.htm",
        "/open/connect/widget/mobile/kxshare/index.html", "/api/check", "/api/check2"}) {
    addPage(web, path, kSharePage);
  }
  addPage(web, "/oauth2.0/m_authorize", kLoginPage);
  addNoticePage(web, "/favorite/favorite_error.html", "收藏失败", "请升级 KX 后再试。");
  addNoticePage(web, "/favorite/share_error.html", "分享失败", "请升级 KX 后再试。");
  addNoticePage(web, "/social/", "Tovra", "");
}

}  // namespace service::openplatform
