#include "sdk/cloud/net/xpCloudFileNetService.h"

#include "sdk/cloud/net/Logger.h"
#include "sdk/cloud/net/xpNetService.h"
#include "sdk/cloud/protocol/library.pb.h"

namespace {

using cloud::Logger;

constexpr cloud::Command<zelvar::LibInfoListGetMsgReq, zelvar::LibInfoListGetMsgRsp> kListCategory{
    "lib3_get", 26113};
constexpr int kFilePageSize = 1000;

}  // namespace

void xpCloudFileNetService::sendRecv(const cloud::Login& login, int category,
                                     const std::string& localVersion, bool upward,
                                     cloud::MessageBlock<cloud::CategoryPage> callback) {
  const int loadType = upward ? 0 : 1;
  auto request = std::make_unique<zelvar::LibInfoListGetMsgReq>();
  request->set_file_type(category);
  request->set_load_type(loadType);
  request->set_local_version(localVersion);
  request->set_page_size(kFilePageSize);
  Logger() << "xpCloudFileNetService::sendRecv - "
           << "load_type:" << loadType << ",local_version:" << localVersion << std::endl;

  xpNetService::sendList(
      kListCategory, std::move(request),
      [callback = std::move(callback)](int code, const auto& response) {
        if (code != 0) return callback(code, nullptr);
        Logger() << "xpCloudFileNetService::sendRecv - "
                 << "finish_flag:" << response->finish_flag()
                 << ",list_count:" << response->files_size()
                 << ",server_version:" << response->server_version() << std::endl;
        std::vector<cloud::FilePtr> added;
        std::vector<cloud::FilePtr> removed;
        for (const zelvar::FileItem& file : response->files()) {
          // Shares the response instead of copying out of it.
          (file.change_status() == 1 ? removed : added).emplace_back(response, &file);
        }
        Logger() << "xpCloudFileNetService::sendRecv - "
                 << "add_list_count:" << added.size() << ",delete_list_count:" << removed.size()
                 << std::endl;
        callback(0, std::make_shared<const cloud::CategoryPage>(cloud::CategoryPage{
                        .version = response->server_version(),
                        .finishFlag = response->finish_flag(),
                        .added = cloud::makeList<zelvar::FileItem>(std::move(added)),
                        .removed = cloud::makeList<zelvar::FileItem>(std::move(removed))}));
      },
      login);
}
