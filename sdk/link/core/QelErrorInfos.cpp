#include "sdk/link/core/QelErrorInfos.h"

#include <algorithm>
#include <iterator>

#include "base/Format.h"

namespace {

struct CodeText {
  int code;
  const char* text;
};

/// The link's codes, in the words that users see.
constexpr CodeText kSdkErrorMsgs[] = {
    {0, "请求成功"},          {-601, "请求超时"},     {-602, "网络有问题"},
    {-603, "请重新登录"},     {-701, "登录失败"},     {-604, "解包错误"},
    {-702, "正在登录中"},     {-801, "登录失败"},     {-802, "请重新登录"},
    {-804, "请求不能完成"},   {-805, "请求不能完成"}, {-806, "网络不可用"},
    {-807, "业务无数据返回"}, {-808, "网络断开"},     {-606, "域名解析失败"},
    {-607, "用户已经注销"},   {-620, "连接超时"},     {-621, "发送超时"},
    {-622, "接收超时"},       {-623, "域名解析超时"}, {-624, "握手超时"},
    {-630, "服务器不可达"},   {-812, "服务器过载"},   {-913, "链接建立失败"},
    {-915, "鉴权失败"},
};

enum PublicCode { systemError = 10, serverError = 11 };

/// The public codes, and the server's own.
constexpr CodeText kPublicErrors[] = {
    {0, "success"},
    {1, "invalid parameter"},
    {2, "connect failed"},
    {3, "connect timeout"},
    {4, "send failed"},
    {5, "send timeout"},
    {6, "receive failed"},
    {7, "receive timeout"},
    {8, "pack data error"},
    {9, "unpack data error"},
    {systemError, "system error"},
    {serverError, "server error"},
    {12, "request cancel"},
    {13, "in test mode"},
    {10000, "业务过载，可能的原因是业务服务失败太多，qel暂停访问业务"},
    {10001, "业务回包超时，qel后台等待业务回包时间1秒左右，超时没有响应"},
    {10002, "业务服务关闭连接，qel后台在接收完业务响应包之前，业务服务关闭连接"},
    {10003, "解包失败，从业务返回的数据包，qel服务无法解析"},
    {10101, "cmd不符合命名规范"},
    {10102, "cmd路由失败，对应的cmd没有在管理台配置路由"},
};

struct CodePair {
  int sdkCode;
  int publicCode;
};
constexpr CodePair kPublicCodes[] = {
    {-101, 1}, {-601, 3}, {-602, 2}, {-604, 9},  {-807, 9},  {-605, 2},
    {-620, 3}, {-621, 5}, {-622, 7}, {-809, 12}, {-637, 13},
};

template <size_t size>
const char* textOf(const CodeText (&table)[size], int code) {
  const auto row =
      std::find_if(std::begin(table), std::end(table), [&](auto& r) { return r.code == code; });
  return row == std::end(table) ? "" : row->text;
}

int publicCodeOfServer(int qelCode) {
  return qelCode >= 10000 && qelCode <= 11000 ? qelCode : serverError;
}

int publicCodeOfSdk(int sdkCode) {
  const auto row = std::find_if(std::begin(kPublicCodes), std::end(kPublicCodes),
                                [&](const CodePair& r) { return r.sdkCode == sdkCode; });
  return row == std::end(kPublicCodes) ? systemError : row->publicCode;
}

}  // namespace

tQelError BuildQelError(int sdkCode, int qelCode, const std::string& desc) {
  if (sdkCode == 0 && qelCode == 0) return {};
  const int code = qelCode != 0 ? publicCodeOfServer(qelCode) : publicCodeOfSdk(sdkCode);
  return {qelCode != 0 ? QelDomainQelError : QelDomainSDKError, code,
          desc.empty() ? textOf(kPublicErrors, code) : desc};
}

tQelError BuildQelSubError(int sdkCode, int qelCode) {
  if (qelCode != 0) return {QelDomainQelError, qelCode, {}};
  if (sdkCode != 0) return {QelDomainSDKError, sdkCode, {}};
  return {};
}

void BuildErrorInfo(QelErrorInfos& infos) {
  infos.sdkMsg = textOf(kSdkErrorMsgs, infos.sdkCode);
  const tQelError error = BuildQelError(infos.sdkCode, infos.qelCode, infos.qelMsg);
  infos.cloudQelCode = error.code;
  infos.cloudQelMsg = error.desc;
  infos.cloudQelSubCode = BuildQelSubError(infos.sdkCode, infos.qelCode).code;
  infos.cloudQelSubMsg.clear();
}

QelErrorInfos BuildErrorInfo(int sdkCode) {
  QelErrorInfos infos;
  infos.sdkCode = sdkCode;
  BuildErrorInfo(infos);
  return infos;
}

std::string QelErrorInfos::description() const {
  return base::format(
      "[sdkCode:%d(%s)], [qelCode:%d(%s)], [bizCode:%d(%s)], [cloudQelCode:%d(%s)], "
      "[cloudQelSubCode:%d(%s)]",
      sdkCode, sdkMsg.c_str(), qelCode, qelMsg.c_str(), bizCode, bizMsg.c_str(), cloudQelCode,
      cloudQelMsg.c_str(), cloudQelSubCode, cloudQelSubMsg.c_str());
}
