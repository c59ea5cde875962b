#include "sdk/openplatform/http/MWOpenSDKErrorUtil.h"

#include "platform/net/HttpClient.h"

namespace {

using enum MWOpenSDKError;

const std::map<MWOpenSDKError, const char*> kMessages{
    {success, "操作成功"},
    {unknown, "未知错误"},
    {userCancel, "用户取消"},
    {reLogin, "请重新登录"},
    {operationDeny, "应用没有操作权限"},
    {network, "网络异常或没有网络"},
    {url, "URL格式或协议错误"},
    {dataParse, "解析数据出错"},
    {param, "传入参数有误"},
    {timeout, "连接超时"},
    {security, "安全问题"},
    {io, "文件读写错误"},
    {server, "服务器端错误"},
    {webPage, "页面错误"},
    {userHeadPicLarge, "设置头像图片过大, 需要小于(3264 * 2448)"},
    {unsupportedAPI, "不支持的接口"},
};

struct CodeRange {
  int first;
  int last;
  MWOpenSDKError meaning;
};

constexpr CodeRange kServerCodes[] = {
    {0, 0, success},           {100014, 100015, reLogin},       {100023, 100027, reLogin},
    {100030, 100030, reLogin}, {100031, 100031, operationDeny},
};

constexpr CodeRange kHttpErrors[] = {
    {-3007, -3000, io},       {-1103, -1100, io},        {-1021, -1021, io},
    {-1008, -1008, io},       {-2000, -2000, security},  {-1206, -1200, security},
    {-1013, -1012, security}, {-1020, -1018, network},   {-1009, -1009, network},
    {-1006, -1003, network},  {-1017, -1015, dataParse}, {-1014, -1014, server},
    {-1011, -1010, server},   {-1007, -1007, server},    {-1002, -1002, url},
    {-1000, -1000, url},      {-1001, -1001, timeout},
};

MWOpenSDKError meaningOf(int code, std::span<const CodeRange> table, MWOpenSDKError otherwise) {
  for (const CodeRange& range : table) {
    if (code >= range.first && code <= range.last) return range.meaning;
  }
  return otherwise;
}

void describe(APIResponse& response, MWOpenSDKError code) {
  if (!kMessages.contains(code)) code = unknown;
  response.detailRetCode = static_cast<int>(code);
  response.errorMsg = kMessages.at(code);
}

}  // namespace

APIResponse MWOpenSDKErrorUtil::apiResponseFromErrorCode(MWOpenSDKError code, int retCode) {
  APIResponse response;
  response.retCode = retCode;
  describe(response, code);
  return response;
}

APIResponse MWOpenSDKErrorUtil::apiResponse(const platform::Error& error) {
  const bool isHttp = error.domain == platform::kHttpErrorDomain;
  return apiResponseFromErrorCode(isHttp ? meaningOf(error.code, kHttpErrors, unknown) : unknown,
                                  1);
}

APIResponse MWOpenSDKErrorUtil::apiResponseConvert(APIResponse response) {
  if (const auto code = response.serverCode()) {
    describe(response, meaningOf(*code, kServerCodes, param));
  }
  return response;
}
