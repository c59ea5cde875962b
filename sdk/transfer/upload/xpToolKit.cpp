#include "sdk/transfer/upload/xpToolKit.h"

#include <pthread.h>

#include <algorithm>

#include "base/Format.h"
#include "base/Process.h"

namespace {

const char* const kUploadMsgCurlError = "网络错误,请检查网络";
const char* const kUploadMsgBusiError = "业务错误";

struct ErrorText {
  int32_t code;
  const char* text;
};

constexpr ErrorText kErrorTexts[] = {
    {10001, "等待失败"},         {10002, "传输超时"},       {10003, "数据异常"},
    {10004, "发送未完成"},       {10005, "未获取返回数据"}, {10006, "读取上传数据失败"},
    {10007, "通道数据异常"},     {10008, "通道数据异常"},   {10009, "通道校验出错"},
    {10030, "后台返回数据为空"}, {20007, "无法连接服务器"}, {20056, "接收数据失败"},
};

}  // namespace

xpToolKit& xpToolKit::shared() {
  return *base::shared<xpToolKit>();
}

std::string xpToolKit::stripSpace(std::string text) {
  const auto separates = [](char c) {
    return c == '\t' || c == '\n' || c == '\r' || c == ' ' || c == ',';
  };
  std::replace_if(text.begin(), text.end(), separates, '_');
  return text;
}

std::string xpToolKit::getErrInfo(int32_t code) {
  if (code == 0) return {};
  const auto known = std::find_if(std::begin(kErrorTexts), std::end(kErrorTexts),
                                  [&](const ErrorText& each) { return each.code == code; });
  const char* const other = code < 100 ? kUploadMsgCurlError : kUploadMsgBusiError;
  return "(" + std::to_string(code) + ")" + (known != std::end(kErrorTexts) ? known->text : other);
}

std::string xpToolKit::threadID() {
  thread_local const std::string text =
      base::format("0x%llx", static_cast<unsigned long long>(pthread_self()));
  return text;
}

std::string xpToolKit::maskKeys(std::string text) {
  for (const std::string_view name : {"\"ukeyid\"", "\"uploadkey\""}) {
    for (size_t at = text.find(name); at != std::string::npos; at = text.find(name, at)) {
      at += name.size();
      const size_t begin = text.find_first_not_of(" :", at);
      if (begin == std::string::npos || text[begin] != '"') continue;
      const size_t end = std::min(text.find('"', begin + 1), text.size());
      text.replace(begin + 1, end - begin - 1, "***");
    }
  }
  return text;
}
