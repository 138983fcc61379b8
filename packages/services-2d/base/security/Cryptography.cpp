#include "services-2d/base/security/Cryptography.h"

#include <map>

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/crypto/Xxtea.h"
#include "engine/host/NativeCipher.h"

namespace Kestrum::Framework::Base::Security::Cryptography {

RT_CLASS(IEncryptor, RT_GETTER(AlgorithmName));
RT_CLASS(LowLevelCryptograph, RT_BASES(Self::IEncryptor));
RT_CLASS(XxteaCryptograph, RT_BASES(Self::IEncryptor));

namespace {

// No secret: scripts are only enciphered in a build that turns that on, and such a build sets its own.
constexpr const char* kDefaultKey = "qazj";

std::map<ESecurity, rt::Ref<IEncryptor>> _ciphers;

const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  std::exchange(_ciphers, {});
  XxteaCryptograph::key = kDefaultKey;
});

}  // namespace

rt::Bytes LowLevelCryptograph::Encrypt(rt::ByteView plain) { return rt::NativeCipher::Get()->Encrypt(plain); }

std::optional<rt::Bytes> LowLevelCryptograph::Decrypt(rt::ByteView cipher) {
  return rt::NativeCipher::Get()->Decrypt(cipher);
}

std::string XxteaCryptograph::key = kDefaultKey;

rt::Bytes XxteaCryptograph::Encrypt(rt::ByteView data, rt::ByteView key) { return rt::EncryptXxtea(data, key); }

std::optional<rt::Bytes> XxteaCryptograph::Decrypt(rt::ByteView data, rt::ByteView key) {
  return rt::DecryptXxtea(data, key);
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

rt::Ref<IEncryptor> CryptographCache::GetEncryptor(ESecurity level) {
  rt::Ref<IEncryptor>& cipher = _ciphers[level];
  if (!cipher && level == ESecurity::LowLevel) cipher = rt::New<LowLevelCryptograph>();
  if (!cipher && level == ESecurity::XXtea) cipher = rt::New<XxteaCryptograph>();
  return cipher;
}

}  // namespace Kestrum::Framework::Base::Security::Cryptography
