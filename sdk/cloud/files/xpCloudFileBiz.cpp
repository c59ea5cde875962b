#include "sdk/cloud/files/xpCloudFileBiz.h"

#include <utility>

#include "base/Process.h"
#include "sdk/cloud/cache/ListSync.h"
#include "sdk/cloud/net/Logger.h"
#include "sdk/cloud/protocol/library.pb.h"

namespace {

using cloud::Command;
using cloud::Logger;
using zelvar::FileItem;

constexpr Command<zelvar::LibPicVideoInfoListGetMsgReq, zelvar::LibPicVideoInfoListGetMsgRsp>
    kListTimes{"lib3_get", 26114};
constexpr Command<zelvar::DiskFileBatchQueryMsgReq, zelvar::DiskFileBatchQueryMsgRsp> kQueryFiles{
    "disk_get", 2206};
constexpr int kStarredFiles = 101;
constexpr int kTimesInPage = 1000;

void reportFailure(const cloud::CategoryBlock& block, xpZelvarDataFrom source, int code) {
  block(nullptr, nullptr, false, true, source, code);
}

/// What the cache lacks of a category. The caller has its files from there already.
class CategorySync final : public cloud::ListSync<cloud::CategoryPage> {
 public:
  struct Call {
    cloud::Login login;
    int category;
    bool refresh;  // asks for the news first
    bool whole;    // goes on until the service has no more
    cloud::CategoryBlock block;
    cloud::KeepBlock keep;
  };

  explicit CategorySync(Call call) : call_(std::move(call)) {}

 private:
  void begin(bool anew) override {
    if (anew) {
      call_.whole = true;
      cloud::fileCache().updateCloudFileVersion(call_.login, call_.category, {.to = ""});
    }
    const auto use = [this, self = shared_from_this()](const cloud::ListState& state, int code) {
      if (code != 0) return reportFailure(call_.block, xpZelvarDataFrom::database, code);
      // Only the end of a load that has begun anew shows what is gone.
      call_.whole |= state.isLoadedAnew();
      const bool upward = call_.refresh && !state.version.empty();
      const bool onlyNews = upward && (state.isComplete() || !call_.whole);
      follow({.version = state.version, .upward = upward},
             onlyNews ? Goal::news : (call_.whole ? Goal::all : Goal::onePage));
    };
    cloud::fileCache().fetchCloudFileVersion(call_.login, call_.category, use);
  }

  void request(const cloud::ListPlace& place) override {
    Logger line;
    beginLine(line) << ",upward:" << place.upward << ",local_version:" << place.version
                    << std::endl;
    xpCloudFileNetService::sendRecv(call_.login, call_.category, place.version, place.upward,
                                    receiver());
  }

  cloud::PageEnd endOf(const cloud::CategoryPage& page) const override {
    return {.version = page.version, .finished = page.finished(), .hasEntries = page.hasEntries()};
  }

  bool use(const std::shared_ptr<const cloud::CategoryPage>& page, const Step& step) override {
    log(*page, step);
    const bool upward = step.from.upward;
    cloud::fileCache().updateCloudFileList(call_.login, call_.category, *page, step.from.version,
                                           upward);
    const bool more = call_.whole ? !step.isLast : upward || !page->finished();
    const auto deliver = [=, this] {
      call_.block(page->added, page->removed, more, step.isLast, xpZelvarDataFrom::network, 0);
    };
    if (!step.isLast) {
      deliver();
      return true;
    }
    cloud::fileCache().finishCloudFileLoad(call_.login, call_.category, page->version, call_.keep,
                                           [=, this, self = shared_from_this()](int code) {
                                             code == cloud::notSignedIn ? fail(code) : deliver();
                                           });
    return true;
  }

  void fail(int code) override { reportFailure(call_.block, xpZelvarDataFrom::network, code); }

  Logger& beginLine(Logger& line) const {
    return line << "xpCloudFileBiz::fetchFileList - "
                << "fileType:" << call_.category;
  }
  void log(const cloud::CategoryPage& page, const Step& step) const {
    Logger counts;
    beginLine(counts) << ",addList:" << page.added->size() << ",deleteList:" << page.removed->size()
                      << std::endl;
    Logger outcome;
    beginLine(outcome) << ",upward:" << step.from.upward << ",server_finish:" << page.finishFlag
                       << ",server_version:" << page.version << std::endl;
    Logger decision;
    beginLine(decision);
    if (call_.whole) decision << ",next_upward:" << step.next.upward;
    decision << ",next_finished:" << step.isLast << std::endl;
  }

  Call call_;
};

void sync(CategorySync::Call call) {
  std::make_shared<CategorySync>(std::move(call))->start();
}

using Times = zelvar::LibPicVideoInfoListGetMsgRsp;
using TimesBlock = std::function<void(std::shared_ptr<const Times>, int code)>;

/// Only brings what is new; the caller keeps the rest.
class TimesSync final : public cloud::ListSync<Times> {
 public:
  TimesSync(const cloud::Login& login, bool fromTheBeginning, TimesBlock block)
      : login_(login), fromTheBeginning_(fromTheBeginning), block_(std::move(block)) {}

 private:
  void begin(bool anew) override {
    if (anew) return fail(cloud::kVersionLost);
    if (fromTheBeginning_) return follow({}, Goal::all);
    cloud::fileCache().fetchCloudFileVersion(
        login_, kListTimes.number,
        [this, self = shared_from_this()](const cloud::ListState& state, int code) {
          code == 0 ? follow({.version = state.version}, Goal::all) : fail(code);
        });
  }

