#include "app/common/text/ZelvarErrorMessage.h"

#include <mutex>
#include <utility>

#include "base/Process.h"

namespace {

using Message = std::pair<int64_t, const char*>;

/// For uploads, which can go into another one.
const char* const kNoSuchFolder = "目录不存在，请另选目录";

const Message kServerMessages[] = {
    {190013, "请求参数错误，请稍后尝试"},
    {190042, "服务器超时，请稍后尝试"},
    {190045, "网络失败，请稍后尝试"},
    {190072, "系统升级维护，暂不支持该操作"},
    {1013, "系统繁忙，请稍后尝试"},
    {1019, kNoSuchFolder},
    {1020, "文件不存在"},
    {1026, "父目录不存在，请另选目录"},
    {1028, "对不起，目录或者文件数超过总限制"},
    {1029, "单个文件大小超过限制"},
    {1051, "文件名重复"},
    {1053, "您的Zelvar网盘空间不足"},
    {1054, "该目录不允许删除"},
    {1055, "该目录不允许移动"},
    {1056, "该文件不允许删除或移动"},
    {1057, "不能移动到自己的子文件夹"},
    {1070, "分享的文件大小超过限制"},
    {1073, "该分享的下载次数已达上限"},
    {1076, "该文件已被禁止访问"},
    {1083, "该目录下文件数超过上限"},
    {1086, "您选择的文件数超过了限制,上限为50个"},
    {1088, "名称过长，或者名称包含非法字符"},
    {1095, "KX离线文件已过期"},
    {1110, "名称包含非法字符，保存失败"},
    {1111, "文件已在该目录中"},
    {1122, "请输入新的名称"},
    {1127, "今日上传量过多，请明日重试"},
    {1905, "输入过于频繁"},
    {1908, "独立密码已经存在"},
    {1909, "修改密码失败,请稍后重试"},
    {1910, "新老密码一样"},
    {1912, "策略限制,请稍后重试"},
    {1913, "独立密码错误"},
    {1914, "失败次数过多,独立密码被锁定"},
    {10408, "您的压缩文件设定了密码，暂时无法打开"},
    {113003, "文件名过长\n分享到Tovra失败"},
    {113004, "分享内容包含敏感词"},
    {113005, "分享失败，请稍后尝试"},
    {114200, "分享的资源已被删除"},
    {114302, "扫描的文件已过期"},
    {114503, "该文件被多次举报，暂时无法分享"},
    {213004, "笔记不存在"},
    {213005, "笔记已在其他设备上修改，请查看后再删除"},
    {219001, "分享到MarvaneQuiblo微博过于频繁，请稍后尝试"},
    {219002, "MarvaneQuiblo微博授权失败，请重新授权"},
    {219003, "您还没有开通MarvaneQuiblo微博"},
    {219004, "您的MarvaneQuiblo微博还没有通过实名认证"},
    {10606, "压缩文件太大，暂时无法解压预览"},
};

const Message kLocalMessages[] = {
    {1023, "该目录下有同名文件"},
    {102, "网络未连接，请检查网络后再试"},
    {104, "网络繁忙，请稍后再试"},
    {90000305, "网络未连接，请检查网络后再试"},
    {90000304, "您已设置仅在WIFI环境下传输文件"},
    {103, "设备存储空间不足"},
    {90000119, "无法访问要上传的文件"},
    {90000111, "无法访问要上传的文件"},
    {90000112, "无法访问要上传的文件"},
    {90000113, "无法访问要上传的文件"},
    {90000114, "无法访问要上传的文件"},
    {90000200, "网络繁忙，请稍后再试"},
    {90000603, "文件链接无效"},
    {90000001, "(90000001)本地空间不足"},
    {90000002, "没有访问照片的权限，无法保存到相册"},
    {90000003, "相册无法保存这个文件"},
    {20007, "(20007)无法连接服务器"},
    {20028, "(20028)传输超时"},
    {20056, "(20056)接收数据失败"},
    {10002, "(10002)传输超时"},
    {10001, "(10001)传输超时"},
    {10003, "(10003)数据异常"},
    {10004, "(10004)发送未完成"},
    {10005, "(10005)未获取返回数据"},
    {10006, "(10006)读取上传数据失败"},
    {10007, "(10007)通道数据异常"},
    {10008, "(10008)通道数据异常"},
    {10009, "(10009)通道校验出错"},
    {10010, "(10010)任务已经消失，当前操作被忽略"},
    {10030, "(10030)后台返回数据为空"},
};

struct Messages {
  std::mutex mutex;
  QHash<int64_t, QString> byCode = ZelvarErrorDesc::setupMessgeDictionary();
};

}  // namespace

QHash<int64_t, QString> ZelvarErrorDesc::setupMessgeDictionary() {
  QHash<int64_t, QString> messages;
  const auto add = [&](const Message& message) {
    messages.insert(message.first, QString::fromUtf8(message.second));
  };
  for (const Message& message : kServerMessages) add(message);
  for (const Message& message : kLocalMessages) add(message);
  return messages;
}

void ZelvarErrorMessage::setErrorMessge(const QString& message, int64_t code) {
  if (message.isEmpty()) return;
  const auto messages = base::shared<Messages>();
  std::lock_guard lock(messages->mutex);
  messages->byCode.insert(code, message);
}

QString ZelvarErrorMessage::errorMessgeForCode(int64_t code) {
  const auto messages = base::shared<Messages>();
  std::lock_guard lock(messages->mutex);
  return messages->byCode.value(code);
}

bool ZelvarErrorMessage::isErrorAboutLimit(const platform::Error& error) {
  using namespace ZelvarErrorCode;
  return error.code == fileTooLarge || error.code == tooMuchToday || error.code == cloudIsFull;
}

bool ZelvarErrorMessage::isGone(const platform::Error& error) {
  using namespace ZelvarErrorCode;
  return error.code == noSuchFolder || error.code == noSuchFile;
}

bool ZelvarErrorMessage::isUnanswered(const platform::Error& error) {
  using namespace ZelvarErrorCode;
  const bool isUpload = error.code >= uploadConnection && error.code < uploadConnection + 100;
  return error.code < 0 || error.code == noNetwork || error.code == noConnection ||
         error.code == noResponse || isUpload;
}

QString cloudErrorDesc(const platform::Error& error, const QString& fallback) {
  const QString own = error.text.trimmed();
  if (!own.isEmpty()) return own;
  const QString message = ZelvarErrorMessage::errorMessgeForCode(error.code);
  if (message == kNoSuchFolder) return "目录不存在，或您已无法访问";
  if (!message.isEmpty()) return message;
  constexpr int kCancelled = -809;
  constexpr int kNotSignedIn = -2;
  const bool hasLoginEnded = error.code == kCancelled || error.code == kNotSignedIn;
  return hasLoginEnded ? QString() : fallback;
}

platform::Error cloudErrorWithCodeDesc(int code, const QString& description) {
  const bool isGiven = !description.isNull();
  return {ZelvarErrorDomain,
          code,
          isGiven ? description : ZelvarErrorMessage::errorMessgeForCode(code),
          {}};
}
