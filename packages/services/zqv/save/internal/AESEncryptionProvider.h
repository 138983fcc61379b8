#pragma once
#include "engine/crypto/Bytes.h"
#include "services/zqv/save/Save.h"

namespace ZQV::Impl::Save {

// Encrypts save files with AES-256. Without a key of the caller's it takes that of the installation: the entries
// "SaveDefaultKey" (32 bytes in Base64) and "SaveSaltMultiplier" of the app's manifest data. Files can only be read
// with the key that wrote them.
class AESEncryptionProvider : public rt::Object, public ::ZQV::Save::IEncryptionProvider {
  RT_OBJECT(AESEncryptionProvider)
  explicit AESEncryptionProvider(rt::Bytes customKey = {}, const std::string& salt = {});

  bool IsEncrypted(const rt::Ref<rt::Stream>& stream) override;
  void Encrypt(const rt::Ref<rt::Stream>& stream, const std::string& data) override;
  // A CryptographicException for another key's files and for damaged ones.
  std::string Decrypt(const rt::Ref<rt::Stream>& stream) override;

 private:
  const rt::Bytes& GetKey() const;
  rt::Bytes _key;
};

}  // namespace ZQV::Impl::Save
