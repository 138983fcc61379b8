#pragma once
#include "engine/core/Exception.h"
#include "engine/crypto/Bytes.h"

namespace rt {

// A key or vector of a wrong length, or data that does not belong to the key.
RT_EXCEPTION(CryptographicException, Exception);

// AES in CBC mode with PKCS#7 padding. The key has 16, 24 or 32 bytes, the vector 16.
Bytes EncryptAes(ByteView data, ByteView key, ByteView vector);
Bytes DecryptAes(ByteView data, ByteView key, ByteView vector);

// Unpredictable bytes, for keys and vectors.
Bytes RandomBytes(size_t count);

// PBKDF2 with HMAC-SHA1.
Bytes DeriveKey(ByteView password, ByteView salt, int iterations, size_t length);

}  // namespace rt
