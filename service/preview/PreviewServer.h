#pragma once

#include "service/web/Web.h"

namespace service {

/// Serves the online preview below /vlt_doc_previewer/: the page that clients load into a web view,
/// and what that page then asks for with the key and the cookie of a file. PDF and office files are
/// sent as pictures of their pages, text files in pieces, zip archives as lists of a folder.
void addPreviewServer(Web& web);

}  // namespace service
