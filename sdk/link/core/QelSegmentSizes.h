#pragma once

/// Hears how business exchanges end, and chooses the size of TCP segments by it. QelMMSManager
/// implements it.
class QelSegmentSizes {
 public:
  virtual ~QelSegmentSizes() = default;
  virtual void success() = 0;
  virtual void fail() = 0;
  /// The network is another one.
  virtual void reset() = 0;

  /// Only Wi-Fi needs the care.
  virtual bool isEnvReady() const = 0;
  virtual int getMMS() const = 0;
};
