#pragma once

/// Hears how business exchanges end, to choose the size of TCP segments. QelMMSManager implements
/// it.
class QelSegmentSizes {
 public:
  virtual ~QelSegmentSizes() = default;
  virtual void success() = 0;
  virtual void fail() = 0;
};
