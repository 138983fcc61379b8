#pragma once
#include "engine/graphics/Texture2D.h"
#include "engine/ui/tests/UIFixture.h"
#include "tests/support/KeepPicture.h"

// What the tests of painting paint with, and how they look at the result.
namespace test {

constexpr rt::Color32 kWhite{255, 255, 255, 255}, kBlack{0, 0, 0, 255}, kRed{255, 0, 0, 255}, kGreen{0, 255, 0, 255},
    kBlue{0, 0, 255, 255}, kClear{};

inline rt::Ref<rt::Texture2D> MakeTexture(int width, int height, const std::function<rt::Color32(int, int)>& colorAt) {
  rt::Image image{width, height, {}};
  for (int i = 0; i < width * height; ++i) image.pixels.push_back(colorAt(i % width, i / width));
  auto texture = rt::New<rt::Texture2D>(image);
  texture->SetFilterMode(rt::FilterMode::Point);
  return texture;
}
inline rt::Ref<rt::Texture2D> MakePlain(int width, int height, rt::Color32 color = kWhite) {
  return MakeTexture(width, height, [=](int, int) { return color; });
}
inline rt::Ref<rt::Texture2D> MakeDisc(int size) {
  const float radius = float(size) / 2;
  return MakeTexture(size, size, [=](int x, int y) {
    return std::hypot(x + 0.5f - radius, y + 0.5f - radius) < radius ? kWhite : rt::Color32{255, 255, 255, 0};
  });
}

// What a texture holds at the moment.
struct Picture : rt::Image {
  explicit Picture(const rt::TargetId& target) : Image(rt::GraphicsDevice::Get().ReadPixels(target)) {}
  rt::Color32 At(int x, int y) const { return pixels[size_t(y) * width + x]; }
  int Count(rt::Color32 color) const { return int(std::ranges::count(pixels, color)); }
  // Returns the smallest rectangle around the pixels of that colour.
  rt::RectInt Around(rt::Color32 color) const {
    int left = width, bottom = height, right = 0, top = 0;
    for (int i = 0; i < width * height; ++i) {
      if (pixels[i] != color) continue;
      left = std::min(left, i % width), right = std::max(right, i % width + 1);
      bottom = std::min(bottom, i / width), top = i / width + 1;
    }
    return top ? rt::RectInt{left, bottom, right - left, top - bottom} : rt::RectInt{};
  }
  void Show(const char* name) const { KeepPicture(*this, name); }
};

}  // namespace test
