/*
 * Turns the box that a download has filled into the type a caller wants. Bytes and text convert
 * into each other, pictures are decoded from bytes when needed, and audio has to be in the box as
 * a clip already.
 */
#include "services/zqv/dl/common/DownloadResult.h"

#include "engine/audio/AudioClip.h"
#include "engine/core/Exception.h"
#include "engine/graphics/Texture2D.h"

namespace ZQV::Impl::DL::DownloadResult {

using Bytes = std::vector<uint8_t>;

std::optional<Bytes> ToBytes(const rt::Box& raw) {
  if (raw.IsEmpty()) return {};
  if (auto bytes = raw.TryGet<Bytes>()) return *bytes;
  // Copies the characters one to one, without any change of encoding.
  if (auto text = raw.TryGet<std::string>()) return Bytes(text->begin(), text->end());
  throw rt::NotSupportedException("ResultRaw");
}

std::optional<std::string> ToString(const rt::Box& raw) {
  if (raw.IsEmpty()) return {};
  if (auto text = raw.TryGet<std::string>()) return *text;
  if (auto bytes = raw.TryGet<Bytes>()) return std::string(bytes->begin(), bytes->end());
  throw rt::NotSupportedException("ResultRaw");
}

rt::Ref<rt::Texture2D> ToTexture(const rt::Box& raw, const std::string& name, bool nonReadable) {
  if (raw.IsEmpty()) return nullptr;
  // A finished texture is handed out as it is, so name and nonReadable have no effect on it.
  if (raw.Is<rt::Texture2D>()) return raw.Get<rt::Ref<rt::Texture2D>>();
  auto bytes = raw.TryGet<Bytes>();
  if (!bytes) throw rt::NotSupportedException("ResultRaw");
  // The size of one pixel is only a placeholder until LoadImage has decoded the picture.
  auto texture = rt::New<rt::Texture2D>(1, 1);
  texture->SetName(name);
  return texture->LoadImage(*bytes, nonReadable) ? texture : nullptr;
}

rt::Ref<rt::AudioClip> ToAudio(const rt::Box& raw) {
  if (raw.IsEmpty()) return nullptr;
  if (raw.Is<rt::AudioClip>()) return raw.Get<rt::Ref<rt::AudioClip>>();
  throw rt::NotSupportedException("ResultRaw");
}

rt::Ref<rt::Texture2D> MakeTexture(const Bytes& bytes, const std::string& name) {
  auto texture = rt::New<rt::Texture2D>(1, 1);
  texture->SetName(name);
  // The result is not looked at, so the caller gets a texture in either case, where ToTexture
  // would return null.
  texture->LoadImage(bytes, true);
  return texture;
}

}  // namespace ZQV::Impl::DL::DownloadResult
