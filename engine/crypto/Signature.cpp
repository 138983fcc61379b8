/*
 * Checks an Ed25519 signature over a whole message through OpenSSL.
 */
#include "engine/crypto/Signature.h"

#include <openssl/evp.h>

#include <memory>

namespace rt {

bool IsSigned(ByteView bytes, ByteView signature, ByteView publicKey) {
  const std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(
      EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, publicKey.data(), publicKey.size()), &EVP_PKEY_free);
  const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context(EVP_MD_CTX_new(), &EVP_MD_CTX_free);
  // A key that cannot be loaded is null and ends the test. No digest is named, since Ed25519 does
  // its own hashing.
  return key && EVP_DigestVerifyInit(context.get(), nullptr, nullptr, nullptr, key.get()) == 1 &&
         EVP_DigestVerify(context.get(), signature.data(), signature.size(), bytes.data(), bytes.size()) == 1;
}

}  // namespace rt
