#pragma once

#include <functional>
#include <memory>
#include <string>

#include "sdk/cloud/cache/CacheWorker.h"
#include "sdk/cloud/cache/VersionStep.h"
#include "sdk/cloud/net/ListChanges.h"

namespace zelvar {
class ShareDirDir;
class ShareDirFeed;
class ShareDirFeedMsgRsp;
class ShareDirFileMsgRsp;
class ShareDirMessage;
}  // namespace zelvar

/// What the phone remembers of a user's shared albums: whole messages as the service sent them.
/// Every call queues one task for the cache's worker and returns at once; see CacheWorker for the
/// codes. What is missing reads as null or empty. A list is stored together with its version, so
/// that no version ever stands for a list that was not written.
class xpCloudShareDBService {
 public:
  using Login = cloud::Login;
  using Dirkey = cloud::Dirkey;
  using VersionBlock = std::function<void(std::string version, int code)>;
  template <class Item>
  using ListBlock = std::function<void(cloud::ListOf<Item> items, int code)>;
  template <class Item>
  using ItemBlock = std::function<void(std::shared_ptr<const Item> item, int code)>;
  /// An entry, and the last response to a request for it alone, if there was one.
  template <class Item, class Response>
  using ResponseBlock = std::function<void(std::shared_ptr<const Item> item,
                                           std::shared_ptr<const Response> response, int code)>;

  xpCloudShareDBService();

  void markVersions(const Login& login);  // see cloud::LostVersions

  // Albums, the newest first.
  void fetchDirListVersion(const Login& login, VersionBlock callback);
  void updateDirListVersion(const Login& login, const std::string& version);
  void fetchDirList(const Login& login, ListBlock<zelvar::ShareDirDir> callback);
  /// Takes the place of all that were there.
  void updateDirList(const Login& login, cloud::ListOf<zelvar::ShareDirDir> albums,
                     const std::string& version);
  void fetchShareRootDir(const Login& login, const Dirkey& dirkey,
                         ItemBlock<zelvar::ShareDirDir> callback);
  void updateDir(const Login& login, std::shared_ptr<const zelvar::ShareDirDir> album);
  /// An album or a folder in one; what is cached below it stays.
  void deleteDir(const Login& login, const Dirkey& dirkey);

  // Folders of albums, with their files and folders.
  void fetchShareDir(const Login& login, const Dirkey& dirkey, ItemBlock<zelvar::DirItem> callback);
  void fetchDirFileVersion(const Login& login, const Dirkey& dirkey, VersionBlock callback);
  void fetchDirFileList(
      const Login& login, const Dirkey& dirkey,
      std::function<void(cloud::FileList files, cloud::DirList dirs, int code)> callback);
  void updateDirFileList(const Login& login, const Dirkey& dirkey,
                         const cloud::ListChanges<zelvar::FileItem>& files,
                         const cloud::ListChanges<zelvar::DirItem>& dirs,
                         const cloud::VersionStep& step);

  // Single files.
  void fetchFile(const Login& login, const cloud::FileId& id,
                 ResponseBlock<zelvar::FileItem, zelvar::ShareDirFileMsgRsp> callback);
  /// Stores the response, and its file in the list of its folder.
  void updateFile(const Login& login, std::shared_ptr<const zelvar::ShareDirFileMsgRsp> response);
  void deleteFile(const Login& login, const cloud::FileId& id);

  // The feed and the messages of all albums, the newest first.
  void fetchFeedVersion(const Login& login, VersionBlock callback);
  void fetchFeedList(const Login& login, ListBlock<zelvar::ShareDirFeed> callback);
  void updateFeedList(const Login& login, cloud::ListOf<zelvar::ShareDirFeed> feeds,
                      const cloud::VersionStep& step);
  void fetchFeed(const Login& login, const std::string& feedId,
                 ResponseBlock<zelvar::ShareDirFeed, zelvar::ShareDirFeedMsgRsp> callback);
  /// As for a file.
  void updateFeed(const Login& login, std::shared_ptr<const zelvar::ShareDirFeedMsgRsp> response);
  void fetchMessageVersion(const Login& login, VersionBlock callback);
  void fetchMessageList(const Login& login, ListBlock<zelvar::ShareDirMessage> callback);
  void updateMessageList(const Login& login, cloud::ListOf<zelvar::ShareDirMessage> messages,
                         const cloud::VersionStep& step);

 private:
  void fetchVersion(const Login& login, const char* operation, const std::string& list,
                    VersionBlock callback);

  cloud::CacheWorker worker_;
};
