#pragma once
#include <optional>
#include <string>
#include <vector>

#include "engine/core/Box.h"

namespace rt {
class AudioClip;
class Texture2D;
}  // namespace rt

// Reads what a download into memory has brought. An empty box gives none; a content of another kind throws a
// NotSupportedException.
namespace ZQV::Impl::DL::DownloadResult {

std::optional<std::vector<uint8_t>> ToBytes(const rt::Box& raw);
std::optional<std::string> ToString(const rt::Box& raw);
// Returns null for bytes that are no picture.
rt::Ref<rt::Texture2D> ToTexture(const rt::Box& raw, const std::string& name, bool nonReadable);
rt::Ref<rt::AudioClip> ToAudio(const rt::Box& raw);

// Makes a texture that cannot be read back. It stays one pixel large when the bytes are no picture.
rt::Ref<rt::Texture2D> MakeTexture(const std::vector<uint8_t>& bytes, const std::string& name);

}  // namespace ZQV::Impl::DL::DownloadResult
