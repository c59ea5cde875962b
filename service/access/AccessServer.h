#pragma once

#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "base/net/ArrivingBytes.h"
#include "sdk/link/wire/Commands.h"
#include "sdk/link/wire/QelPacketHead.h"
#include "sdk/link/wire/ZmfPacket.h"
#include "sdk/tagged/UniAttribute.h"
#include "service/account/Cloud.h"
#include "service/common/ReportFolder.h"
#include "service/tickets/Tickets.h"

namespace service {

/// What the access server knows of one connection. Whoever carries the bytes makes one for each
/// connection, or for each request when they come by HTTP.
struct AccessClient {
  bool isHttp = false;
  /// Sends what the client has not asked for; empty when that is impossible. Any thread, and it
  /// must not wait for the client. Each push has all that the earlier ones had, so the latest may
  /// take the place of one that is not under way yet.
  std::function<void(std::string)> push;

  // The server's own notes: how the client identified itself, and how pushes reach it.
  std::string phone;  // a digest
  uint32_t identityHash = 0;
  NEWZMF_PROTOCAL::ZmfTokenInfo token;
  uint64_t user = 0;
  std::string login;
  QelPacketHead pushHead;
  std::string pushKey;
};

/// Bytes to send. Neither bytes nor a close: silence.
struct AccessReply {
  std::string bytes{};
  bool closes = false;
};

/// The server at the other end of the long connection: signs clients in, answers their heartbeats,
/// hands business commands to the cloud and pushes messages. Knows packets, not sockets. Any
/// thread, one at a time for each client.
class AccessServer {
 public:
  struct Keys {
    /// 16 bytes that clients know before they sign in.
    std::string fixedKey;
    std::string ticketSecret;
  };

  AccessServer(Cloud& cloud, Keys keys);

  /// A packet becomes much larger when it is unpacked; `memory` bounds that.
  AccessReply answer(const std::shared_ptr<AccessClient>& client, std::string_view packet,
                     base::ArrivingBytes::Message* memory = nullptr);

  /// What the chat app gives to the client when the user agrees there. Signs the user in.
  std::string authorise(uint64_t user) const;

  /// The chat platform's own: a new access token for a valid refresh token, and whose a valid
  /// access token is when it goes with the open id.
  std::optional<std::string> renewAccessToken(std::string_view refreshToken) const;
  std::optional<TicketLogin> holderOf(std::string_view accessToken, std::string_view openId) const;
  /// Of a ticket for web pages, from the login server or this one.
  std::optional<TicketLogin> holderOfWebTicket(std::string_view ticket) const;
  /// Reaches the user's phones at once, or with the next heartbeat of each. Takes the place of the
  /// same message that still waits.
  void push(uint64_t user, const std::string& tag, const std::string& data);
  /// Goes to every client with its next heartbeat.
  void setConfig(const std::string& section, const std::string& name, const std::string& value);

  /// A business command that another service than the cloud answers. Before the first request.
  using Service = std::function<std::string(uint64_t user, const std::string& request)>;
  void addService(const std::string& command, Service service) {
    services_.insert_or_assign(command, std::move(service));
  }

  /// Where uploaded logs are put together, a file for each upload. Without it they are refused.
  void keepLogs(const std::filesystem::path& folder) {
    logs_.emplace(folder, ReportFolder::Limits{.largestFile = 64 << 20, .all = 1 << 30});
  }
  /// The servers that clients are to measure.
  void setTestServers(std::vector<NEWZMF_SERVICE::QelSpeedTestIpInfo> servers) {
    testServers_ = std::move(servers);
  }

 private:
  using Upstream = NEWZMF_PROTOCAL::ZmfUpstream;

  /// One request on its way through the server.
  struct Call {
    AccessClient& client;
    const QelPacketHead& head;
    const Upstream& request;
    uint64_t user = 0;
  };
  struct Result {
    int16_t code = 0;
    int16_t businessCode = 0;
    std::string message;
    std::string data;
    qelgask::UniAttribute extra;
    bool isAnswered = true;
  };
  using Handler = Result (AccessServer::*)(const Call&);

  static const std::map<std::string, Handler, std::less<>>& commands();

  /// nullopt for a packet that nobody can read.
  std::optional<std::string> keyFor(const QelPacketHead& head) const;
  /// The holder is that of the packet's ticket, if it has a good one.
  Result handle(AccessClient& client, const QelPacketHead& head, Upstream& request,
                const std::optional<Tickets::Holder>& holder);
  /// Takes over or fills in what identifies the client. False when we don't know it any more.
  bool identify(AccessClient& client, Upstream& request);
  /// The code that refuses the sender; 0 and the user when it may go on.
  int16_t authenticate(Call& call, const std::optional<Tickets::Holder>& holder) const;

  Result handshake(const Call& call);
  Result heartbeat(const Call& call);
  Result business(const Call& call);
  Result login(const Call& call);
  Result loginWithoutAccount(const Call& call);
  Result getUid(const Call& call);
  Result getAnonymousUid(const Call& call);
  Result getWid(const Call& call);
  Result getToken(const Call& call);
  Result getWebTicket(const Call& call);
  Result registerPush(const Call& call);
  Result acknowledgePush(const Call& call);
  Result listTestServers(const Call& call);
  Result keepLog(const Call& call);
  Result logOff(const Call& call);
  Result agree(const Call& call);

  /// A code signs in once. The same sender may ask again, as its response may have been lost.
  std::optional<Tickets::Holder> redeem(const std::string& code, const Call& call);

  /// Of an access token or a refresh token.
  std::optional<Tickets::Holder> ownerOf(std::string_view token) const;
  NEWZMF_SERVICE::QelCmdLoginRsp newB2(const TicketLogin& login) const;
  void addConfig(const Call& call, Result& result);
  /// The client hears pushes for the ticket's holder from now on.
  void listen(const std::shared_ptr<AccessClient>& client, const QelPacketHead& head,
              const std::string& key, const TicketLogin& login);
  void leaveEndedLogins(uint64_t user);
  /// What the phone has not acknowledged yet.
  std::string waitingPushes(uint64_t user, const std::string& phone) const;

  static std::string pack(const Call& call, Result result, const std::string& key);

  Cloud& cloud_;
  const std::string fixedKey_;
  const Tickets tickets_;
  std::map<std::string, Service> services_;
  std::optional<ReportFolder> logs_;
  std::mutex logMutex_;
  std::vector<NEWZMF_SERVICE::QelSpeedTestIpInfo> testServers_;

  mutable std::mutex mutex_;
  std::map<std::string, std::map<std::string, std::string>> config_;
  struct Pushes {
    std::vector<NEWPUSHAPI::STMsg> waiting;  // until all phones have them
    std::map<std::string, uint32_t> taken;   // what each phone has acknowledged, by its time
    uint32_t lastTime = 0;                   // clients skip what is not newer than what they had
  };
  std::map<uint64_t, Pushes> pushes_;
  std::vector<std::weak_ptr<AccessClient>> listeners_;  // the latest last
};

}  // namespace service
