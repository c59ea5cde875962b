#include "sdk/login/store/AuthexWording.h"

#include <algorithm>

#include "sdk/login/store/device/AuthexPlatformInfo.h"

namespace {

constexpr int kEnglish = 1033;
constexpr int kTraditionalChinese = 1028;

struct Texts {
  AuthexWordingKey key;
  const char* english;
  const char* simplified;
  const char* traditional;
};

constexpr Texts kTexts[] = {
    {kWordingLoginFailed, "Unable to login", "登录失败", "登錄失敗"},
    {kWordingLoginFailedAndTry, "Unable to login, please try again.", "登录失败请稍后重试",
     "登錄失敗請稍後重試"},
    {kWordingLoginFailedSoTry, "Unable to login, please try again.", "登录失败，请稍后重试",
     "登錄失敗，請稍後重試"},
    {kWordingSmsGetErrAndTry, "SMS error, please try again.", "短信获取失败，请稍后重试。",
     "短信獲取失敗，請稍後重試。"},
    {kWordingSmsLimitedAndTry, "Maximum SMS frequency reached, please try again later.",
     "短信频率限制，请稍后重试。", "短信頻率限制，請稍後重試。"},
    {kWordingSmsErrAndTry, "Wrong SMS verification code, please try again.",
     "短信验证码错误，请确认后重新输入。", "短信驗證碼錯誤，請確認後重新輸入。"},
    {kWordingQrNotConformed, "Invalid QR code, please get a new one",
     "二维码未认证，请重新获取二维码", "二維碼未認證，請重新獲取二維碼"},
    {kWordingQrTimeExpired, "Expired QR code, please get a new one",
     "二维码已过期，请重新获取二维码", "二維碼已過期，請重新獲取二維碼"},
    {kWordingSvrBusyAndTry, "Server busy, please try again later", "服务器繁忙，请稍后重试",
     "伺服器繁忙，請稍後重試"},
    {kWordingReturnPkgErr, "Pack error", "回包错误", "回包錯誤"},
    {kWordingTipsFromAuthexSDK, "Tips via Authex SDK", "来自AuthexSDK的提醒",
     "來自AuthexSDK的提醒"},
    {kWordingLongTimeNoSee, "Long time no see! Please enter your password again.",
     "您长时间没有登录，为确保安全，请重新输入密码。",
     "您長時間沒有登錄，為確保安全，請重新輸入密碼。"},
    {kWordingUsingTestEnv,
     "You are using the Authex test environment, please make sure you submit to AppStore before "
     "switching to production environment. (Dot not call setRemortServer:Port in production).",
     "您正在使用Authex的测试环境，请务必于提交AppStore前切换到正式环境!!!（不调用setRemortServer:"
     "andPort即切换到了正式环境）",
     "您正在使用Authex的測試環境，請務必於提交AppStore前切換到正式環境!!!（不調用setRemortServer:"
     "andPort即切換到了正式環境）"},
    {kWordingNeedPic,
     "Someone is trying to log in using your credentials. For your safety, please enter the "
     "verification code.",
     "KX安全中心温馨提示：有人频繁尝试登录您的帐号，为了阻止软件自动尝试，请您填写验证码。",
     "KX安全中心溫馨提示：有人頻繁嘗試登錄您的帳號，為了阻止軟體自動嘗試，請您填寫驗證碼。"},
    {kWordingTryLater, "Please try again later.", "请您稍后重试。", "請您稍後重試。"},
    {kWordingNeedCurrectAccount, "Please enter a valid account number.", "请输入正确的帐号。",
     "請輸入正確的帳號。"},
    {kWordingRefressh, "Please refresh this page.", "请刷新页面重新操作", "請刷新頁面重新操作"},
    {kWordingOK, "OK", "确定", "確定"},
    {kWordingNetTimeOutAndTry, "Network timeout, please try again later", "网络超时，请稍后重试",
     "網路超時，請稍後重試"},
    {kWordingNetErr, "Network error", "网络错误", "網路錯誤"},
    {kWordingNetNotConnect, "No network connection", "网络无连接", "網路無連接"},
    {kWordingAccountOrPasswordError, "Wrong account or password.", "帐号或密码错误，请重新输入。",
     "帳號或密碼錯誤，請重新輸入。"},
};

}  // namespace

QString wording(AuthexWordingKey key) {
  const Texts* const texts = std::ranges::find(kTexts, key, &Texts::key);
  if (texts == std::end(kTexts)) return {};
  switch (AuthexPlatformInfo::shared()->lang) {
    case kEnglish:
      return texts->english;
    case kTraditionalChinese:
      return texts->traditional;
    default:
      return texts->simplified;
  }
}
