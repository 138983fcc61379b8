#include "services-2d/prefs/Encryptor.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/crypto/Cipher.h"
#include "engine/device/AndroidDevice.h"

namespace Kestrum::Prefs {

RT_CLASS(IEncryptor);
RT_CLASS(DefaultEncryptor, RT_BASES(IEncryptor));
RT_CLASS(LowLevelEncryptor, RT_BASES(IEncryptor));

namespace {

constexpr const char* kIv = "Pq3vLk8sWz2mRt6y";
constexpr const char* kKey = "Jd7nBx4cHf9gTk1w";

const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  DefaultEncryptor::DEFAULT_IV = kIv;
  DefaultEncryptor::DEFAULT_KEY = kKey;
});

// The app's manifest brings its own. An app that has none is an older one.
rt::Bytes ReadSetting(const char* name, const std::string& defaultValue) {
  const auto& manifest = rt::AndroidDevice::Get().metaData;
  if (manifest && manifest->contains(name)) return rt::FromBase64(manifest->at(name).GetOr(std::string()));
  return {defaultValue.begin(), defaultValue.end()};
}

}  // namespace

std::string DefaultEncryptor::DEFAULT_IV = kIv;
std::string DefaultEncryptor::DEFAULT_KEY = kKey;

DefaultEncryptor::DefaultEncryptor(std::optional<rt::Bytes> givenKey, std::optional<rt::Bytes> givenIv)
    : key(givenKey ? *givenKey : ReadSetting("PreferencesKey", DEFAULT_KEY)),
      iv(givenIv ? *givenIv : ReadSetting("PreferencesVector", DEFAULT_IV)) {
  if (iv.size() != IV_SIZE) throw rt::ArgumentException("The 'IV' must be 16byte!");
  if (key.size() != 16 && key.size() != 24 && key.size() != 32)
    throw rt::ArgumentException("The 'Key' must be 16byte 24byte or 32byte!");
}

rt::Bytes DefaultEncryptor::Encode(rt::ByteView plain) { return rt::EncryptAes(plain, key, iv); }

rt::Bytes DefaultEncryptor::Decode(rt::ByteView cipher) { return rt::DecryptAes(cipher, key, iv); }

}  // namespace Kestrum::Prefs
