#pragma once

namespace service {

/// The HTML of the online preview. The client calls qpreview.onClientResponse() with "init", then
/// "addMorePage" or "showFileList"; the page answers by loading jsbridge: addresses.
extern const char kPreviewPage[];

}  // namespace service
