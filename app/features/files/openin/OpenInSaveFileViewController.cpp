#include "app/features/files/openin/OpenInSaveFileViewController.h"

#include "app/common/LogModules.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/files/ZVFileManager.h"
#include "app/common/files/ZVFileUtils.h"
#include "app/common/items/CloudItems.h"
#include "app/common/text/ShortTexts.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/routes/Folder.h"
#include "app/routes/Routes.h"
#include "app/services/tasks/upload/ZVUploadManager.h"
#include "app/shared/actions/ActionSupport.h"
#include "app/shared/views/Colors.h"
#include "app/shared/views/drawing/ImageResize.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/foundation/text/Text.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Screen.h"
#include "sdk/cloud/facade/ZelvarSDK.h"

using Page = OpenInSaveFileViewController;

namespace {

constexpr int kMostFolders = 4;
constexpr int kIconPixels = 640;
constexpr double kCloseSeconds = 1;

constexpr double kIconSide = 96;
constexpr double kFileNameHeight = 22;
constexpr double kSizeHeight = 18;
constexpr double kPathRowHeight = 40;
constexpr double kBarHeight = 56;
constexpr double kMargin = 10;
/// The gaps above icon, name, size and folders are these shares of the free height.
constexpr double kGaps[] = {130. / 422, 38. / 422, 24. / 422, 130. / 422};

/// A key opens what it names, so the log gets only its beginning.
QString shortened(const QString& key) {
  return key.left(4) + "…";
}

/// Anybody can make a link, so it may not name a file or a photo of this phone as its picture.
QString webAddress(const QString& url) {
  return url.startsWith("http://") || url.startsWith("https://") ? url : QString();
}

void logSave(const ZelvarDir& dir, const QString& shareKey) {
  const ZelvarDirPtr root = rootZelvarDir();
  platform::logDebug(kModuleUI,
                     QString("账号root dirkey是：%1，保存的目录dirkey是:%2， 分享文件sharekey是:%3")
                         .arg(shortened(root ? root->dirkey().toHex() : QByteArray()),
                              shortened(dir.dirkey().toHex()), shortened(shareKey)));
}

}  // namespace

ui::PagePtr Page::viewControllerWithUserInfos(const QVariantMap& params) {
  if (params.isEmpty()) return nullptr;
  if (params.contains("filepath")) {
    QList<ZVOpenInFile> files;
    for (const QVariant& url : params["filepath"].toList()) {
      files << ZVOpenInFile::buildOpenInFileWithFileURL(url.value<platform::Url>());
    }
    if (files.isEmpty()) return nullptr;
    const auto page = std::make_shared<Page>(files);
    const auto folder = params["folder"].value<ZelvarDirPtr>();
    if (folder) page->updateOpenInHistoryPathWithDir(folder);
    return page;
  }
  const auto text = [&](const char* key) { return params.value(key).toString(); };
  const ZVOpenInFile share{.name = text("title"),
                           .size = platform::integerValue(text("file_size")),
                           .thumbUrl = webAddress(text("thumb_url")),
                           .shareKey = text("share_key"),
                           .isNote = text("kind") == "note"};
  return std::make_shared<Page>(QList{share});
}

Page::OpenInSaveFileViewController(QList<ZVOpenInFile> files)
    : files_(std::move(files)), historyPathArrary_(ZVFileManager::openInFileDirs<ZelvarDir>()) {
  setTitle("Zelvar文件");
  addRootIfEmpty();
}

Page::~OpenInSaveFileViewController() {
  if (savedFile_.isLocalFile()) {
    platform::NotificationCenter::shared()->postLater(kOpenInSavePageDidCloseNotification);
  }
  if (isUploading_) return;
  platform::Queue::global().async([files = files_] {
    for (const ZVOpenInFile& file : files) ZVFileManager::removeOpenInCopy(file.sourcePath);
  });
}

// --- The view ---

