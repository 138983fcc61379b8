/*
 * Gives names to pixel formats, sampling modes and the fixed state of a pass. PassState gathers
 * the blend, depth and stencil states with culling, colour mask and depth offset, and its defaults
 * describe an opaque pass that tests and writes depth. The state structs compare member by member,
 * so two passes with equal settings are equal. The RT_ENUM lines repeat the enumerators of their
 * enum, so a new enumerator goes into both.
 */
#pragma once
#include "engine/core/Enum.h"

// The small words of drawing: formats of pixels and the fixed states of a pass.
namespace rt {

// The order counts. IsDepthFormat() takes everything from D16 on for depth, and
// Immediate::IsFormatSupported() takes D24S8 for the last format, so a new colour format belongs
// before D16.
enum class TextureFormat : uint8_t {
  None,
  R8,
  RG8,
  RGB24,
  RGBA8,
  RGBA8Srgb,
  ARGB32,
  RGBA8Snorm,
  RGBA4,
  RG16,
  R16F,
  RG16F,
  RGBA16F,
  R32F,
  RGBA32F,
  R11G11B10F,
  R32UInt,
  D16,
  D24,
  D24S8
};
RT_ENUM(TextureFormat, None, R8, RG8, RGB24, RGBA8, RGBA8Srgb, ARGB32, RGBA8Snorm, RGBA4, RG16, R16F, RG16F, RGBA16F,
        R32F, RGBA32F, R11G11B10F, R32UInt, D16, D24, D24S8)
int GetBytesPerPixel(TextureFormat format);
inline bool IsDepthFormat(TextureFormat format) { return format >= TextureFormat::D16; }

enum class TextureDimension : uint8_t { Tex2D, Tex2DArray, Tex3D, Cube };
enum class FilterMode : uint8_t { Point, Bilinear, Trilinear };
RT_ENUM(FilterMode, Point, Bilinear, Trilinear)
enum class WrapMode : uint8_t { Repeat, Clamp, Mirror };
RT_ENUM(WrapMode, Repeat, Clamp, Mirror)
enum class Topology : uint8_t { Triangles, Lines, LineStrip, Points };

enum class CullMode : uint8_t { Off, Front, Back };
RT_ENUM(CullMode, Off, Front, Back)
enum class CompareFunction : uint8_t { Never, Less, Equal, LessEqual, Greater, NotEqual, GreaterEqual, Always };
RT_ENUM(CompareFunction, Never, Less, Equal, LessEqual, Greater, NotEqual, GreaterEqual, Always)
enum class BlendFactor : uint8_t {
  Zero,
  One,
  SrcColor,
  OneMinusSrcColor,
  SrcAlpha,
  OneMinusSrcAlpha,
  DstColor,
  OneMinusDstColor,
  DstAlpha,
  OneMinusDstAlpha
};
RT_ENUM(BlendFactor, Zero, One, SrcColor, OneMinusSrcColor, SrcAlpha, OneMinusSrcAlpha, DstColor, OneMinusDstColor,
        DstAlpha, OneMinusDstAlpha)
enum class BlendOperation : uint8_t { Add, Subtract, ReverseSubtract, Min, Max };
RT_ENUM(BlendOperation, Add, Subtract, ReverseSubtract, Min, Max)
enum class StencilOperation : uint8_t {
  Keep,
  Zero,
  Replace,
  Increment,
  Decrement,
  Invert,
  IncrementWrap,
  DecrementWrap
};
RT_ENUM(StencilOperation, Keep, Zero, Replace, Increment, Decrement, Invert, IncrementWrap, DecrementWrap)

struct BlendState {
  // One and Zero with Add give source * 1 + destination * 0: the new colour replaces the old one.
  BlendFactor source = BlendFactor::One, destination = BlendFactor::Zero;
  // Alpha has factors of its own but shares the operation with the colour.
  BlendFactor sourceAlpha = BlendFactor::One, destinationAlpha = BlendFactor::Zero;
  BlendOperation operation = BlendOperation::Add;
  bool operator==(const BlendState&) const = default;
};
struct DepthState {
  // LessEqual lets a surface through that is drawn again at the same depth.
  CompareFunction test = CompareFunction::LessEqual;
  bool write = true;
  bool operator==(const DepthState&) const = default;
};
struct StencilState {
  bool enabled = false;
  // 255 has all eight bits set, so the masks hide nothing from the test and protect nothing from
  // writing.
  uint8_t reference = 0, readMask = 255, writeMask = 255;
  CompareFunction test = CompareFunction::Always;
  StencilOperation pass = StencilOperation::Keep, fail = StencilOperation::Keep, depthFail = StencilOperation::Keep;
  bool operator==(const StencilState&) const = default;
};
// Everything of a pass that is no shader code.
struct PassState {
  CullMode cull = CullMode::Back;
  BlendState blend;
  DepthState depth;
  StencilState stencil;
  // The default 15 is 1 + 2 + 4 + 8, all channels; 7 would leave alpha untouched.
  uint8_t colorMask = 15;  // red 1, green 2, blue 4, alpha 8
  float offsetFactor = 0, offsetUnits = 0;
  bool operator==(const PassState&) const = default;
};

// What becomes of a target's content when it is bound, and when another one takes its place.
enum class LoadAction : uint8_t { Load, DontCare };
enum class StoreAction : uint8_t { Store, DontCare };

}  // namespace rt
