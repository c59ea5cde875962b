#include "service/common/Page.h"
#include "service/web/Responses.h"
#include "service/web/Services.h"
#include "service/web/Visitor.h"
#include "service/web/WopiFiles.h"

namespace service {
namespace {

constexpr char kAuthorize[] = R"html(<h1>授权访问Zelvar</h1>
<p><span id="app"></span> 将可以打开和保存您的文档。</p>
<p><a href="agreement.html">授权协议</a></p>
<button onclick="tell({code})">允许</button>
<button onclick="tell({err: 'access_denied', action: 'cancel'})">拒绝</button>
<script>
  app.textContent = new URLSearchParams(location.search).get('file_type');
  const tell = outcome => zelvarHandlers.getCode.postMessage(outcome);
</script>)html";

constexpr char kAgreement[] = R"html(<h1>授权协议</h1>
<p>获得授权的应用可以读取和修改您选择的文档，但得不到您的密码。</p>)html";

void describeOffice(base::Deployment& deployment, const std::string&) {
  deployment.setText("office.partner_id", "zelvar-home");
}

void addOfficePages(Web& web) {
  const auto files = std::make_shared<WopiFiles>(web.context());
  web.add("/wopi/files/", std::bind_front(&WopiFiles::file, files),
          std::bind_front(&WopiFiles::senderOf, files));
  web.add("/wopi/oauth2/token", std::bind_front(&WopiFiles::token, files));
  web.add("/mobile/office/authorize.html",
          [files, &access = web.context().access](const base::HttpRequest& request) {
            const auto visitor = visitorOf(access, request);
            if (!visitor) return html(page("授权", "<p>请重新登录后再试。</p>"));
            const std::string code =
                "<script>const code = '" + files->codeFor(*visitor) + "';</script>";
            return html(page("授权", code + kAuthorize));
          });
  web.addForBrowsers("/mobile/office/agreement.html",
                     [](const base::HttpRequest&) { return html(page("授权协议", kAgreement)); });
}

}  // namespace

const WebService kOfficePages{describeOffice, addOfficePages};

}  // namespace service
