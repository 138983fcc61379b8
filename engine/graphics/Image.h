#pragma once
#include <span>
#include <string_view>
#include <vector>

#include "engine/math/Color.h"

namespace rt {

// A decoded picture: rows from the bottom, as everywhere. Files have them from the top; reading and writing turn them.
struct Image {
  int width = 0, height = 0;
  std::vector<Color32> pixels;
};

// The most pixels of a picture that comes while the app runs. A few bytes from a server may say that it is huge, and a
// phone ends the app that takes a gigabyte for it.
constexpr int64_t kLargestLoadedArea = 4096 * 4096;

// PNG or JPEG, told apart by their first bytes. An InvalidDataException names the picture and what is wrong with it.
Image DecodeImage(std::span<const uint8_t> bytes, std::string_view name, int64_t largestArea = INT64_MAX);
std::vector<uint8_t> EncodePng(const Image& image);
std::vector<uint8_t> EncodeJpg(const Image& image, int quality = 75);
// Writes a PNG file; an IOException names the path.
void WritePng(const Image& image, const std::string& path);

}  // namespace rt
