#pragma once
#include <optional>

#include "engine/core/Enum.h"
#include "engine/crypto/Bytes.h"

namespace Kestrum::Framework::Base::Security {

// Which cipher guards a script.
enum class ESecurity : int32_t { None = 0, LowLevel = 1, XXtea = 2 };
RT_ENUM(ESecurity, None, LowLevel, XXtea)

namespace Cryptography {

class IEncryptor : public rt::Interface {
 public:
  RT_INTERFACE(IEncryptor)
  virtual std::string GetAlgorithmName() const = 0;
  virtual rt::Bytes Encrypt(rt::ByteView plain) = 0;
  // Data that the cipher did not make gives none, or a CryptographicException.
  virtual std::optional<rt::Bytes> Decrypt(rt::ByteView cipher) = 0;
};
using IDecryptor = IEncryptor;

// The cipher of the app's native library, whose key nobody else knows. It throws when the library reports a failure.
class LowLevelCryptograph : public rt::Object, public IEncryptor {
  RT_OBJECT(LowLevelCryptograph)
  std::string GetAlgorithmName() const override { return "LowLevel"; }
  rt::Bytes Encrypt(rt::ByteView plain) override;
  std::optional<rt::Bytes> Decrypt(rt::ByteView cipher) override;
};

// The cipher of engine/crypto/Xxtea.h. Data and keys are bytes or UTF-8 text. Lua's loaders call it XXTEA.
class XxteaCryptograph : public rt::Object, public IEncryptor {
  RT_OBJECT(XxteaCryptograph)
  static constexpr uint32_t delta = 0x9E3779B9;
  // The setting that the forms without a key use.
  static std::string key;

  std::string GetAlgorithmName() const override { return "Xxtea"; }
  rt::Bytes Encrypt(rt::ByteView plain) override { return Encrypt(plain, key); }
  std::optional<rt::Bytes> Decrypt(rt::ByteView cipher) override { return Decrypt(cipher, key); }

  static rt::Bytes Encrypt(rt::ByteView data, rt::ByteView key);
  static std::string EncryptToBase64String(rt::ByteView data, rt::ByteView key);
  // These return none when the length inside does not fit the data, as with a wrong key.
  static std::optional<rt::Bytes> Decrypt(rt::ByteView data, rt::ByteView key);
  static std::optional<rt::Bytes> DecryptBase64String(std::string_view data, rt::ByteView key);
  // These throw ArgumentNullException then.
  static std::string DecryptToString(rt::ByteView data, rt::ByteView key);
  static std::string DecryptBase64StringToString(std::string_view data, rt::ByteView key);
};

// Hands out one cipher per level, and none for a level without one. Main thread only.
class CryptographCache {
 public:
  static rt::Ref<IEncryptor> GetEncryptor(ESecurity level);
  static rt::Ref<IDecryptor> GetDecryptor(ESecurity level) { return GetEncryptor(level); }
};

}  // namespace Cryptography
}  // namespace Kestrum::Framework::Base::Security
