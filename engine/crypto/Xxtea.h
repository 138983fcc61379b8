#pragma once
#include <optional>

#include "engine/crypto/Bytes.h"

namespace rt {

// XXTEA over the data followed by its length. The key is cut or padded with zeros to 16 bytes. Empty data stays empty.
Bytes EncryptXxtea(ByteView data, ByteView key);
// Returns none when the length inside does not fit the data, as with a wrong key.
std::optional<Bytes> DecryptXxtea(ByteView data, ByteView key);

}  // namespace rt
