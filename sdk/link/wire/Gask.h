#pragma once

#include <string>
#include <string_view>

#include "sdk/tagged/DromErrors.h"
#include "sdk/tagged/DromInputStream.h"
#include "sdk/tagged/DromOutputStream.h"

/// Whole messages in the tagged format, with codes in place of exceptions.

namespace Gask {
inline constexpr int Ok = 0;
inline constexpr int Other = -1;
inline constexpr int NoRoom = -100;
inline constexpr int Mismatch = -101;
inline constexpr int Missing = -103;
inline constexpr int InvalidValue = -104;
}  // namespace Gask

/// The room that command bodies get.
inline constexpr size_t kCommandRoom = 4096;

/// The bytes stay as they were when it fails.
template <qelkel::Struct S>
int PackGask(const S& value, std::string& bytes, size_t room = kCommandRoom) {
  try {
    qelkel::DromOutputStream stream(room);
    stream.writeFields(value);
    bytes = std::move(stream).bytes();
    return Gask::Ok;
  } catch (const qelkel::DromNotEnoughBuff&) {
    return Gask::NoRoom;
  } catch (const qelkel::DromDecodeInvalidValue&) {
    return Gask::InvalidValue;
  } catch (const std::exception&) {
    return Gask::Other;
  }
}

/// A value that failed to read may be filled in part.
template <qelkel::Struct S>
int UnpackGask(std::string_view bytes, S& value) {
  try {
    qelkel::DromInputStream(bytes).readFields(value);
    return Gask::Ok;
  } catch (const qelkel::DromDecodeMismatch&) {
    return Gask::Mismatch;
  } catch (const qelkel::DromDecodeInvalidValue&) {
    return Gask::InvalidValue;
  } catch (const qelkel::DromDecodeRequireNotExist&) {
    return Gask::Missing;
  } catch (const std::exception&) {
    return Gask::Other;
  }
}
