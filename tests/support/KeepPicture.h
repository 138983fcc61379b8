#pragma once
#include <cstdlib>
#include <string>

#include "engine/graphics/Image.h"

namespace test {

// Writes the image for people to look at, if KESTRUM_PICTURES names a folder for it.
inline void KeepPicture(const rt::Image& image, const std::string& name) {
  if (const char* folder = std::getenv("KESTRUM_PICTURES"))
    rt::WritePng(image, std::string(folder) + "/" + name + ".png");
}

}  // namespace test