void Page::viewDidLoad() {
  view()->setBackgroundColor(ui::Theme::groupedBackground);
  navigationItem()->setBackTitle("");
  navigationItem()->setRightItem(
      ui::BarItem::text("取消", weakly([this](ui::BarItem&) { dismissAll(); })));
  setAdjustsScrollInsets(false);
  addFileInformation();
  view()->add(tableView_);
  tableView_->setRowHeight(kPathRowHeight);
  tableView_->setScrollEnabled(false);
  tableView_->setBorder(ui::Screen::main().pixel(), ui::Theme::separator);
  tableView_->setDataSource(this);
  tableView_->setDelegate(this);
  addSaveBar();
  for (const ZelvarDirPtr& dir : historyPathArrary_) findPath(dir);
}

void Page::addFileInformation() {
  const auto addLine = [this](const QString& text, double size, const QColor& color) {
    const auto line = view()->add(std::make_shared<ui::Label>(text, ui::systemFont(size), color));
    line->setAlignment(Qt::AlignHCenter);
    line->setTruncation(ui::Truncation::middle);
    return line;
  };
  QString name = savedFile_.name;
  if (files_.size() > 1) name += QString(" 等%1个文件").arg(files_.size());
  nameLabel_ = addLine(name, 17, Qt::black);
  int64_t size = 0;
  for (const ZVOpenInFile& file : files_) size += file.size;
  sizeLabel_ = addLine(formatFileSize(size), 14, colors::detail);
  sizeLabel_->setHidden(size <= 0);

  view()->add(icon_);
  icon_->setContentMode(ui::ContentMode::fit);
  const ui::Image kind = savedFile_.isNote ? ZVFileUtils::listIconWithExtension("note", kIconPixels)
                                           : ZVFileUtils::getFileIcon(savedFile_.name, kIconPixels);
  icon_->loadingImage = icon_->failureImage = kind;
  if (!savedFile_.thumbUrl.isEmpty()) return icon_->setUrl(savedFile_.thumbUrl);
  icon_->setImage(kind);
  const auto show = platform::onMain(weakly([this](const ui::Image& picture) {
    if (picture) icon_->setImage(picture);
  }));
  platform::Queue::global().async(
      [file = savedFile_, show] { show(file.thumbOfSizeMode(kIconPixels)); });
}

void Page::addSaveBar() {
  const auto bar = view()->add(std::make_shared<ui::View>(
      QRectF(0, view()->height() - kBarHeight, view()->width(), kBarHeight)));
  bar->setResizing(ui::kFlexibleWidth | ui::kFlexibleTop);
  bar->setBackgroundPattern(ui::Image::named("tab_bg.png"));
  bar->add(saveButton_);
  saveButton_->setFrame(bar->bounds().adjusted(kMargin, 8, -kMargin, -8));
  saveButton_->setResizing(ui::kFlexibleWidth);
  saveButton_->setTitleColor(Qt::white);
  for (const auto& [state, name] : {std::pair(ui::ButtonState::normal, "btn_blue.png"),
                                    std::pair(ui::ButtonState::disabled, "btn_blue_disable")}) {
    saveButton_->setBackgroundImage(autoResizableImage(ui::Image::named(name)), state);
  }
  saveButton_->onTap(weakly([this](ui::Control&) { saveFileAction(); }));
}

void Page::viewDidLayoutSubviews() {
  const double width = view()->width();
  const double free = view()->height() - topGuideLength() - kIconSide - kFileNameHeight -
                      kSizeHeight - (kMostFolders + 1) * kPathRowHeight - kBarHeight - kMargin;
  double y = topGuideLength();
  const double* gap = kGaps;
  const auto place = [&](ui::View& part, double partWidth, double height) {
    part.setFrame({(width - partWidth) / 2, std::round(y + free * *gap++), partWidth, height});
    y = part.frame().bottom();
  };
  place(*icon_, kIconSide, kIconSide);
  place(*nameLabel_, width - 2 * kMargin, kFileNameHeight);
  place(*sizeLabel_, width - 2 * kMargin, kSizeHeight);
  place(*tableView_, width, kPathRowHeight * numberOfRowsInSection(*tableView_, 0));
}

