// The account, its settings, its separate password and its clipboard.

#include "sdk/cloud/core/xpZelvarSDK.h"
#include "sdk/cloud/facade/requests/Adapters.h"
#include "sdk/cloud/protocol/clipboard.pb.h"
#include "sdk/cloud/protocol/config.pb.h"

using namespace facade;

namespace {

/// (record, source, code): the source comes with an error too.
template <class Block, class Convert>
auto recordFrom(Block block, Convert convert) {
  return calling(std::move(block), [convert](const Block& block, const auto& record,
                                             xpZelvarDataFrom source, int code) {
    block(code == 0 && record ? convert(*record) : nullptr, sourceOf(source), errorOf(code));
  });
}

ZelvarUserConfigPtr userConfigOf(const zelvar::DiskUserConfigGetMsgRsp& response) {
  auto config = std::make_shared<ZelvarUserConfig>();
  config->setSyncEnable(response.sync_disk_info().sync_enable());
  config->setMaxUploadFlowSizePreDay(response.day_flow_info().max_upload_flow_per_day());
  config->setUploadedFlowSizeToday(response.day_flow_info().uploaded_flow_today());
  return config;
}

ZelvarSDK::Texts textsOf(const zelvar::CloudConfigGetMsgRsp& response) {
  ZelvarSDK::Texts texts;
  for (const zelvar::CloudConfigItem& item : response.items()) {
    const QString key = toText(item.key());
    const QString value = toText(item.value());
    if (!key.isNull() && !value.isNull()) texts[key] = value;
  }
  return texts;
}

}  // namespace

void ZelvarSDK::fetchUserInfo(Block<ZelvarUserPtr, ZelvarDataFrom> block) {
  core().fetchUserInfo(recordFrom(std::move(block), userWithUserInfo));
}

void ZelvarSDK::fetchGroupInfo(int64_t groupId,
                               Block<ZelvarOrganizationPtr, ZelvarDataFrom> block) {
  core().fetchGroupInfo(static_cast<uint64_t>(groupId),
                        recordFrom(std::move(block), orgaWithGroupInfo));
}

void ZelvarSDK::fetchGxLoginTicketWithOpenID(
    const QString& openID, uint64_t uin, std::function<void(QByteArray, int64_t, Error)> block) {
  const auto deliver = [](const auto& block, const std::string* ticket, int keyType, int code) {
    if (code != 0) return fail(block, code);
    block(ticket ? toData(*ticket) : QByteArray(), keyType, {});
  };
  core().fetchGxLoginTicket(utf8(openID), uin, calling(std::move(block), deliver));
}

void ZelvarSDK::fetchCloudConfig(Block<ZelvarCloudConfigPtr> block) {
  core().fetchCloudConfig(converting(std::move(block), configWithConfigGetRsp));
}

void ZelvarSDK::fetchUserConfig(int64_t groups, Block<ZelvarUserConfigPtr> block) {
  auto request = std::make_unique<zelvar::DiskUserConfigGetMsgReq>();
  if (groups & syncSwitch) request->set_get_sync_disk_info(true);
  if (groups & dailyTraffic) request->set_get_day_flow_info(true);
  core().fetchUserConfig(std::move(request), converting(std::move(block), userConfigOf));
}

void ZelvarSDK::fetchCloudStorage(const QStringList& keys, Block<Texts> block) {
  auto request = std::make_unique<zelvar::CloudConfigGetMsgReq>();
  for (const QString& key : keys) request->add_items()->set_key(utf8(key));
  core().fetchCloudStorage(std::move(request), converting(std::move(block), textsOf));
}

void ZelvarSDK::setCloudStorage(const Texts& values, Block<Texts> block) {
  auto request = std::make_unique<zelvar::CloudConfigSetMsgReq>();
  for (const auto& [key, value] : values.asKeyValueRange()) {
    zelvar::CloudConfigItem& item = *request->add_items();
    item.set_key(utf8(key));
    item.set_value(utf8(value));
    item.set_extra_10(1);
    item.set_extra_11(",");
  }
  core().setCloudStorage(std::move(request),
                         converting(std::move(block), [values](const auto&) { return values; }));
}

void ZelvarSDK::queryPassword(Block<bool> block) {
  core().queryPassword(converting(std::move(block), std::identity()));
}

void ZelvarSDK::addPassword(const QByteArray& digest, Block<QByteArray> block) {
  core().addPassword(bytes(digest), converting(std::move(block), toData));
}

void ZelvarSDK::deletePassword(const QByteArray& digest, bool force, StatusBlock block) {
  core().deletePassword(bytes(digest), force, status(std::move(block)));
}

void ZelvarSDK::modifyPassword(const QByteArray& digest, const QByteArray& newDigest,
                               Block<QByteArray> block) {
  core().modifyPassword(bytes(digest), bytes(newDigest), converting(std::move(block), toData));
}

void ZelvarSDK::verifyPassword(const QByteArray& digest, const QByteArray& signature,
                               Block<QByteArray> block) {
  core().verifyPassword(bytes(digest), bytes(signature), converting(std::move(block), toData));
}

void ZelvarSDK::fetchClipBoard(int64_t version, Block<ZelvarClipBoardMsgList, int64_t> block) {
  core().fetchClipBoard(version, converting(std::move(block), [](const auto& response) {
                          return std::tuple(modelsOf(response.msgs(), ClipBoardMsgFromCppStruct),
                                            response.server_version());
                        }));
}

void ZelvarSDK::addClipBoard(const ZelvarClipBoardMsgPtr& message, Block<int64_t> block,
                             const QString& requestName) {
  core().addClipBoard(convertToCppStruct(*message), converting(std::move(block), std::identity()),
                      utf8(requestName));
}
