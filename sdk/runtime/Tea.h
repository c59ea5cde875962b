#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

/// The TEA block cipher with 16 cycles, and the chained form that makes it a cipher for texts of
/// any length. Packet bodies and login data travel in the chained form. Keys are 16 bytes. Any
/// thread.

/// One block of 8 bytes; in and out may be the same.
void TeaEncryptECB(const char* in, const char* key, char* out);
void TeaDecryptECB(const char* in, const char* key, char* out);

/// The result has 10 to 17 bytes more than the plain text and differs from call to call. Empty when
/// the key has not 16 bytes.
std::string ulvo_symmetry_encrypt2(std::string_view plain, std::string_view key);
/// nullopt when the key is another one or the bytes are damaged.
std::optional<std::string> ulvo_symmetry_decrypt2(std::string_view cipher, std::string_view key);