// --- The folders ---

void Page::addRootIfEmpty() {
  const ZelvarDirPtr root = rootZelvarDir();
  if (!root || !historyPathArrary_.isEmpty()) return;
  historyPathArrary_ << root;
  platform::logInfo(kModuleUI, "历史数据空，添加根目录");
}

/// The cache may be busy.
void Page::findPath(const ZelvarDirPtr& dir) {
  const auto found = weakly([this, dir](const QString& path) { pathFound(dir, path); });
  platform::Queue::global().async(
      [dir, found = platform::onMain(found)] { found(fullPath(*dir)); });
}

/// The cache does not know a folder that has just been made, nor one that has been deleted since:
/// that would take nothing.
void Page::pathFound(const ZelvarDirPtr& dir, const QString& path) {
  if (path.isNull()) {
    const auto answered = weakly([this, dir](const platform::Error& error) {
      if (ZelvarErrorMessage::isGone(error)) removeFolder(dir);
    });
    return base::shared<ZelvarSDK>()->refresh({.folders = {dir->dirkey().toStdString()}},
                                              platform::onMain(answered));
  }
  paths_.insert(dir->dirkey(), path);
  tableView_->reload();
}

void Page::removeFolder(const ZelvarDirPtr& dir) {
  const ZelvarDirPtr selected = historyPathArrary_.value(selectedIndex_);
  historyPathArrary_.removeOne(dir);
  addRootIfEmpty();
  selectedIndex_ = std::max<int>(historyPathArrary_.indexOf(selected), 0);
  tableView_->reload();
  view()->setNeedsLayout();
}

int Page::numberOfRowsInSection(ui::TableView&, int) {
  if (savedFile_.isNote) return 1;
  return static_cast<int>(historyPathArrary_.size()) + 1;
}

ui::CellPtr Page::cellForRowAtIndexPath(ui::TableView&, ui::IndexPath path) {
  const auto row = std::make_shared<ui::TableCell>(ui::TableCellStyle::value);
  row->textLabel()->setFont(ui::systemFont(16));
  const ZelvarDirPtr dir = historyPathArrary_.value(path.item);
  if (!dir) {
    row->textLabel()->setText("选择其它路径");
    row->textLabel()->setTextColor(colors::link);
    row->setAccessory(ui::Accessory::arrow);
    return row;
  }
  if (path.item == 0) row->textLabel()->setText("保存到：");
  ui::Label& place = *row->detailLabel();
  place.setText(savedFile_.isNote ? QString("笔记") : paths_.value(dir->dirkey(), dir->name()));
  place.setFont(ui::systemFont(16));
  place.setTextColor(Qt::black);
  place.setTruncation(ui::Truncation::middle);
  // Rows without the mark keep its room, so that the paths stay in line.
  row->setAccessory(ui::Accessory::check);
  row->accessoryView()->setHidden(path.item != selectedIndex_);
  return row;
}

void Page::didSelectRowAtIndexPath(ui::TableView& table, ui::IndexPath path) {
  table.deselect(true);
  if (path.item < historyPathArrary_.size()) {
    selectedIndex_ = path.item;
    return table.reload();
  }
  present(
      UploadChooseDirectoryViewController::inNavigation({.delegate = this, .confirmTitle = "确定"}),
      true);
}

void Page::didConfirmChoose(UploadChooseDirectoryViewController& chooser, const ZelvarDirPtr& dir) {
  if (!dir) return ZVMessageTip::warnning("选择目录无效,请重新选择");
  updateOpenInHistoryPathWithDir(dir);
  findPath(dir);
  chooser.dismiss(true);
}

