#pragma once

#include "base/Process.h"
#include "base/Simulation.h"
#include "sdk/cloud/core/tests/SharingWorld.h"
#include "sdk/cloud/core/xpZelvarSDK.h"
#include "sdk/cloud/files/testing/CloudPhone.h"
#include "sdk/cloud/protocol/albumfeed.pb.h"

namespace cloud::testing {

/// A phone on a bad network, used at random. Everything that it is shown is checked against what
/// its user of that moment may see. It knows the keys of all albums, also of those it is not in.
class SharingPhone {
 public:
  SharingPhone(base::Simulation& machine, SharingWorld& world, std::filesystem::path folder)
      : machine_(machine), world_(world), folder_(std::move(folder)) {}

  static xpZelvarSDK& sdk() { return *base::shared<xpZelvarSDK>(); }
  void call(const base::Block& block) { machine_.call(program_, block); }
  uint64_t user() const { return context_->uin; }
  void mendNetwork() { context_->lossPercent = 0; }

  void restart(uint64_t user) {
    if (program_) machine_.kill(program_);
    program_ = machine_.start("phone");
    call([&] {
      context_ = std::make_shared<CloudPhone>(world_.cloud, folder_);
      context_->uin = user;
      context_->lossPercent = 5;
      sdk().registerContext(context_);
    });
  }

  void switchUser(uint64_t user) {
    call([&] {
      context_->uin = 0;
      sdk().reset();
      context_->uin = user;
    });
  }

  /// In the phone's program.
  void use() {
    const SharingWorld::Album& album = anyOf(world_.albums);
    switch (base::random().below(7)) {
      case 0:
      case 1:
        return useNotes();
      case 2:
        return useFeed();
      case 3:
        return useAlbumFeed(album);
      case 4:
        return useMembership(album);
      default:
        return useFolders(album);
    }
  }

 private:
  /// A callback of any shape: looks at all that it gets.
  auto watch() {
    return [this](const auto&... results) { (see(results), ...); };
  }

  template <class Value>
  void see(const Value& value) {
    if constexpr (requires { *value; }) {
      if (value) see(*value);
    } else if constexpr (
        requires { value.begin()->get(); } || requires { value.Get(0); }) {
      for (const auto& item : value) see(item);
    }
  }
  void seeName(const std::string& name) { world_.expectVisible(user(), name); }
  void see(const zelvar::FileItem& file) { seeName(file.file_name()); }
  void see(const zelvar::DirItem& dir) { seeName(dir.dir_name()); }
  void see(const zelvar::ShareDirDir& album) { see(album.dir()); }
  void see(const zelvar::ShareDirComment& comment) { seeName(comment.content()); }
  void see(const zelvar::ShareDirFileMsgRsp& file) { see(file.comments()); }
  void see(const zelvar::NoteItem& note) {
    seeName(note.basic_info().title());
    noteIds_.push_back(note.basic_info().note_id());
  }
  void see(const zelvar::RecentFeedDetail& detail) {
    watch()(detail.dirs(), detail.files(), detail.notes());
  }
  void see(const zelvar::RecentFeedItem& entry) {
    see(entry.preview());
    entryIds_.push_back(entry.feed_id());
  }
  void see(const zelvar::ShareDirFeed& post) {
    watch()(post.dir(), post.files(), post.comments());
    postIds_.push_back(post.feed_id());
  }
  void see(const zelvar::ShareDirMessage& message) {
    see(message.dir());
    if (message.has_comment()) see(message.comment());
    if (message.has_feed()) see(message.feed());
    if (message.has_file()) see(message.file());
  }

  void useNotes() {
    const std::string id = anyOf(noteIds_);
    switch (base::random().below(7)) {
      case 0:
        return sdk().starNote(id, base::random().below(2) == 0, watch());
      case 1: {
        auto request = std::make_unique<zelvar::NoteModifyMsgReq>();
        request->set_note_id(id);
        request->set_title(world_.newName(user()));
        return sdk().modifyNote(std::move(request), watch());
      }
      case 2: {
        auto request = std::make_unique<zelvar::NoteDeleteMsgReq>();
        request->add_note_ids(id);
        return sdk().deleteNote(std::move(request), watch());
      }
      case 3:
        return sdk().searchNoteFromDB("-", 10, watch());
      default:
        return sdk().fetchNoteList(watch());
    }
  }

  void useFeed() {
    const bool refresh = base::random().below(2) == 0;
    switch (base::random().below(5)) {
      case 0:
        return sdk().deleteFeedList({anyOf(entryIds_)}, watch());
      case 1:
        return sdk().fetchFeedDetail(anyOf(entryIds_), refresh, 0, watch());
      default:
        return sdk().fetchFeedList(refresh, refresh ? 0 : 10, watch());
    }
  }

  void useMembership(const SharingWorld::Album& album) {
    switch (base::random().below(6)) {
      case 0:
        return sdk().joinShareAlbum({album.root()}, watch());
      case 1:
        return sdk().leaveShareAlbum({album.root()}, 0, watch());
      case 2:
        return sdk().fetchShareAlbum({album.root()}, watch());
      case 3:
        return sdk().fetchShareAlbumRedDot(watch());
      default:
        return sdk().fetchShareAlbumList(watch());
    }
  }

  void useAlbumFeed(const SharingWorld::Album& album) {
    const auto type = static_cast<xpZelvarDataLoadType>(base::random().below(2));
    switch (base::random().below(7)) {
      case 0:
        return sdk().fetchShareAlbumFeed(anyOf(postIds_), watch());
      case 1:
        return sdk().likeShareAlbumFeed(anyOf(postIds_), base::random().below(3) > 0, watch());
      case 2:
        if (album.files.empty()) return;
        return sdk().addShareAlbumFileComment({anyOf(album.files)}, {}, 0,
                                              world_.newName(album.space), {}, watch());
      case 3:
      case 4:
        return sdk().fetchShareAlbumMessageList(type, watch());
      default:
        return sdk().fetchShareAlbumFeedList(type, watch());
    }
  }

  void useFolders(const SharingWorld::Album& album) {
    const AlbumId id{album.owner, {album.root()}};
    const Dirkey folder{anyOf(album.folders)};
    const auto file = std::make_shared<zelvar::FileItem>();
    if (!album.files.empty()) file->set_file_id(anyOf(album.files));
    const FileList files = makeList<zelvar::FileItem>({file});
    const DirList noDirs = makeList<zelvar::DirItem>();
    switch (base::random().below(10)) {
      case 0:
        return sdk().deleteShareAlbumDirFile(noDirs, files, folder, id, watch());
      case 1:
      case 2:
        return sdk().moveShareAlbumDirFile(noDirs, files, folder, {anyOf(album.folders)}, id,
                                           watch());
      case 3:
        return sdk().modifyShareAlbumFile(*file, world_.newName(album.space), id, watch());
      case 4:
        return sdk().fetchShareAlbumFile({file->file_id()}, folder, id, watch());
      case 5:
        return sdk().fetchShareAlbumFileComment({file->file_id()}, folder, id, watch());
      default:
        return sdk().fetchShareAlbumFileList(folder, id, watch());
    }
  }

  base::Simulation& machine_;
  SharingWorld& world_;
  const std::filesystem::path folder_;
  base::Simulation::Program program_;
  std::shared_ptr<CloudPhone> context_;
  // What it has been shown, as whichever user.
  std::vector<std::string> noteIds_{"none"};
  std::vector<std::string> entryIds_{"none"};
  std::vector<std::string> postIds_{"none"};
};

}  // namespace cloud::testing
