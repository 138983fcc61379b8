/*
 * Encrypts and decrypts with AES through OpenSSL, and makes random bytes and keys from passwords.
 * Both directions share RunAes, which differs only in the flag it hands to the library. Failures
 * surface as CryptographicException, so a returned result is complete.
 */
#include "engine/crypto/Cipher.h"

#include <openssl/evp.h>
#include <openssl/rand.h>

namespace rt {

static Bytes RunAes(bool encrypt, ByteView data, ByteView key, ByteView vector) {
  // Fetched on the first call and kept for the life of the process.
  static EVP_CIPHER* const ciphers[] = {EVP_CIPHER_fetch(nullptr, "AES-128-CBC", nullptr),
                                        EVP_CIPHER_fetch(nullptr, "AES-192-CBC", nullptr),
                                        EVP_CIPHER_fetch(nullptr, "AES-256-CBC", nullptr)};
  if (key.size() != 16 && key.size() != 24 && key.size() != 32)
    throw CryptographicException("the key must have 16, 24 or 32 bytes");
  if (vector.size() != 16) throw CryptographicException("the initialisation vector must have 16 bytes");

  std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(EVP_CIPHER_CTX_new(), &EVP_CIPHER_CTX_free);
  // Padding adds 1 to 16 bytes: 16 bytes of data encrypt to 32, and empty data to 16.
  Bytes result(data.size() + 16);
  size_t size = 0;
  int written = 0;
  bool good =
      EVP_CipherInit_ex2(context.get(), ciphers[key.size() / 8 - 2], key.data(), vector.data(), encrypt, nullptr);
  // The library counts in int.
  for (size_t from = 0; good && from < data.size();) {
    int count = static_cast<int>(std::min<size_t>(data.size() - from, 1 << 30));
    good = EVP_CipherUpdate(context.get(), result.data() + size, &written, data.data() + from, count);
    from += count;
    size += written;
  }
  // Writes the last block when encrypting; when decrypting, checks the padding and strips it.
  good = good && EVP_CipherFinal_ex(context.get(), result.data() + size, &written);
  if (!good) throw CryptographicException("the data is damaged or belongs to another key");
  result.resize(size + written);
  return result;
}
Bytes EncryptAes(ByteView data, ByteView key, ByteView vector) { return RunAes(true, data, key, vector); }
Bytes DecryptAes(ByteView data, ByteView key, ByteView vector) { return RunAes(false, data, key, vector); }

Bytes RandomBytes(size_t count) {
  Bytes bytes(count);
  // The buffer starts as zeros, so an ignored failure could pass them off as random.
  if (RAND_bytes(bytes.data(), static_cast<int>(count)) != 1) throw CryptographicException("no random bytes to be had");
  return bytes;
}

// The same inputs give the same key, so changing the hash or `iterations` makes data encrypted
// under the old key unreadable.
Bytes DeriveKey(ByteView password, ByteView salt, int iterations, size_t length) {
  Bytes key(length);
  int good =
      PKCS5_PBKDF2_HMAC(reinterpret_cast<const char*>(password.data()), static_cast<int>(password.size()), salt.data(),
                        static_cast<int>(salt.size()), iterations, EVP_sha1(), static_cast<int>(length), key.data());
  if (!good) throw CryptographicException("the key cannot be derived");
  return key;
}

}  // namespace rt