  void request(const cloud::ListPlace& place) override {
    auto request = std::make_unique<zelvar::LibPicVideoInfoListGetMsgReq>();
    request->set_local_version(place.version);
    request->set_page_size(kTimesInPage);
    xpNetService::sendRecv(kListTimes, std::move(request), receiver(), login_);
  }

  cloud::PageEnd endOf(const Times& page) const override {
    return {.version = page.server_version(),
            .finished = page.finish_flag() != 0,
            .hasEntries = !page.items().empty()};
  }

  bool use(const std::shared_ptr<const Times>& page, const Step& step) override {
    cloud::fileCache().updateCloudFileVersion(
        login_, kListTimes.number,
        cloud::VersionStep::behind(step.from.version, page->server_version()));
    block_(page, 0);
    return true;
  }

  void fail(int code) override { block_(nullptr, code); }

  const cloud::Login login_;
  const bool fromTheBeginning_;
  const TimesBlock block_;
};

/// The cache keeps no such list. All files are delivered at once.
class StarredSync final : public cloud::ListSync<cloud::CategoryPage> {
 public:
  explicit StarredSync(cloud::CategoryBlock block) : block_(std::move(block)) {}

 private:
  void begin(bool) override {
    files_.clear();
    follow({.upward = true}, Goal::news);
  }
  void request(const cloud::ListPlace& place) override {
    xpCloudFileNetService::sendRecv(login_, kStarredFiles, place.version, place.upward, receiver());
  }
  cloud::PageEnd endOf(const cloud::CategoryPage& page) const override {
    return {.version = page.version,
            .finished = page.finished() || page.version.empty(),
            .hasEntries = page.hasEntries()};
  }
  bool use(const std::shared_ptr<const cloud::CategoryPage>& page, const Step& step) override {
    files_.insert(files_.end(), page->added->begin(), page->added->end());
    if (step.isLast) {
      block_(cloud::makeList(std::move(files_)), nullptr, false, true, xpZelvarDataFrom::network,
             0);
    }
    return true;
  }
  void fail(int code) override { reportFailure(block_, xpZelvarDataFrom::network, code); }

  const cloud::Login login_ = cloud::currentLogin();
  const cloud::CategoryBlock block_;
  std::vector<cloud::FilePtr> files_;
};

}  // namespace

void xpCloudFileBiz::fetchFileList(int category, bool refresh, Held held, CategoryBlock block,
                                   cloud::KeepBlock keep) {
  if (refresh) held = {};
  const cloud::Login login = cloud::currentLogin();
  cloud::fileCache().fetchCloudFileList(
      login, category, held.certain, held.count - held.certain + cloud::xpDBServicePageSize,
      [=, block = std::move(block), keep = std::move(keep)](const cloud::FileList& files,
                                                            const cloud::FileList&, bool more, bool,
                                                            xpZelvarDataFrom source, int code) {
        const bool askService = refresh || code != 0 || !more;
        // What was read before a failure is good; the service reports how the call ends.
        if (!files->empty()) block(files, nullptr, more, !askService, source, 0);
        if (askService) sync({login, category, refresh, false, block, keep});
      });
}

void xpCloudFileBiz::fetchFileListRecursively(int category, uint32_t held, CategoryBlock block,
                                              cloud::KeepBlock keep) {
  const cloud::Login login = cloud::currentLogin();
  cloud::fileCache().fetchCloudFileListRecursively(
      login, category, held,
      [=, block = std::move(block), keep = std::move(keep)](
          const cloud::FileList& files, const cloud::FileList&, bool, bool finished,
          xpZelvarDataFrom source, int) {
        Logger() << "xpCloudFileBiz::fetchFileList - "
                 << "fileType:" << category << ",addList:" << files->size() << std::endl;
        if (!files->empty()) block(files, nullptr, true, false, source, 0);
        if (finished) sync({login, category, true, true, block, keep});
      });
}

void xpCloudFileBiz::fetchStarFileList(CategoryBlock block) {
  std::make_shared<StarredSync>(std::move(block))->start();
}

void xpCloudFileBiz::fetchFile(const cloud::FileId& id, const Dirkey& parent,
                               std::function<void(cloud::FilePtr file, int code)> block) {
  cloud::fileCache().fetchCloudFileList(
      cloud::currentLogin(), id, parent,
      [block = std::move(block)](const cloud::FileList& files, int code) {
        block(files->empty() ? nullptr : files->front(), code);
      });
}

void xpCloudFileBiz::searchFileFromDB(const std::string& keyword, uint32_t limit,
                                      xpCloudFileDBService::FilesBlock block) {
  cloud::fileCache().searchFile(cloud::currentLogin(), keyword, limit, std::move(block));
}

void xpCloudFileBiz::fetchPicVideoInfo(TimesBlock block) {
  const cloud::Login login = cloud::currentLogin();
  const auto answer = [=, this, block = std::move(block)](const auto& page, int code) {
    if (code == 0 || code == kVersionLost) beginsAnew_.set(login, code != 0);
    block(page, code);
  };
  std::make_shared<TimesSync>(login, beginsAnew_.get(login), answer)->start();
}

void xpCloudFileBiz::fetchFileInfo(
    const cloud::FileList& files,
    std::function<void(std::shared_ptr<const zelvar::DiskFileBatchQueryMsgRsp>, int code)> block) {
  auto request = std::make_unique<zelvar::DiskFileBatchQueryMsgReq>();
  for (const auto& file : *files) {
    zelvar::DiskSimpleFileItem& entry = *request->add_files();
    entry.set_file_id(file->file_id());
    entry.set_parent_dirkey(file->parent_dirkey());
  }
  xpNetService::sendRecv(kQueryFiles, std::move(request),
                         [block = std::move(block)](int code, const auto& response) {
                           block(code == 0 ? response : nullptr, code);
                         });
}
