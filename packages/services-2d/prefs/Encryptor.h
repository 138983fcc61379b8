#pragma once
#include "services-2d/base/security/Cryptography.h"

namespace Kestrum::Prefs {

class IEncryptor : public rt::Interface {
 public:
  RT_INTERFACE(IEncryptor)
  virtual rt::Bytes Encode(rt::ByteView plain) = 0;
  // Throws CryptographicException for bytes that do not belong to the key.
  virtual rt::Bytes Decode(rt::ByteView cipher) = 0;
};

// AES in CBC mode with one key and one vector, both of which are part of the stored format.
class DefaultEncryptor : public rt::Object, public IEncryptor {
  RT_OBJECT(DefaultEncryptor)
  static constexpr size_t IV_SIZE = 16;
  // For encryptors that are given none, in an app whose manifest has no "PreferencesKey" and "PreferencesVector" (in
  // Base64). An app that changes them does so before its first store is made.
  static std::string DEFAULT_IV;
  static std::string DEFAULT_KEY;

  // Throws ArgumentException unless the vector has 16 bytes and the key 16, 24 or 32.
  explicit DefaultEncryptor(std::optional<rt::Bytes> key = {}, std::optional<rt::Bytes> iv = {});
  rt::Bytes Encode(rt::ByteView plain) override;
  rt::Bytes Decode(rt::ByteView cipher) override;

 private:
  const rt::Bytes key;
  const rt::Bytes iv;
};

// The cipher of the app's native library.
class LowLevelEncryptor : public rt::Object, public IEncryptor {
  RT_OBJECT(LowLevelEncryptor)
  rt::Bytes Encode(rt::ByteView plain) override { return cryptograph->Encrypt(plain); }
  rt::Bytes Decode(rt::ByteView cipher) override { return cryptograph->Decrypt(cipher).value(); }

 private:
  using Cryptograph = Framework::Base::Security::Cryptography::LowLevelCryptograph;
  const rt::Ref<Cryptograph> cryptograph = rt::New<Cryptograph>();
};

}  // namespace Kestrum::Prefs
