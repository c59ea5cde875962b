#pragma once

#include "sdk/cloud/core/xpZelvarSDK.h"
#include "sdk/cloud/facade/requests/Adapters.h"
#include "sdk/cloud/protocol/album.pb.h"

/// What the requests for shared albums have in common. Any thread.
namespace facade {

inline cloud::AlbumId albumId(uint64_t ownerUin, const QByteArray& rootDirkey) {
  return {ownerUin, {bytes(rootDirkey)}};
}

template <class Request>
std::unique_ptr<Request> albumRequest(uint64_t ownerUin, const QByteArray& rootDirkey) {
  return albumId(ownerUin, rootDirkey).request<Request>();
}

}  // namespace facade
