#pragma once

#include <stdexcept>

/// What goes wrong while tagged bytes are written or read. The texts are part of the format.
namespace qelkel {

struct DromException : std::runtime_error {
  using std::runtime_error::runtime_error;
};
/// The bytes end too early, or nest too deep.
struct DromDecodeException : DromException {
  using DromException::DromException;
};
/// A field has another type than was asked for.
struct DromDecodeMismatch : DromDecodeException {
  using DromDecodeException::DromDecodeException;
};
struct DromDecodeRequireNotExist : DromDecodeException {
  using DromDecodeException::DromDecodeException;
};
/// A negative count, or a text over the limit.
struct DromDecodeInvalidValue : DromDecodeException {
  using DromDecodeException::DromDecodeException;
};
/// The room given to the writer is full.
struct DromNotEnoughBuff : DromException {
  using DromException::DromException;
};

}  // namespace qelkel
