#pragma once

#include <cstdint>
#include <string>

#include "sdk/link/wire/QelData.h"
#include "sdk/link/wire/ZmfPacket.h"

class QelContext;
class QelRequest;

/// Turns one request, the application's description and the login into the frame that travels.
/// Belongs to its request; on the SDK task.
class QelRequestPacker {
 public:
  QelRequestPacker(QelRequest& request, QelContext* context);

  /// Fills the packet's body afresh, before every attempt.
  bool pack();
  /// The frame; null on failure. `rememberedHash` is the session's own: it tells whether the server
  /// knows this client from an earlier frame of the session, so that the frame need not say it all
  /// again. Only when the server allows it and over TCP.
  QelDataPtr generateRequestData(bool useSessionHash, bool sessionAllowsHash,
                                 uint32_t& rememberedHash);

  /// The next frames say who the client is, whatever the session remembers.
  void keepIdentifier() { keepIdentifier_ = true; }
  size_t frameSize() const { return frameSize_; }

  std::string b2;
  std::string b2Key;
  /// The key of the session ticket that the last frame went out with.
  std::string stKey;
  /// Travels instead of the login's token when its type is not 0.
  NEWZMF_PROTOCAL::ZmfTokenInfo presetToken;

  const NEWZMF_PROTOCAL::ZmfUpstream& upstream() const { return upstream_; }

 private:
  void packBusinessData();
  void packLogin();
  QelDataPtr buildFrame();
  bool ticketAndKey(std::string& ticket, std::string& key);

  QelRequest& request_;
  QelContext* const context_;
  NEWZMF_PROTOCAL::ZmfUpstream upstream_;
  uint32_t sessionHash_ = 0;
  bool keepIdentifier_ = false;
  size_t frameSize_ = 0;
};
