#pragma once

#include "sdk/openplatform/api/MWAPIRequest.h"

// The requests of the storage that the open platform offers to apps. Main thread.

/// Asks where to send `paramUploadData`, then sends it there in blocks. Needs the parameter "sha".
/// The app does not use it yet.
class StorageUploadRequest : public MWAPIRequest {
 public:
  using MWAPIRequest::MWAPIRequest;

  QByteArray paramUploadData;

 private:
  void takeGraphAnswer(const APIResponse& response) override;
  bool uploadData();
  QByteArray packet(const QByteArray& checkKey, const QByteArray& sha) const;
  void takeReply(const QByteArray& reply);

  QVariantMap uploadInfo_;
  qsizetype offset_ = 0;
  qsizetype furthest_ = 0;
  /// Of replies in a row that brought the upload no further.
  int repeats_ = 0;
};

/// Asks where the file "file_id" lies, then fetches it. The bytes come under "data".
class StorageDownloadRequest : public MWAPIRequest {
 public:
  using MWAPIRequest::MWAPIRequest;

 private:
  void takeGraphAnswer(const APIResponse& response) override;
  void takeReply(const QByteArray& reply);
};
