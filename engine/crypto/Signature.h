#pragma once
#include "engine/crypto/Bytes.h"

namespace rt {

// Tells whether the bytes were signed with the private half of an Ed25519 key. The public half has 32 bytes, and a
// signature 64; anything else gives false.
//
//   openssl pkeyutl -sign -rawin -inkey key.pem -in list.txt -out list.txt.sig
bool IsSigned(ByteView bytes, ByteView signature, ByteView publicKey);

}  // namespace rt
