#pragma once

#include "sdk/openplatform/api/StorageRequests.h"
#include "sdk/openplatform/common/Endpoints.h"

/// A kind of graph request. The app does not use it yet.
///
///   const auto request = ZelVar_get_photo_list_GET.make({{"offset", "0"}, {"number", "20"}});
template <class Request = MWAPIRequest>
struct GraphRequestType {
  const char* path;
  const char* method = "GET";
  openplatform::Service service = openplatform::Service::graph;

  std::shared_ptr<Request> make(const QVariantMap& params = {}) const {
    const auto request = std::make_shared<Request>(openplatform::address(service, path), method);
    request->params = params;
    return request;
  }
};

// "sha", "md5", "size", "name", "upload_type"
inline constexpr GraphRequestType<StorageUploadRequest> ZelVar_upload_photo_GET{
    "/zelvar/upload_photo"},
    ZelVar_upload_video_GET{"/zelvar/upload_video"},
    ZelVar_upload_music_GET{"/zelvar/upload_music"};

// "file_id", and "thumb" for the thumbnail
inline constexpr GraphRequestType<StorageDownloadRequest> ZelVar_download_photo_GET{
    "/zelvar/download_photo"},
    ZelVar_download_video_GET{"/zelvar/download_video"},
    ZelVar_download_music_GET{"/zelvar/download_music"},
    ZelVar_get_photo_thumb_GET{"/zelvar/get_photo_thumb"};

// "offset", "number"
inline constexpr GraphRequestType<> ZelVar_get_photo_list_GET{"/zelvar/get_photo_list"},
    ZelVar_get_video_list_GET{"/zelvar/get_video_list"},
    ZelVar_get_music_list_GET{"/zelvar/get_music_list"};

// "file_id"
inline constexpr GraphRequestType<> ZelVar_delete_photo_GET{"/zelvar/delete_photo"},
    ZelVar_delete_video_GET{"/zelvar/delete_video"},
    ZelVar_delete_music_GET{"/zelvar/delete_music"};

// "key", and the bytes of "value" for the two that post
inline constexpr GraphRequestType<> ZelVar_check_record_GET{"/zelvar/check_record"},
    ZelVar_delete_record_GET{"/zelvar/delete_record"}, ZelVar_get_record_GET{"/zelvar/get_record"},
    ZelVar_create_record_POST{"/zelvar/create_record", "POST"},
    ZelVar_modify_record_POST{"/zelvar/modify_record", "POST"},
    ZelVar_query_all_record_GET{"/zelvar/query_all_record"};

// "content", "clientip", "longitude", "latitude", "compatibleflag", and the picture "pic"
inline constexpr GraphRequestType<> Quiblo_add_t_POST{"/t/add_t", "POST",
                                                      openplatform::Service::api},
    Quiblo_add_pic_t_POST{"/t/add_pic_t", "POST", openplatform::Service::api};
