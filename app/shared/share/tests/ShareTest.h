#pragma once

#include "app/shared/images/TZImageLoader.h"
#include "app/shared/share/ZVShareDocGroupsManager.h"
#include "app/shared/views/bars/ZVNavigationItem.h"
#include "app/testing/AppTest.h"
#include "base/Process.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/ui/view/Screen.h"
#include "samples/Photo.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarDir.h"
#include "sdk/cloud/model/ZelvarNote.h"
#include "service/account/CloudCaller.h"

/// A phone that shows an empty page, and the cloud's items as the app's models.
class ShareTest : public app::testing::AppTest {
 protected:
  using Error = platform::Error;
  using Fault = service::AccessFault::Kind;

  ShareTest()
      : AppTest({.services = []() -> ZVServiceManager::Services {
                   return {ZVShareDocGroupsManager::sharedInstance()};
                 },
                 .launched =
                     [] {
                       ZVNavigationItem::install();
                       TZImageConfig::config();
                     }}) {
    phone.run([&] {
      page.setTitle("文件");
      page.view()->setBackgroundColor(Qt::white);
    });
  }

  /// As the listing of the root folder gives it.
  ZelvarItemPtr listed(const QString& name) {
    QByteArray root;
    world.inCloud([&](auto& cloud) { root = QByteArray::fromStdString(cloud.root()); });
    const auto [items] = phone.await<ZelvarItemList>([&](auto done) {
      base::shared<ZelvarSDK>()->fetchDirFileList(
          root, [done](ZelvarDirList dirs, ZelvarFileList files, bool finished, auto, Error) {
            ZelvarItemList all(dirs.begin(), dirs.end());
            if (finished) done(all << ZelvarItemList(files.begin(), files.end()));
          });
    });
    for (const ZelvarItemPtr& item : items) {
      if (item->name() == name) return item;
    }
    throw std::runtime_error("not listed: " + name.toStdString());
  }
  ZelvarFilePtr addFile(const std::string& name, const std::string& content = "text") {
    world.addFile(name, content);
    return std::static_pointer_cast<ZelvarFile>(listed(QString::fromStdString(name)));
  }
  ZelvarFilePtr addPhoto(const std::string& name) { return addFile(name, samples::Photo().jpeg()); }

  /// Known to the phone only.
  template <class Item = ZelvarFile>
  static std::shared_ptr<Item> made(const QString& name) {
    const auto item = std::make_shared<Item>();
    item->setName(name);
    if constexpr (std::is_same_v<Item, ZelvarFile>) item->setThumbUrl("http://10.0.0.1:8000/gone?");
    return item;
  }

  /// The page that the service has at this address.
  QString pageAt(const QString& link) {
    std::string body;
    const base::HttpRequest request{"GET", "/" + link.section('/', 3).toStdString()};
    world.home.run([&] { body = world.home.web().answer(request).body; });
    return QString::fromStdString(body);
  }
  service::AccessFaults& faults() { return world.home.faults(); }
  void refuseNextLink() { faults().add({Fault::businessCode, 987654, 1, "12100"}); }

  ui::ViewController& page = phone.show<ui::ViewController>();
};