void Page::updateOpenInHistoryPathWithDir(ZelvarDirPtr dir) {
  ZelvarDirList& history = historyPathArrary_;
  const auto known = std::ranges::find(history, dir->dirkey(), &ZelvarDir::dirkey);
  if (known != history.end()) {
    std::iter_swap(history.begin(), known);
  } else {
    platform::logInfo(kModuleUI, "插入目录 " + dir->name());
    history.prepend(std::move(dir));
  }
  if (history.size() > kMostFolders) history.resize(kMostFolders);
  selectedIndex_ = 0;
  tableView_->reload();
  view()->setNeedsLayout();
}

// --- Saving ---

void Page::saveFileAction() {
  const ZelvarDirPtr dir =
      savedFile_.isNote ? rootZelvarDir() : historyPathArrary_.value(selectedIndex_);
  if (!dir) return ZVMessageTip::tip("请选择保存路径");
  if (savedFile_.isNote) return saveShare(dir);
  if (!savedFile_.isLocalFile() && savedFile_.shareKey.isEmpty()) {
    ZVMessageTip::error("不支持保持该文件");
  } else {
    updateOpenInHistoryPathWithDir(dir);
    logSave(*dir, savedFile_.shareKey);
    savedFile_.isLocalFile() ? saveLocalFile(dir) : saveShare(dir);
  }
  ZVFileManager::storageOpenInFileDirs(historyPathArrary_);
  platform::logInfo(kModuleUI, QString("路径落地 %1").arg(historyPathArrary_.size()));
}

void Page::saveLocalFile(const ZelvarDirPtr& dir) {
  if (!CloudNetworkUtils::is3G()) return upload(dir, false, CloudNetworkUtils::isNetworkEnable());
  const auto alert = ui::Alert::make({}, "当前在非WiFi网络下，是否立即上传？");
  alert->addCancel("等待WiFi", weakly([=, this] { upload(dir, false, false); }));
  alert->addButton("立即上传", ui::AlertButton::normal,
                   weakly([=, this] { upload(dir, true, true); }));
  alert->show(this);
}

void Page::upload(const ZelvarDirPtr& dir, bool force, bool jumps) {
  saveButton_->setEnabled(false);
  isUploading_ = true;
  for (const ZVOpenInFile& file : files_) {
    ZVUploadManager::sharedInstance()->uploadFile(file.sourcePath, file.name, dir->dirkey(), force);
  }
  jumps ? delayDismissAll(dir) : dismissAll();
}

void Page::saveShare(const ZelvarDirPtr& dir) {
  saveButton_->setEnabled(false);  // a second tap would make a second copy
  ZVMessageTip::loading("分享中...");
  const auto goOn = weakly([this, dir](bool isSaved) {
    if (!isSaved) return saveButton_->setEnabled(true);
    delayDismissAll(savedFile_.isNote ? nullptr : dir);
  });
  const auto answered = [goOn](const platform::Error& error) {
    goOn(!error);
    if (!error) return ZVMessageTip::success("转存成功");
    actions::logFailure("文件共享转存失败", error, kModuleUI);
    ZVMessageTip::error(cloudErrorDesc(error, "转存失败!"));
  };
  base::shared<ZelvarSDK>()->saveShareData(savedFile_.shareKey, dir->dirkey(),
                                           platform::onMain(answered));
}

void Page::delayDismissAll(const ZelvarDirPtr& dir) {
  calls_.later("close", kCloseSeconds, [this, dir] { dismissAll(dir); });
}

void Page::dismissAll(const ZelvarDirPtr& jumpTo) {
  calls_.cancelAll();
  ui::NavigationController* const stack = navigationController();
  ui::ViewController* const below = stack ? stack->presenting() : nullptr;
  if (!below) {
    // A link can ask for the page to be pushed.
    if (stack && stack->topPage() == this) stack->pop(true);
    return;
  }
  stack->leave(true, below->weakly([below, jumpTo] {
    if (!jumpTo) return;
    routes::open(*below, route::Folder{jumpTo->dirkey(), jumpTo->name(), /*inFilesTab=*/true});
  }));
}
