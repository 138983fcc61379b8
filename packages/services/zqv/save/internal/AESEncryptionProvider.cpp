#include "services/zqv/save/internal/AESEncryptionProvider.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "engine/crypto/Cipher.h"
#include "engine/crypto/Hash.h"
#include "engine/device/AndroidDevice.h"

namespace ZQV::Impl::Save {

RT_CLASS(AESEncryptionProvider, RT_BASES(ZQV::Save::IEncryptionProvider));

namespace {

// The file: head, filler with the generation in it, reversed vector, filler, ciphertext.
constexpr std::string_view head = "zqvd";
constexpr size_t GENERATION_INDEX = 41;
constexpr uint8_t GENERATION = 0;
constexpr size_t kVectorAt = 48;
constexpr size_t kVectorSize = 16;
constexpr size_t kTextAt = 72;
constexpr int HASH_ITERATION_COUNT = 486;
constexpr size_t kKeySize = 32;

rt::Box InstallationSetting(const char* name) {
  const auto& metaData = rt::AndroidDevice::Get().metaData;
  return metaData && metaData->contains(name) ? metaData->at(name) : rt::Box();
}

rt::Bytes SaltBytes(const std::string& salt) {
  uint32_t multiplier = static_cast<uint32_t>(InstallationSetting("SaveSaltMultiplier").GetOr(0));
  if (multiplier == 0) throw rt::InvalidOperationException("The installation has no SaveSaltMultiplier");
  uint64_t product = uint64_t(rt::Crc32Mpeg2(salt)) * multiplier;
  rt::Bytes bytes;
  for (int i = 0; i < 8; ++i) bytes.push_back(static_cast<uint8_t>(product >> (8 * i)));
  return bytes;
}

}  // namespace

AESEncryptionProvider::AESEncryptionProvider(rt::Bytes customKey, const std::string& salt)
    : _key(std::move(customKey)) {
  if (_key.empty()) _key = rt::FromBase64(InstallationSetting("SaveDefaultKey").GetOr(std::string()));
  if (!salt.empty()) _key = rt::DeriveKey(GetKey(), SaltBytes(salt), HASH_ITERATION_COUNT, kKeySize);
}

// An installation without a key can still use plain saves.
const rt::Bytes& AESEncryptionProvider::GetKey() const {
  if (_key.empty()) throw rt::InvalidOperationException("The installation has no SaveDefaultKey");
  return _key;
}

bool AESEncryptionProvider::IsEncrypted(const rt::Ref<rt::Stream>& stream) {
  if (stream->GetLength() < int64_t(kTextAt)) return false;
  char start[head.size()];
  stream->SetPosition(0);
  stream->ReadExactly({reinterpret_cast<uint8_t*>(start), head.size()});
  stream->SetPosition(0);
  return std::string_view(start, head.size()) == head;
}

void AESEncryptionProvider::Encrypt(const rt::Ref<rt::Stream>& stream, const std::string& data) {
  rt::Bytes file = rt::RandomBytes(kTextAt);
  std::ranges::copy(head, file.begin());
  file[GENERATION_INDEX] = GENERATION;
  rt::Bytes vector = rt::RandomBytes(kVectorSize);
  std::ranges::reverse_copy(vector, file.begin() + kVectorAt);
  rt::Bytes text = rt::EncryptAes(data, GetKey(), vector);
  file.insert(file.end(), text.begin(), text.end());
  stream->SetPosition(0);
  stream->SetLength(0);
  stream->Write(file);
  stream->Close();
}

std::string AESEncryptionProvider::Decrypt(const rt::Ref<rt::Stream>& stream) {
  stream->SetPosition(0);
  rt::Bytes file = stream->ReadToEnd();
  stream->Close();
  if (file.size() < kTextAt) throw rt::InvalidDataException("The encrypted file is too short");
  rt::Bytes vector(file.begin() + kVectorAt, file.begin() + kVectorAt + kVectorSize);
  std::ranges::reverse(vector);
  rt::Bytes text = rt::DecryptAes({file.data() + kTextAt, file.size() - kTextAt}, GetKey(), vector);
  return rt::DecodeText(text);
}

}  // namespace ZQV::Impl::Save
