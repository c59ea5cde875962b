#include "companions/OfficeApp.h"

#include <QDir>
#include <QUrlQuery>

#include "base/Digest.h"
#include "base/Text.h"
#include "platform/events/Application.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/records/Json.h"

namespace companions {
namespace {

using platform::HttpResponse;
using platform::Url;

constexpr const char* kApps[] = {"word", "excel", "powerpoint"};
constexpr const char* kResult = "-tp";
constexpr const char* kContents = "/contents";
const QString kNotWritten = QStringLiteral("修改没有写回云端，仍保存在\n");
/// Less than the cloud keeps a lock.
constexpr double kRenewalSeconds = 10 * 60;
/// A program that writes pauses no longer.
constexpr double kRestSeconds = 1;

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

/// Any page can make a link to this app, and its token opens every document of the user.
bool isOfCloud(const QString& address) {
  const QString origin = platform::deploymentText("web.origin");
  return !origin.isEmpty() && address.startsWith(origin + "/wopi/");
}

/// The computer runs the program that the name asks for.
bool isOfficeName(const QString& name) {
  static const QStringList extensions{"doc", "docx", "xls", "xlsx", "csv", "ppt", "pptx"};
  return extensions.contains(name.section('.', -1).toLower());
}

}  // namespace

OfficeApp::OfficeApp() : CompanionApp("办公", schemes()) {}

void OfficeApp::open(const Url& url) {
  if (progress_->isOpen()) return;
  if (url.scheme().endsWith(kResult)) return takeAuthorisation(url);
  const QMap<QString, QString> fields = fieldsOf(url);
  const Document document{.app = url.scheme().section('-', 1, 1),
                          .address = fields["u"],
                          .name = fields["n"],
                          .returnCode = fields["c"]};
  if (!isOfCloud(document.address) || !isOfficeName(document.name)) {
    return fail("这个链接不是云端的文档");
  }
  token_.isEmpty() ? authorise(document) : load(document);
}

void OfficeApp::authorise(Document document) {
  progress_->close(false);
  const Url request("zelvaroauth:client_id=office&action=open&app=" + document.app);
  document.isAuthorised = true;
  waiting_ = std::move(document);
  platform::Application::shared()->openUrl(request);
}

void OfficeApp::takeAuthorisation(const Url& url) {
  const std::optional<Document> document = std::exchange(waiting_, {});
  const QUrlQuery result(url.rest());
  const QString code = result.queryItemValue("code");
  // The endpoint is encoded twice.
  const QString endpoint =
      platform::percentDecoded(result.queryItemValue("tk", QUrl::FullyDecoded));
  if (!document || code.isEmpty() || !isOfCloud(endpoint)) return;
  const auto granted = [this, document](const HttpResponse& response, const platform::Error&) {
    token_ = platform::jsonObject(response.body)["access_token"].toString();
    token_.isEmpty() ? fail("没有得到授权") : load(*document);
  };
  platform::HttpClient().fetch({.method = "POST",
                                .url = endpoint,
                                .headers = {{"Content-Type", "application/x-www-form-urlencoded"}},
                                .body = "grant_type=authorization_code&code=" + code.toLatin1()},
                               weakly(granted), platform::Queue::main());
}

void OfficeApp::send(const Document& document, const QByteArray& method, const QString& part,
                     platform::HttpHeaders headers, const QByteArray& body, const Answer& answer) {
  headers << std::pair("Authorization", "Bearer " + token_.toLatin1())
          << std::pair("X-WOPI-Lock", document.returnCode.toUtf8());
  platform::HttpClient().fetch(
      {.method = method, .url = document.address + part, .headers = headers, .body = body},
      // What has come of a document before the network broke must not pass for the whole.
      weakly([answer](const HttpResponse& response, const platform::Error& error) {
        answer(error ? HttpResponse() : response);
      }),
      platform::Queue::main());
}

void OfficeApp::changeLock(const Document& document, const QByteArray& how, const Answer& answer) {
  send(document, "POST", "", {{"X-WOPI-Override", how}}, {}, answer);
}

void OfficeApp::load(const Document& document) {
  progress_->show();
  changeLock(document, "LOCK", [this, document](const HttpResponse& locked) {
    // The token has ended, or belongs to another account, which does not have the document.
    const bool isRefused = locked.status == 401 || locked.status == 404;
    if (isRefused && !document.isAuthorised) return authorise(document);
    if (locked.status == 409) return fail("文档正在另一台设备上编辑");
    send(document, "GET", kContents, {}, {}, [this, document](const HttpResponse& response) {
      response.status == 200 ? edit(document, response.body) : giveUp("文档无法打开", document);
    });
  });
}

void OfficeApp::edit(const Document& document, const QByteArray& content) {
  // Under its own name, which tells programs what it is, and where no cache is cleared. What an
  // earlier edit has left there goes on, unless somebody has written the document since.
  const std::string edit = base::sha1((document.returnCode.toUtf8() + content).toStdString());
  const QString folder =
      platform::rootFolder() + "/office/" + QString::fromStdString(base::toHex(edit.substr(0, 8)));
  const Copy copy{.folder = folder,
                  .path = folder + '/' + platform::files::safeName(document.name),
                  .inCloud = {content}};
  const bool goesOn = platform::files::read(copy.path).value_or(content) != content;
  const bool isThere = goesOn || (platform::files::createFolder(folder) &&
                                  platform::files::replace(copy.path, content));
  if (!isThere) return giveUp("文档无法保存到本机", document);
  progress_->close(false);
  renewal_.repeat(kRenewalSeconds, [this, document] {
    changeLock(document, "REFRESH_LOCK", [](const HttpResponse&) {});
  });
  platform::Application::shared()->urlOpener().open(Url::fromFile(copy.path));
  decide({.action = "编辑文档",
          .title = document.name,
          .text = QString(goesOn ? "上次的修改还没有写回，已经打开。" : "") +
                  "请在电脑上的程序里修改并保存，然后点“同意”写回云端；“拒绝”不做修改。\n" +
                  copy.path},
         [this, document, copy, content](bool agreed) {
           renewal_.cancel();
           if (agreed) {
             save(document, copy);
             return Url();
           }
           const bool isChanged = platform::files::read(copy.path) != content;
           isChanged ? offerToDelete(copy) : remove(copy);
           leave(document);
           return Url();
         });
}

void OfficeApp::save(const Document& document, const Copy& copy) {
  progress_->show();
  const auto seen = platform::files::read(copy.path);
  const auto compare = [this, document, copy, seen] {
    const auto changed = platform::files::read(copy.path);
    if (changed != seen) return save(document, copy);
    const bool isReadable = changed && !changed->isEmpty();
    if (!isReadable) return offerToRetry("没有写回云端，无法读取\n", document, copy);
    const bool isWritten = copy.inCloud == QByteArrayList{*changed};
    isWritten ? finish(document, copy) : write(document, copy, *changed);
  };
  platform::Queue::main().after(kRestSeconds, weakly(compare));
}

/// The lock ends while the computer sleeps, and with the cloud. Another may have written since.
void OfficeApp::write(const Document& document, const Copy& copy, const QByteArray& changed) {
  const auto compare = [this, document, copy, changed](const HttpResponse& current) {
    if (current.status != 200) return offerToRetry(kNotWritten, document, copy);
    if (!copy.inCloud.contains(current.body)) {
      return offerToRetry("文档已在别处修改，" + kNotWritten, document, copy);
    }
    const auto written = [=, this, before = current.body](const HttpResponse& response) {
      Copy next = copy;
      next.inCloud = {changed};
      // Its program may have saved once more on the way.
      if (response.status == 200) return save(document, next);
      next.inCloud << before;
      offerToRetry(kNotWritten, document, next);
    };
    send(document, "POST", kContents, {{"X-WOPI-Override", "PUT"}}, changed, written);
  };
  changeLock(document, "LOCK", [this, document, compare](const HttpResponse&) {
    send(document, "GET", kContents, {}, {}, compare);
  });
}

void OfficeApp::offerToRetry(const QString& problem, const Document& document, const Copy& copy) {
  fail(problem + copy.path, "重试", weakly([this, document, copy] { save(document, copy); }),
       weakly([this, document] { leave(document); }));
}

void OfficeApp::giveUp(const QString& problem, const Document& document) {
  fail(problem, {}, {}, weakly([this, document] { leave(document); }));
}

void OfficeApp::offerToDelete(const Copy& copy) {
  fail(kNotWritten + copy.path, "删除", weakly([this, copy] { remove(copy); }));
}

void OfficeApp::finish(const Document& document, const Copy& copy) {
  remove(copy);
  leave(document);
}

/// A program may have saved the text beside it, in its own format. Its locks there are hidden.
void OfficeApp::remove(const Copy& copy) {
  platform::files::remove(copy.path);
  if (!QDir(copy.folder).isEmpty(QDir::Files)) return fail(kNotWritten + copy.folder);
  platform::files::remove(copy.folder);
}

void OfficeApp::leave(const Document& document) {
  progress_->close(false);
  changeLock(document, "UNLOCK", [document](const HttpResponse&) {
    platform::Application::shared()->openUrl(
        Url(platform::percentEncoded("zelvaroffice:ofe|c|" + document.returnCode + "|z|1", ":")));
  });
}

void OfficeApp::fail(const QString& text, const QString& button, const base::Block& pressed,
                     const base::Block& closed) {
  progress_->close(false);
  const auto alert = ui::Alert::make(name(), text);
  alert->addCancel("知道了", closed);
  if (pressed) alert->addButton(button, ui::AlertButton::normal, pressed);
  alert->show();
}

}  // namespace companions
