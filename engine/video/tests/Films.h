#pragma once
#include "engine/graphics/Image.h"
#include "tests/support/Games.h"

namespace test {

// The path of a film of tools/kestrum-films/samples. Packages that play them say app_package(FILMS).
inline std::string GetFilm(const std::string& name) { return GetBuiltGames() + "/../films/" + name + ".mp4"; }

// The number that a film's counter shows, when the film fills the image.
inline int ReadCounter(const rt::Image& image) {
  int number = 0;
  for (int bit = 0; bit < 8; ++bit)
    number |= (image.pixels[image.height / 12 * image.width + image.width * (2 * bit + 1) / 16].g > 128) << bit;
  return number;
}

// A letter for the colour at a place, whose coordinates run from 0 to 1: Red, Green, Blue, Cyan, Magenta, Yellow,
// White or blacK; '?' for what lies between them.
inline char ColorAt(const rt::Image& image, float x, float y) {
  const rt::Color32 c = image.pixels[int(y * float(image.height)) * image.width + int(x * float(image.width))];
  for (int value : {c.r, c.g, c.b}) {
    if (value > 40 && value < 215) return '?';
  }
  return "KRGYBMCW"[(c.r > 128) + 2 * (c.g > 128) + 4 * (c.b > 128)];
}

}  // namespace test
