#pragma once

#include <memory>
#include <vector>

#include "sdk/cloud/facade/convert/Values.h"
#include "sdk/cloud/model/ZelvarSDKModel.h"

namespace zelvar {
class ArticleMsg;
class ClipBoardMsgInfo;
class DirItem;
class FileExtInfo;
class FileItem;
class GetPoiInfoByLongLatMsgReq;
class HtmlTextMsg;
class KzxProxyClientReq;
}  // namespace zelvar

/// Messages for the service from models. A field whose value is null is left out. Any thread.
namespace facade {

/// What names an entry to the service and to the caches: id or key, name, and the parent's key.
zelvar::FileItem fileItemOf(const ZelvarFile& file);
zelvar::DirItem dirItemOf(const ZelvarDir& dir);

/// The core's form of a list.
template <class Model, class Convert>
auto itemsOf(const QList<std::shared_ptr<Model>>& models, Convert convert) {
  using Item = const std::invoke_result_t<Convert, const Model&>;
  std::vector<std::shared_ptr<Item>> items;
  items.reserve(static_cast<size_t>(models.size()));
  for (const auto& model : models) items.push_back(std::make_shared<Item>(convert(*model)));
  return std::make_shared<const std::vector<std::shared_ptr<Item>>>(std::move(items));
}

/// Play length, time taken and position; a file without a position lies at 0, 0.
zelvar::FileExtInfo mediaOf(const ZelvarFile& file);
std::unique_ptr<zelvar::GetPoiInfoByLongLatMsgReq> placeRequestOf(const ZelvarGPSList& positions);

/// Null for null.
std::unique_ptr<zelvar::HtmlTextMsg> htmlTextMsgWithHtml(const ZelvarHtmlPtr& html);
/// Null for a note that was not collected from a page.
std::unique_ptr<zelvar::ArticleMsg> articleMsgWithNote(const ZelvarNotePtr& note);
std::unique_ptr<zelvar::ClipBoardMsgInfo> convertToCppStruct(const ZelvarClipBoardMsg& message);
/// All four tables, each with its rows in order and every field of a row.
std::unique_ptr<zelvar::KzxProxyClientReq> convertToCppStruct(const ZelvarModelList& rows);

}  // namespace facade
