#pragma once

#include <string>

/// What the link's own commands are called, and the names under which events are reported. Some
/// differ by kind of login; these are those of most.
struct QelCommandNames {
  std::string handshakeCommand = "qel.handshake";
  std::string heartbeatCommand = "qel.heartbeat";
  std::string logoffCommand = "qel.logoff";
  std::string registerCommand = "qel.push.register";
  std::string gettestipCommand = "qel.gettestip";
  std::string speedtestCommand = "qel.speed4test";
  std::string pushrspCommand = "qel.pushrsp";
  std::string reportlogCommand = "qel.reportlog";
  std::string getTokenCmd = "qel.gettoken";

  std::string authexLogCmd = "qel.internal.login.ah";
  std::string b2LoginLogCmd = "qel.internal.login.b2";
  std::string connectLogCmd = "qel.internal.connect";
  std::string connectBgLogCmd = "qel.internal.connect.bg";
  std::string connectFirstLogCmd = "qel.internal.connect.first";
  std::string dnsLogCmd = "qel.internal.dnsresolve";
  std::string handshakeLogCmd = "qel.internal.handshake";
  std::string handshakeBgLogCmd = "qel.internal.handshake.bg";
  std::string heartbeatLogCmd = "qel.internal.heartbeat";
  std::string sessionLogCmd = "qel.internal.session";
  std::string sessionBgLogCmd = "qel.internal.session.bg";
  std::string openSessionLogCmd = "qel.internal.opensession";
  std::string openSessionBgLogCmd = "qel.internal.opensession.bg";
  std::string notReachableLogCmd = "qel.internal.opensession.nr";
  std::string noRouteToHostLogCmd = "qel.internal.opensession.noroute";
  std::string openSessionTimeLogCmd = "qel.internal.opensession.time";
  std::string sessionMonitorLogCmd = "qel.internal.sessionMonitor";
  std::string timeoutReconnectLogCmd = "qel.internal.timeoutreconnect";
  std::string threadExceptionLogCmd = "qel.internal.threadexception";
  std::string socketMMSLogCmd = "qel.internal.socketmms";
  std::string reportLogLogCmd = "qel.internal.reportLog";
  std::string b2NoUinLoginLogCmd = "qel.internal.loginnouin";
  std::string getUidLogCmd = "qel.internal.getuid";
  std::string getAnonymousUidLogCmd = "qel.internal.getanonymousuid";
  std::string wifiAuthLogCmd = "qel.wifi.auth";
};
