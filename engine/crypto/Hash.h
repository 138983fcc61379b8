#pragma once
#include "engine/crypto/Bytes.h"

struct evp_md_ctx_st;

namespace rt {

enum class HashKind { Md5, Sha1, Sha256 };

// A digest of bytes that arrive piece by piece.
//
//   rt::Hash hash(rt::HashKind::Md5);  hash.Add(block);  ...  rt::ToHex(hash.Finish())
class Hash {
 public:
  explicit Hash(HashKind kind);
  Hash(Hash&& other) noexcept;
  Hash& operator=(Hash&& other) noexcept;
  ~Hash();

  void Add(ByteView bytes);
  // The digest of all bytes so far; the next ones start afresh.
  Bytes Finish();

  static Bytes Of(HashKind kind, ByteView bytes);

 private:
  HashKind _kind;
  evp_md_ctx_st* _context;
};

// The checksum of zip and gzip. Pass the last result to go on.
uint32_t Crc32(ByteView bytes, uint32_t crc = 0);
// CRC-32/MPEG-2: not reflected, not inverted at the end.
uint32_t Crc32Mpeg2(ByteView bytes, uint32_t crc = 0xFFFFFFFF);

}  // namespace rt
