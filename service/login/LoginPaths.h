#pragma once

namespace service {

/// Where the login service answers posts.
constexpr const char* kLoginProxyPath = "/cgi-bin/authex_proxy_login";
constexpr const char* kLoginLogPath = "/cgi-bin/authex_proxy_log";
constexpr const char* kNoticePath = "/msg";
constexpr const char* kPasswordResetPath = "/password/reset-account";
constexpr const char* kSeparatePasswordResetPath = "/password/reset";
/// Only ever part of the text of a QR code.
constexpr const char* kQrPath = "/qr";

}  // namespace service
