#pragma once

#include "platform/ciphers/RsaKey.h"
#include "sdk/login/wire/Fields.h"

/// What travels to and from the notice service, which explains a failed login in words. Any thread.

/// Values by tag.
using NoticeRequest = QMap<int, QByteArray>;

/// A text that the service did not send is null.
struct Notice {
  QString title;
  QString msg;
};

/// Null for an empty request and for one that is too large.
QByteArray packNoticeRequest(const NoticeRequest& request);
std::optional<NoticeRequest> unpackNoticeRequest(const QByteArray& package);

/// Signed with the private key of the service.
QByteArray packNotice(const Notice& notice, const platform::RsaKey& key);
/// None unless the holder of the private key has made the package.
std::optional<Notice> unpackNotice(const QByteArray& package, const platform::RsaKey& key);
