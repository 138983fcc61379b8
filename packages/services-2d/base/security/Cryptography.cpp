#include "services-2d/base/security/Cryptography.h"

#include <bit>
#include <map>

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/host/NativeCipher.h"

RT_CLASS(Kestrum::Framework::Base::Security::Cryptography::IEncryptor, RT_GETTER(AlgorithmName));
RT_CLASS(Kestrum::Framework::Base::Security::Cryptography::IDecryptor, RT_GETTER(AlgorithmName));
RT_CLASS(Kestrum::Framework::Base::Security::Cryptography::LowLevelCryptograph,
         RT_BASES(Self::IDecryptor, Self::IEncryptor));
RT_CLASS(Kestrum::Framework::Base::Security::Cryptography::XxteaCryptograph,
         RT_BASES(Self::IDecryptor, Self::IEncryptor));

namespace Kestrum::Framework::Base::Security::Cryptography {
namespace {

using Words = std::vector<uint32_t>;
static_assert(std::endian::native == std::endian::little);

constexpr uint32_t delta = 0x9E3779B9;
constexpr const char* kDefaultKey = "qazj";

// Bytes beyond `count` words are dropped, and missing ones are zero.
Words Pack(rt::ByteView bytes, size_t count) {
  Words words(count);
  std::ranges::copy(bytes.first(std::min(bytes.size(), count * 4)), reinterpret_cast<uint8_t*>(words.data()));
  return words;
}

rt::Bytes Unpack(const Words& words, size_t length) {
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

uint32_t CountCycles(const Words& block) { return 6 + 52 / block.size(); }

void Encipher(Words& block, const Words& key) {
  for (uint32_t cycle = 1; cycle <= CountCycles(block); ++cycle) {
    for (size_t at = 0; at < block.size(); ++at) block[at] += Mix(block, at, cycle * delta, key);
  }
}

void Decipher(Words& block, const Words& key) {
  for (uint32_t cycle = CountCycles(block); cycle >= 1; --cycle) {
    for (size_t at = block.size(); at-- > 0;) block[at] -= Mix(block, at, cycle * delta, key);
  }
}

std::map<ESecurity, rt::Ref<IEncryptor>> _encryptors;
std::map<ESecurity, rt::Ref<IDecryptor>> _decryptors;

template <class T>
rt::Ref<T> GetOrMake(std::map<ESecurity, rt::Ref<T>>& cache, ESecurity level) {
  rt::Ref<T>& cipher = cache[level];
  if (!cipher && level == ESecurity::LowLevel) cipher = rt::New<LowLevelCryptograph>();
  if (!cipher && level == ESecurity::XXtea) cipher = rt::New<XxteaCryptograph>();
  return cipher;
}

const rt::StateReset reset([] {
  _encryptors.clear();
  _decryptors.clear();
  XxteaCryptograph::key = kDefaultKey;
});

}  // namespace

rt::Bytes LowLevelCryptograph::Encrypt(rt::ByteView plain) { return rt::NativeCipher::Get()->Encrypt(plain); }

std::optional<rt::Bytes> LowLevelCryptograph::Decrypt(rt::ByteView cipher) {
  return rt::NativeCipher::Get()->Decrypt(cipher);
}

std::string XxteaCryptograph::key = kDefaultKey;

rt::Bytes XxteaCryptograph::Encrypt(rt::ByteView data, rt::ByteView key) {
  if (data.empty()) return {};
  Words block = Pack(data, (data.size() + 3) / 4 + 1);
  block.back() = data.size();
  Encipher(block, Pack(key, 4));
  return Unpack(block, block.size() * 4);
}

std::optional<rt::Bytes> XxteaCryptograph::Decrypt(rt::ByteView data, rt::ByteView key) {
  if (data.empty()) return rt::Bytes();
  Words block = Pack(data, (data.size() + 3) / 4);
  if (block.size() >= 2) Decipher(block, Pack(key, 4));
  const size_t length = block.back();
  if ((length + 3) / 4 != block.size() - 1) return std::nullopt;
  return Unpack(block, length);
}

std::string XxteaCryptograph::EncryptToBase64String(rt::ByteView data, rt::ByteView key) {
  return rt::ToBase64(Encrypt(data, key));
}

std::optional<rt::Bytes> XxteaCryptograph::DecryptBase64String(std::string_view data, rt::ByteView key) {
  return Decrypt(rt::FromBase64(data), key);
}

std::string XxteaCryptograph::DecryptToString(rt::ByteView data, rt::ByteView key) {
  const std::optional<rt::Bytes> plain = Decrypt(data, key);
  if (!plain) throw rt::ArgumentNullException("bytes");
  // Bytes that are no UTF-8 become replacement characters.
  std::string text;
  const char* at = reinterpret_cast<const char*>(plain->data());
  for (const char* end = at + plain->size(); at != end;) rt::AppendCharacter(text, rt::NextCharacter(at, end));
  return text;
}

std::string XxteaCryptograph::DecryptBase64StringToString(std::string_view data, rt::ByteView key) {
  return DecryptToString(rt::FromBase64(data), key);
}

rt::Ref<IEncryptor> CryptographCache::GetEncryptor(ESecurity level) { return GetOrMake(_encryptors, level); }

rt::Ref<IDecryptor> CryptographCache::GetDecryptor(ESecurity level) { return GetOrMake(_decryptors, level); }

}  // namespace Kestrum::Framework::Base::Security::Cryptography
