/*
 * Computes digests through OpenSSL and two kinds of CRC-32. A Hash owns its context from
 * construction to destruction; Add feeds it, and Finish reads the digest and prepares the context
 * for the next run. The CRC functions hold no running state: the caller carries the sum.
 */
#include "engine/crypto/Hash.h"

#include <openssl/evp.h>
#include <zlib.h>

#include "engine/core/Exception.h"

namespace rt {

static const EVP_MD* Algorithm(HashKind kind) {
  // Looked up once: it costs more than hashing a short text.
  static const EVP_MD* const algorithms[] = {EVP_MD_fetch(nullptr, "MD5", nullptr),
                                             EVP_MD_fetch(nullptr, "SHA1", nullptr),
                                             EVP_MD_fetch(nullptr, "SHA256", nullptr)};
  // The array must keep the order of HashKind.
  return algorithms[static_cast<int>(kind)];
}

Hash::Hash(HashKind kind) : _kind(kind), _context(EVP_MD_CTX_new()) {
  if (!EVP_DigestInit_ex2(_context, Algorithm(kind), nullptr)) throw NotSupportedException("the hash is not available");
}
// The source is left without a context; it may then only be destroyed or assigned to.
Hash::Hash(Hash&& other) noexcept : _kind(other._kind), _context(std::exchange(other._context, nullptr)) {}
Hash& Hash::operator=(Hash&& other) noexcept {
  // The old context goes to `other`, whose destructor frees it.
  std::swap(_kind, other._kind);
  std::swap(_context, other._context);
  return *this;
}
Hash::~Hash() { EVP_MD_CTX_free(_context); }

void Hash::Add(ByteView bytes) { EVP_DigestUpdate(_context, bytes.data(), bytes.size()); }

Bytes Hash::Finish() {
  Bytes digest(EVP_MAX_MD_SIZE);
  unsigned size = 0;
  EVP_DigestFinal_ex(_context, digest.data(), &size);
  // The buffer has room for the longest digest; MD5 leaves 16 bytes, SHA-1 20 and SHA-256 32.
  digest.resize(size);
  EVP_DigestInit_ex2(_context, Algorithm(_kind), nullptr);
  return digest;
}

Bytes Hash::Of(HashKind kind, ByteView bytes) {
  Hash hash(kind);
  hash.Add(bytes);
  return hash.Finish();
}

uint32_t Crc32(ByteView bytes, uint32_t crc) { return static_cast<uint32_t>(crc32_z(crc, bytes.data(), bytes.size())); }

uint32_t Crc32Mpeg2(ByteView bytes, uint32_t crc) {
  // tables[n][b]: what byte b does to the sum when n more bytes follow it, so that eight are taken in one step.
  static const auto tables = [] {
    std::array<std::array<uint32_t, 256>, 8> t{};
    for (uint32_t b = 0; b < 256; ++b) {
      uint32_t sum = b << 24;
      // For b = 1 the set bit reaches the top after seven shifts, and the eighth leaves
      // 0x04C11DB7.
      for (int bit = 0; bit < 8; ++bit) sum = sum << 1 ^ (sum >> 31 ? 0x04C11DB7 : 0);
      t[0][b] = sum;
    }
    for (size_t n = 1; n < 8; ++n)
      for (uint32_t b = 0; b < 256; ++b) t[n][b] = t[n - 1][b] << 8 ^ t[0][t[n - 1][b] >> 24];
    return t;
  }();
  const uint8_t* at = bytes.data();
  size_t left = bytes.size();
  for (; left >= 8; at += 8, left -= 8) {
    // The sum's four bytes are mixed into the first four of data; by then it is used up, so the
    // other four index their tables directly.
    crc = tables[7][crc >> 24 ^ at[0]] ^ tables[6][(crc >> 16 & 255) ^ at[1]] ^ tables[5][(crc >> 8 & 255) ^ at[2]] ^
          tables[4][(crc & 255) ^ at[3]] ^ tables[3][at[4]] ^ tables[2][at[5]] ^ tables[1][at[6]] ^ tables[0][at[7]];
  }
  for (; left > 0; ++at, --left) crc = tables[0][crc >> 24 ^ *at] ^ crc << 8;
  return crc;
}

}  // namespace rt
