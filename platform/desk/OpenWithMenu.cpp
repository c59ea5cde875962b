#include "platform/desk/OpenWithMenu.h"

#include <QFile>
#include <QFileInfo>
#include <filesystem>

#include "base/Digest.h"
#include "base/Text.h"
#include "platform/events/Application.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/pages/Alert.h"

namespace desk {
namespace {

using platform::Application;
using platform::Queue;
using platform::Url;
namespace files = platform::files;

constexpr auto kCopyLife = std::chrono::days(7);

/// Copies may be films, and here no system empties the temporary folder.
void removeOldCopies(const QString& folder) {
  const auto oldest = std::filesystem::file_time_type::clock::now() - kCopyLife;
  for (const QString& name : files::list(folder)) {
    const QString copy = folder + '/' + name;
    std::error_code failed;
    const auto time = std::filesystem::last_write_time(copy.toStdString(), failed);
    if (!failed && time < oldest) files::remove(copy);
  }
}

/// A folder for each source, so that files of one name don't replace each other. Nobody would come
/// back for what is changed there, so that an editor has to ask for another place. Null on failure.
QString copyForOtherProgram(const QString& path) {
  const QString copies = platform::temporaryFolder() + "OpenWith/";
  removeOldCopies(copies);
  const QString folder =
      copies + QString::fromStdString(base::toHex(base::sha1(path.toStdString())));
  const QString copy = folder + "/" + QFileInfo(path).fileName();
  if (!files::createFolder(folder) || !files::copy(path, copy)) return {};
  QFile::setPermissions(copy, QFileDevice::ReadOwner);
  return copy;
}

void handOver(const OpenWithMenu& menu) {
  if (menu.willSend) menu.willSend();
  Queue::global().async([menu] {
    Queue::main().async([menu, copy = copyForOtherProgram(menu.path)] {
      const bool sent =
          !copy.isNull() && Application::shared()->urlOpener().open(Url::fromFile(copy));
      if (menu.ended) menu.ended(sent ? OpenWithMenu::Result::sent : OpenWithMenu::Result::failed);
    });
  });
}

}  // namespace

bool OpenWithMenu::present(ui::ViewController& over) const {
  if (!Application::shared()->urlOpener().canOpen(Url::fromFile(path))) return false;
  const auto sheet = ui::Alert::make(QFileInfo(path).fileName(), {}, ui::AlertStyle::sheet);
  const int send = sheet->addButton("用桌面程序打开");
  sheet->addCancel("取消");
  sheet->setGone([menu = *this, send](int index) {
    if (index == send) return handOver(menu);
    if (menu.ended) menu.ended(Result::cancelled);
  });
  sheet->show(&over);
  return true;
}

}  // namespace desk
