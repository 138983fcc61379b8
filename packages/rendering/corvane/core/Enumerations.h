#pragma once
#include "engine/core/Enum.h"

// Sizes and qualities that the whole library shares.
namespace Corvane {

enum class QUALITY_TYPES { LOW, MEDIUM, HIGH };
RT_ENUM(QUALITY_TYPES, LOW, MEDIUM, HIGH)
enum class AMBIENT_TYPES { NONE, SCREEN_SPACE };
RT_ENUM(AMBIENT_TYPES, NONE, SCREEN_SPACE)
enum class DownSample { Full, Half, Quater, Eighth, Sixtennth };
RT_ENUM(DownSample, Full, Half, Quater, Eighth, Sixtennth)
enum class SettingOptions { None, Default, Custom };
RT_ENUM(SettingOptions, None, Default, Custom)

}  // namespace Corvane

namespace Corvane::Rendering {

// The edge of a texture in pixels.
enum class TextureResolution {
  // clang-format off
  _0 = 0, _4 = 4, _8 = 8, _16 = 16, _32 = 32, _64 = 64, _128 = 128, _256 = 256, _512 = 512, _1024 = 1024,
  _2048 = 2048, _4096 = 4096, _8192 = 8192
  // clang-format on
};
RT_ENUM(TextureResolution, _0, _4, _8, _16, _32, _64, _128, _256, _512, _1024, _2048, _4096, _8192)

enum class LightCullingType { PerObject, PerTile };
RT_ENUM(LightCullingType, PerObject, PerTile)
enum class LightTilesResolution { Low = 32, Middle = 64, High = 128, VeryHigh = 256 };
RT_ENUM(LightTilesResolution, Low, Middle, High, VeryHigh)

}  // namespace Corvane::Rendering
