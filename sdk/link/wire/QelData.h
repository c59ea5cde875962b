#pragma once

#include <cstdint>
#include <memory>
#include <string>

/// One frame on its way between a connection and the request it belongs to, or what became of a
/// frame that was written. Filled by the connection; lives on the SDK task.
struct QelData {
  /// The frame's bytes; the business bytes once a request hands it to the application. Empty when
  /// this only tells what became of a written frame.
  std::string data;
  /// The frame's length, or that of the written frame.
  uint32_t dataLen = 0;
  int64_t seqNo = 0;
  /// 0, the system's number of a failed write, -621 or -622.
  int32_t errCode = 0;
  /// The session manager sets it when the frame came on the current session.
  bool isCurrentSession = false;
  /// How long the response took to arrive, from its first byte to its last.
  uint32_t timeCost = 0;
  std::string localIp;
  uint16_t localPort = 0;
  std::string serverIp;
  uint16_t serverPort = 0;

  /// The last piece of a response in pieces.
  bool isFinish = false;
  /// Belongs to a response in pieces: the announcing frame and each piece.
  bool isTlvMode = false;
  /// Number of the piece, from 1.
  int32_t tlvIndex = 0;
  /// A piece rather than a frame with a head of its own.
  bool isTlvBody = false;
};

using QelDataPtr = std::shared_ptr<QelData>;
