#include "service/common/Page.h"
#include "service/web/Responses.h"
#include "service/web/Services.h"

namespace service {
namespace {

constexpr auto kHelp = R"(<h2>怎样自动备份照片？</h2>
<p>在“我 › 设置 › 备份设置”中打开“自动备份照片”。默认只在WIFI下备份。</p>
<h2>误删的文件能找回吗？</h2>
<p>删除的文件在“我 › 回收站”中保留30天，可以还原到根目录。永久删除的文件和删除的笔记无法找回。</p>
<h2>手机空间不够了？</h2>
<p>“我 › 清理手机已备份照片”只删除云端已有的照片；“设置 › 清空本地缓存”删除下载到手机的副本。</p>
<h2>怎样保护隐私？</h2>
<p>在“设置 › 安全与隐私”中可以设置屏幕锁，用KX号登录时还可以设置独立密码。</p>
<h2>没有找到答案？</h2>
<p>在“我 › 设置 › 帮助与反馈”中点击“反馈”告诉我们，最近一天的日志会一同发送。</p>
)";

constexpr auto kActivity = R"(<h2>给手机腾出空间</h2>
<p>已经备份的照片不必留在手机里。<a href="zelvar://photocleaner">去清理</a></p>
<h2>常用文件，一步找到</h2>
<p>收藏的文件和笔记都在一起。<a href="zelvar://favorite">打开收藏夹</a></p>
<h2>删错文件也不怕</h2>
<p>删除的文件30天内都可以还原，笔记删除后无法找回。<a href="zelvar://recyclebin">打开回收站</a></p>
)";

constexpr auto kDownload = R"(<h2>获取Zelvar</h2>
<p>这个云只在本机运行。在源代码目录运行 <code>./run --phone 名字</code>，即可再打开一台手机。</p>
)";

constexpr auto kContactsGuide = R"(<h2>通讯录不在这里</h2>
<p>联系人由手机上单独的通讯录应用备份，这台电脑上没有这个应用。Zelvar保存您的文件、照片和笔记。</p>
)";

constexpr auto kNoSpace = R"(<h2>怎样腾出空间？</h2>
<p>删除不再需要的文件并清空回收站，或为这台电脑的磁盘腾出空间，然后重试。</p>
<p><a href="zelvar://uploadmanager/restartall">重试全部任务</a></p>
<p><a href="zelvar://activity/finish">返回任务列表</a></p>
)";

constexpr auto kArticle = R"(<h2>手冲咖啡入门</h2>
<p>好喝的手冲只要三样东西：新鲜的豆子、合适的水温，和一点耐心。</p>
<ol>
<li>十五克豆子，磨到砂糖粗细。</li>
<li>用九十二度的水闷蒸三十秒。</li>
<li>分两次绕圈注水，共二百四十克。</li>
</ol>
<p>太苦就磨粗一点，太酸就磨细一点。</p>
<p><a href="/store">本文由 Zelvar 收藏</a></p>
)";

constexpr auto kStore = R"(<h2>Zelvar</h2>
<p>获取最新的源代码后再次运行 <code>./run</code>，即可升级。</p>
)";

constexpr auto kGabbloStore = R"(<h2>Gabblo</h2>
<p>在手机窗口的“应用”菜单中选择“Gabblo”，即可安装。</p>
)";

constexpr auto kKXStore = R"(<h2>KX</h2>
<p>在手机窗口的“应用”菜单中选择“KX”，即可安装。</p>
)";

constexpr auto kOfficeStore = R"(<h2>办公</h2>
<p>在手机窗口的“应用”菜单中选择“办公”，即可安装。</p>
)";

struct ProductPage {
  const char* path;
  const char* title;
  const char* body;
  /// Tells clients the page's address; null where another page or an answer does.
  const char* setting;
};

constexpr ProductPage kPages[] = {
    {"/help", "帮助", kHelp, "web.help"},
    {"/activity", "玩转Zelvar", kActivity, nullptr},
    {"/d", "获取Zelvar", kDownload, nullptr},
    {"/contacts/", "通讯录", kContactsGuide, nullptr},
    {"/tips/space", "网盘空间不足", kNoSpace, nullptr},
    {"/articles/coffee", "手冲咖啡入门", kArticle, "sample.article"},
    {"/store", "Zelvar", kStore, "store.url"},
    {"/store/gabblo", "Gabblo", kGabbloStore, "store.gabblo"},
    {"/store/kx", "KX", kKXStore, "store.kx"},
    {"/store/word", "办公", kOfficeStore, "office.store.word"},
    {"/store/excel", "办公", kOfficeStore, "office.store.excel"},
    {"/store/powerpoint", "办公", kOfficeStore, "office.store.powerpoint"},
};

void describeProductPages(base::Deployment& deployment, const std::string& origin) {
  for (const ProductPage& page : kPages) {
    if (page.setting) deployment.setText(page.setting, origin + page.path);
  }
  deployment.setText("web.contacts_guide", origin + "/contacts");
  // For the developers' panel.
  deployment.setText("mail.domain", "mail.test");
  deployment.setText("debug.upload", origin.substr(origin.rfind('/') + 1));
}

void addProductPages(Web& web) {
  for (const ProductPage& each : kPages) {
    web.addForBrowsers(
        each.path, [&each](const base::HttpRequest&) { return html(page(each.title, each.body)); });
  }
}

}  // namespace

const WebService kProductPages{describeProductPages, addProductPages};

}  // namespace service
