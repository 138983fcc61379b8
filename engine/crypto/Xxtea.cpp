/*
 * Encrypts and decrypts data as one XXTEA block of 32-bit words, however long it is. EncryptXxtea
 * appends the length as a last word and enciphers it too; DecryptXxtea uses that word to drop the
 * fill bytes and to detect a mismatch.
 */
#include "engine/crypto/Xxtea.h"

#include <algorithm>
#include <bit>

namespace rt {
namespace {

using Words = std::vector<uint32_t>;
// Pack and Unpack copy bytes straight into words, so the byte order of the machine shapes the
// result.
static_assert(std::endian::native == std::endian::little);

constexpr uint32_t delta = 0x9E3779B9;

// Bytes beyond `count` words are dropped, and missing ones are zero.
Words Pack(ByteView bytes, size_t count) {
  Words words(count);
  std::ranges::copy(bytes.first(std::min(bytes.size(), count * 4)), reinterpret_cast<uint8_t*>(words.data()));
  return words;
}

Bytes Unpack(const Words& words, size_t length) {
  const auto* first = reinterpret_cast<const uint8_t*>(words.data());
  return {first, first + length};
}

// What a cycle adds to the word at this position, made of its two neighbours in the ring.
uint32_t Mix(const Words& block, size_t at, uint32_t sum, const Words& key) {
  const uint32_t before = block[at == 0 ? block.size() - 1 : at - 1];
  const uint32_t after = block[at + 1 == block.size() ? 0 : at + 1];
  const uint32_t shifted = ((before >> 5) ^ (after << 2)) + ((after >> 3) ^ (before << 4));
  return shifted ^ ((sum ^ after) + (key[(at ^ (sum >> 2)) & 3] ^ before));
}

// Short blocks get more cycles: 2 words take 32, and 53 or more take 6.
uint32_t CountCycles(const Words& block) { return 6 + 52 / block.size(); }

void Encipher(Words& block, const Words& key) {
  for (uint32_t cycle = 1; cycle <= CountCycles(block); ++cycle) {
    for (size_t at = 0; at < block.size(); ++at) block[at] += Mix(block, at, cycle * delta, key);
  }
}

void Decipher(Words& block, const Words& key) {
  for (uint32_t cycle = CountCycles(block); cycle >= 1; --cycle) {
    // Undoes Encipher in exact reverse, last word first, so that Mix sees the same neighbours as
    // it did then.
    for (size_t at = block.size(); at-- > 0;) block[at] -= Mix(block, at, cycle * delta, key);
  }
}

}  // namespace

Bytes EncryptXxtea(ByteView data, ByteView key) {
  if (data.empty()) return {};
  // Rounds up and adds the length word: 5 bytes make 3 words, so at least 2 always reach Encipher.
  Words block = Pack(data, (data.size() + 3) / 4 + 1);
  block.back() = data.size();
  Encipher(block, Pack(key, 4));
  return Unpack(block, block.size() * 4);
}

std::optional<Bytes> DecryptXxtea(ByteView data, ByteView key) {
  if (data.empty()) return Bytes();
  Words block = Pack(data, (data.size() + 3) / 4);
  if (block.size() >= 2) Decipher(block, Pack(key, 4));
  const size_t length = block.back();
  // The length must fit the word count: with 3 words only 5 to 8 pass.
  if ((length + 3) / 4 != block.size() - 1) return std::nullopt;
  return Unpack(block, length);
}

}  // namespace rt
