#include "sdk/openplatform/auth/MarvaneSessionDelegate.h"

void MarvaneSessionDelegate::deliver(const QString& command, Response response) {
  using D = MarvaneSessionDelegate;
  static const QMap<QString, Answer> answers{
      {"GetUserInfo", &D::getUserInfoResponse},
      {"GetListAlbum", &D::getListAlbumResponse},
      {"GetListPhoto", &D::getListPhotoResponse},
      {"CheckPageFans", &D::checkPageFansResponse},
      {"AddShare", &D::addShareResponse},
      {"AddAlbum", &D::addAlbumResponse},
      {"UploadPic", &D::uploadPicResponse},
      {"AddOneBlog", &D::addOneBlogResponse},
      {"AddTopic", &D::addTopicResponse},
      {"SetUserHeadpic", &D::setUserHeadpicResponse},
      {"GetVipInfo", &D::getVipInfoResponse},
      {"GetVipRichInfo", &D::getVipRichInfoResponse},
      {"MatchNickTips", &D::matchNickTipsResponse},
      {"GetIntimateFriends", &D::getIntimateFriendsResponse},
      {"SendStory", &D::sendStoryResponse},
  };
  const Answer answer = answers.value(command.left(1).toUpper() + command.mid(1));
  answer ? (this->*answer)(response) : responseDidReceived(response, command);
}
