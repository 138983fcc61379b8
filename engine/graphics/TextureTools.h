#pragma once
#include "engine/graphics/Material.h"
#include "engine/graphics/Texture2D.h"

namespace rt {

// Draws any texture at that size, through the first pass of the material if one is given, and reads the result back.
Ref<Texture2D> MakeScaledCopy(const Ref<Texture>& source, int width, int height,
                              const Ref<Material>& material = nullptr);

// How much of their textures games wish to keep in memory, and how much time and room loading them may take. The values
// are only stored: textures are always whole, and reach the device when they are first drawn.
struct TextureSettings {
  static TextureSettings& Get();

  bool streamsMipMaps = false;
  int maxLevelReduction = 2;
  int masterTextureLimit = 0;
  int uploadTimeSlice = 2;    // milliseconds a frame
  int uploadBufferSize = 16;  // MB
};

}  // namespace rt
