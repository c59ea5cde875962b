#include "companions/OfficeApp.h"

#include <QUrlQuery>

#include "platform/events/Application.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/records/Json.h"
#include "platform/ui/pages/Alert.h"

namespace companions {
namespace {

using platform::HttpResponse;
using platform::Url;

constexpr const char* kApps[] = {"word", "excel", "powerpoint"};
constexpr const char* kResult = "-tp";
constexpr const char* kContents = "/contents";

QStringList schemes() {
  QStringList all;
  for (const char* const app : kApps) {
    for (const char* const end : {"", "-wopi-support-1605", kResult}) {
      all << QString("ms-%1%2").arg(app, end);
    }
  }
  return all;
}

/// "ms-word:ofe|u|ADDRESS|n|NAME|..." by its one-letter names.
QMap<QString, QString> fieldsOf(const Url& launch) {
  const QStringList parts = platform::percentDecoded(launch.text()).split('|');
  QMap<QString, QString> fields;
  for (qsizetype i = 1; i + 1 < parts.size(); i += 2) fields.insert(parts[i], parts[i + 1]);
  return fields;
}

}  // namespace

OfficeApp::OfficeApp() : CompanionApp("办公", schemes()) {}

void OfficeApp::open(const Url& url) {
  if (url.scheme().endsWith(kResult)) return takeAuthorisation(url);
  const QMap<QString, QString> fields = fieldsOf(url);
  document_ = {.app = url.scheme().section('-', 1, 1),
               .address = fields["u"],
               .name = fields["n"],
               .returnCode = fields["c"]};
  if (document_.address.isEmpty()) return;
  token_.isEmpty() ? authorise() : load();
}

void OfficeApp::authorise() {
  platform::Application::shared()->openUrl(
      Url("zelvaroauth:client_id=office&action=open&app=" + document_.app));
}

void OfficeApp::takeAuthorisation(const Url& url) {
  const QUrlQuery result(url.rest());
  const QString code = result.queryItemValue("code");
  if (code.isEmpty()) return;
  // The endpoint is encoded twice.
  const QString endpoint =
      platform::percentDecoded(result.queryItemValue("tk", QUrl::FullyDecoded));
  const auto granted = [this](const HttpResponse& response, const platform::Error&) {
    token_ = platform::jsonObject(response.body)["access_token"].toString();
    token_.isEmpty() ? fail("没有得到授权") : load();
  };
  platform::HttpClient().fetch({.method = "POST",
                                .url = endpoint,
                                .headers = {{"Content-Type", "application/x-www-form-urlencoded"}},
                                .body = "grant_type=authorization_code&code=" + code.toLatin1()},
                               weakly(granted), platform::Queue::main());
}

void OfficeApp::send(const QByteArray& method, const QString& part, platform::HttpHeaders headers,
                     const QByteArray& body, const Answer& answer) {
  headers << std::pair("Authorization", "Bearer " + token_.toLatin1())
          << std::pair("X-WOPI-Lock", document_.returnCode.toUtf8());
  platform::HttpClient().fetch(
      {.method = method, .url = document_.address + part, .headers = headers, .body = body},
      weakly([answer](const HttpResponse& response, const platform::Error&) { answer(response); }),
      platform::Queue::main());
}

void OfficeApp::load() {
  send("POST", "", {{"X-WOPI-Override", "LOCK"}}, {}, [this](const HttpResponse& locked) {
    if (locked.status == 401) return authorise();
    if (locked.status == 409) return fail("文档正在另一台设备上编辑");
    send("GET", kContents, {}, {}, [this](const HttpResponse& response) {
      response.status == 200 ? edit(response.body) : fail("文档无法打开");
    });
  });
}

void OfficeApp::edit(const QByteArray& content) {
  // Under its own name, which tells programs what it is.
  const QString path =
      platform::temporaryFolder() + "Office/" + QString(document_.name).replace('/', '-');
  if (!platform::files::replace(path, content)) return fail("文档无法保存到本机");
  platform::Application::shared()->urlOpener().open(Url::fromFile(path));
  decide({.action = "编辑文档",
          .title = document_.name,
          .text = "已用电脑上的程序打开：\n" + path +
                  "\n在那里保存修改后，点“同意”写回云端；“拒绝”不做修改。"},
         [this, content, path](bool agreed) {
           agreed ? save(content, path) : leave();
           return Url();
         });
}

void OfficeApp::save(const QByteArray& before, const QString& path) {
  const auto changed = platform::files::read(path);
  if (!changed || *changed == before) return leave();
  send("POST", kContents, {{"X-WOPI-Override", "PUT"}}, *changed,
       [this, path](const HttpResponse& response) {
         if (response.status != 200) return fail("修改没有写回云端，仍保存在\n" + path);
         leave();
       });
}

void OfficeApp::leave() {
  send("POST", "", {{"X-WOPI-Override", "UNLOCK"}}, {}, [this](const HttpResponse&) {
    platform::Application::shared()->openUrl(
        Url(platform::percentEncoded("zelvaroffice:ofe|c|" + document_.returnCode + "|z|1", ":")));
  });
}

void OfficeApp::fail(const QString& text) {
  const auto alert = ui::Alert::make(name(), text);
  alert->addCancel("知道了");
  alert->show();
}

}  // namespace companions
