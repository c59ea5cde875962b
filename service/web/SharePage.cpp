#include <algorithm>

#include "base/Digest.h"
#include "platform/foundation/text/FileSize.h"
#include "platform/foundation/text/HtmlText.h"
#include "service/account/Cloud.h"
#include "service/common/Page.h"
#include "service/web/Services.h"
#include "service/web/Visitor.h"

namespace service {
namespace {

using Item = SharedView::Item;

constexpr auto kShareStyle = R"(<style>
input { all: revert; pointer-events: none }  /* a note's boxes are its author's to tick */
.owner { display: flex; align-items: center; gap: 12px } .owner h1 { margin: 0 }
.owner img { width: 48px; border-radius: 24px }
.items { padding: 0 } .items small { flex: none }
.items li { display: flex; flex-wrap: wrap; gap: 8px 16px; justify-content: space-between;
            align-items: baseline; padding: 11px 0; border-top: 1px solid #e5e5e5 }
.items img, .items video { flex: 0 0 100%; height: auto; max-height: 70vh; object-fit: contain }
.items button { width: auto; height: auto; margin: 0; padding: .5em .8em; color: #e64340;
                background: #f4f5f7; white-space: nowrap }
.items button:disabled { color: #888a8c }
.button { display: block; padding: 11px; border-radius: 5px; background: #367be7; color: #fff;
          text-align: center }
</style>
)";
constexpr auto kPolicy =
    "default-src 'none'; style-src 'unsafe-inline'; img-src * data:; media-src 'self'";

/// Links may open a window: those of pasted text often do.
constexpr auto kNoteSandbox =
    "sandbox allow-same-origin allow-popups allow-popups-to-escape-sandbox; ";

std::string escaped(const std::string& text) {
  return QString::fromStdString(text).toHtmlEscaped().toStdString();
}

std::string anchor(const std::string& url, const std::string& text) {
  return "<a href=\"" + escaped(url) + "\">" + escaped(text) + "</a>";
}

base::HttpResponse sharePage(int status, const std::string& title, const std::string& body,
                             const std::string& policy = kPolicy) {
  return {status,
          {{"Content-Type", "text/html; charset=utf-8"},
           {"Content-Security-Policy", policy},
           {"Referrer-Policy", "no-referrer"},  // the address holds the key
           {"Cache-Control", "no-store"}},
          page(escaped(title), kShareStyle + body)};
}

std::string heading(const std::string& text) {
  return "<h1>" + escaped(text) + "</h1>\n";
}

/// Opens the client's page that streams the video.
std::string playLink(const std::string& key, const std::string& place, const Item& video) {
  return anchor("zelvar://outlink_video?share_key=" + key +
                    "&file_id=" + base::percentEncode(video.videoId) +
                    "&file_name=" + base::percentEncode(video.name) +
                    "&file_size=" + std::to_string(video.size) + "&pdir_key=" + place,
                "播放");
}

/// "Trip等3项"
std::string titleOf(const std::string& first, size_t count) {
  return (first.empty() ? "无标题" : first) +
         (count > 1 ? "等" + std::to_string(count) + "项" : std::string());
}

/// Keeps its room, or what stands below would move when it comes.
std::string sizeOf(const Item& item) {
  if (item.width == 0) return {};
  return " width=\"" + std::to_string(item.width) + "\" height=\"" + std::to_string(item.height) +
         "\"";
}

/// A browser plays a video here. The client, which gets no address of it, has a page for that.
std::string pictureOf(const Item& item) {
  if (item.pictureUrl.empty()) return {};
  if (item.videoId.empty() || item.url.empty()) {
    return "<img loading=\"lazy\" alt=\"\"" + sizeOf(item) + " src=\"" + escaped(item.pictureUrl) +
           "\">";
  }
  return "<video controls preload=\"none\"" + sizeOf(item) + " poster=\"" +
         escaped(item.pictureUrl) + "\" src=\"" + escaped(item.url) + "\"></video>";
}

std::string rowOf(const std::string& key, const std::string& place, const Item& item) {
  std::string detail = item.kind == Item::Kind::folder ? "文件夹" : "笔记";
  if (item.kind == Item::Kind::file) detail = platform::fileSizeText(item.size).toStdString();
  if (!item.videoId.empty() && item.url.empty()) {
    detail = playLink(key, place, item) + " " + detail;
  }
  const std::string name = titleOf(item.name, 1);
  return "<li>" + pictureOf(item) + (item.url.empty() ? escaped(name) : anchor(item.url, name)) +
         "<small>" + detail + "</small></li>\n";
}

std::string listOf(const std::string& key, const std::string& place,
                   const std::vector<Item>& items) {
  if (items.empty()) return "<p>文件夹是空的</p>\n";
  std::string list = "<ul class=\"items\">\n";
  for (const Item& item : items) list += rowOf(key, place, item);
  return list + "</ul>\n";
}

/// Opens the client's page that copies all of the link into the visitor's own cloud.
std::string saveLink(const std::string& key, const std::vector<Item>& items,
                     const std::string& server) {
  const auto areAll = [&](Item::Kind kind) {
    return std::ranges::all_of(items, [&](const Item& item) { return item.kind == kind; });
  };
  std::string link =
      "zelvar://savefile?title=" + base::percentEncode(titleOf(items.front().name, items.size())) +
      "&share_key=" + key;
  const bool areNotes = areAll(Item::Kind::note);
  if (areNotes) link += "&kind=note";
  if (areAll(Item::Kind::file)) {
    int64_t size = 0;
    for (const Item& item : items) size += item.size;
    link += "&file_size=" + std::to_string(size);
  }
  // The client takes what it knows by its name alone for a file.
  if (!areNotes && (items.size() > 1 || items.front().kind == Item::Kind::folder)) {
    link += "&thumb_url=" + base::percentEncode(server + kFolderPicture);
  }
  return "<p><a class=\"button\" href=\"" + escaped(link) + "\">保存到Zelvar</a></p>\n";
}

std::string bodyOf(const SharedView::Note& note) {
  const bool hasSource =
      note.sourceUrl.starts_with("http://") || note.sourceUrl.starts_with("https://");
  return std::string("<style>") + platform::kForeignHtmlStyle + "</style>\n" +
         (hasSource ? "<p>" + anchor(note.sourceUrl, "阅读原文") + "</p>\n" : "") + note.html;
}

/// The client's own web page downloads nothing: there, files can only be saved to the cloud.
bool isInClient(const base::HttpRequest& request) {
  return request.header("User-Agent").find(" Zelvar/") != std::string::npos;
}

// The user's own links.

constexpr auto kOwnLinksPath = "/share-links/";
/// The list stays as it is: the next link would move under a double click. A form that is sent
/// would also leave the old list in the history.
constexpr auto kEndInPlace = R"(
document.addEventListener('submit', event => {
  event.preventDefault();
  const button = event.target.querySelector('button');
  button.disabled = true;
  fetch(event.target.action, {method: 'POST'}).then(answer => {
    if (!answer.ok) throw answer;
    button.textContent = '已结束';
  }).catch(() => location.reload());  // it tells why
});
)";

/// The page shows names that others have given, so this script alone may run.
std::string policyOfOwnLinks() {
  const QByteArray digest = QByteArray::fromStdString(base::sha256(kEndInPlace)).toBase64();
  return kPolicy + ("; connect-src 'self'; script-src 'sha256-" + digest.toStdString() + "'");
}

std::string ownLink(const SharedLink& link) {
  // Whoever knows the key may open the link anyway, so no other site can end one.
  return "<li><div>" + escaped(titleOf(link.names.front(), link.names.size())) + "<br><small>" +
         anchor(link.url, link.url) + "</small></div><form method=\"post\" action=\"" +
         kOwnLinksPath + "end?key=" + link.key + "\"><button>结束分享</button></form></li>\n";
}

base::HttpResponse ownLinks(const Web::Context& context, const base::HttpRequest& request) {
  const auto visitor = visitorOf(context.access, request);
  if (!visitor) return sharePage(403, "分享链接", "<p>请重新登录后再试。</p>\n");
  if (request.method == "POST") {
    context.cloud.endSharing(visitor->user, request.query("key"));
    return {303, {{"Location", kOwnLinksPath}}, ""};
  }
  std::string list;
  for (const SharedLink& link : context.cloud.sharedLinks(visitor->user)) list += ownLink(link);
  if (list.empty()) {
    return sharePage(200, "分享链接",
                     "<p>没有正在分享的链接。分享文件后，可以在这里结束分享。</p>\n");
  }
  return sharePage(200, "分享链接",
                   "<ul class=\"items\">\n" + list + "</ul>\n<script>" + kEndInPlace + "</script>",
                   policyOfOwnLinks());
}

std::string fromOwner(const SharedView& view) {
  return "<div class=\"owner\"><img alt=\"\" src=\"" + escaped(view.ownerPictureUrl) + "\"><div>" +
         heading(view.ownerName) + "<small>分享给你</small></div></div>\n";
}

constexpr auto kHowToSave =
    "<p><small>在Zelvar中打开这个链接，就可以保存到自己的云。<a "
    "href=\"/d\">获取Zelvar</a></small></p>\n";

base::HttpResponse answer(const Web::Context& context, const base::HttpRequest& request) {
  const std::string path = request.path();
  const std::string rest = path.substr(kSharePath.size());
  const std::string key = rest.substr(0, rest.find('/'));
  const std::string place = rest.substr(std::min(rest.size(), key.size() + 1));
  const int from = base::toNumber<int>(request.query("from")).value_or(0);
  std::optional<SharedView> view = context.cloud.sharedView(key, place, from);
  if (!view) {
    return sharePage(404, "链接不存在",
                     heading("链接不存在") + "<p>分享已结束，内容已被删除，或地址有误。</p>\n");
  }
  const bool isClient = isInClient(request);
  if (isClient) {
    for (Item& item : view->items) {
      if (item.kind == Item::Kind::file) item.url.clear();
    }
  }
  if (place.empty()) {
    const std::string server = context.deployment.text("web.origin");
    return sharePage(200, "Zelvar分享",
                     fromOwner(*view) + listOf(key, place, view->items) +
                         (isClient ? saveLink(key, view->items, server) : kHowToSave));
  }
  // The client shows the title above the page.
  const std::string sender = (isClient ? std::string() : heading(titleOf(view->name, 1))) +
                             "<p><small>来自 " + escaped(view->ownerName) + " 的分享</small></p>\n";
  if (!view->note) {
    const std::string more =
        view->next ? "<p><a class=\"button\" href=\"?from=" + std::to_string(*view->next) +
                         "\">下一页</a></p>\n"
                   : std::string();
    return sharePage(200, view->name, sender + listOf(key, place, view->items) + more);
  }
  // A note is its author's HTML: the sandbox keeps scripts, forms and redirects from running. Its
  // pictures lie in this cloud, which answers no other site's page in the client.
  return sharePage(200, titleOf(view->name, 1), sender + bodyOf(*view->note),
                   std::string(kNoteSandbox) + kPolicy);
}

void addSharePage(Web& web) {
  web.add(kOwnLinksPath, std::bind_front(ownLinks, std::cref(web.context())));
  web.addForBrowsers(std::string(kSharePath), std::bind_front(answer, std::cref(web.context())));
}

}  // namespace

const WebService kSharePage{nullptr, addSharePage};

}  // namespace service
