#pragma once

#include <string>

#include "base/net/HttpServer.h"
#include "service/access/AccessServer.h"
#include "service/content/Content.h"

namespace service {

class LoginServer;

/// What people and tests may ask of a running cloud besides its protocols: misbehave, tell what was
/// asked, push something, and agree to a sign-in in place of a partner app. Posts to "/control/..."
/// with the key from the deployment settings in the header "X-Control-Key".
///
///   authorise?user=700100                            an authorisation code
///   password-ticket?user=700100                      what the messenger hands over, in base64
///   fault?kind=late&value=500&times=2&command=2201   of the long connection
///   content-fault?kind=cutOff&value=1000&target=/content
///   login-fault?kind=code&value=10&times=2           silent, close, damaged or a reply code
///   push?user=700100&tag=news                        the body is the message
///   release?version=400&name=4.0&forced=1            offers an upgrade; the body tells what is new
///   requests?command=2201                            how many came
///   calm                                             forgets all faults and requests
class Control {
 public:
  Control(Cloud& cloud, AccessServer& access, Content& content, LoginServer& login,
          std::string key);

  base::HttpResponse answer(const base::HttpRequest& request);

 private:
  base::HttpResponse addFault(const base::HttpRequest& request);
  base::HttpResponse addContentFault(const base::HttpRequest& request);
  base::HttpResponse addLoginFault(const base::HttpRequest& request);

  Cloud& cloud_;
  AccessServer& access_;
  Content& content_;
  LoginServer& login_;
  const std::string key_;
};

}  // namespace service
