#pragma once
#include "engine/math/Gradient.h"
#include "engine/render/MeshRenderer.h"

namespace Kestrum::NonHotfix::HairSalon {

// The maths of one strand of hair: a ribbon along a curve through four points. In the caller's lists a strand has
// `vertCount` entries from `offset` on, in pairs for its two edges. A strand that does not fit into them is an
// IndexOutOfRangeException.
class HairSalonCalculate {
 public:
  using Weights = std::array<float, 4>;
  std::vector<Weights> lagrange;             // how much each control point counts, for each sample of the curve
  std::array<rt::Vector2, 4> controlPoints;  // the root first
  bool flipped = false;                      // mirrors the texture
  const rt::Ref<rt::Gradient> lerpGradient = rt::New<rt::Gradient>();

  // Works out so many samples, and decides `flipped` by chance.
  void InitData(int32_t vertCount);
  void LagrangeInit(int32_t index, float t);
  rt::Vector3 LagrangeStep(int32_t index) const;

  // Makes it stand straight up.
  void ResetControlPoints(int32_t multiplier, float length);
  // These keep each of the three stretches at most, or at least, a quarter of that length.
  void LimitLength(float length);
  void EnsureMinimumLength(float length);

  void UpdatePositions(std::span<rt::Vector3> vertices, std::span<rt::Vector2> newuvs, float length, int32_t vertCount,
                       int32_t offset, int32_t textureFrameIndex, bool shaved, bool razored, float width) const;
  // The texture has 32 by 8 frames.
  void UpdateUVS(std::span<rt::Vector2> newuvs, int32_t textureFrameIndex, int32_t vertCount, int32_t offset,
                 bool shaved, bool razored) const;

  void InitColors(bool isBeard, rt::Color rootColor, rt::Gradient& colorGradient);
  // With `now`, each pair only takes the colour of its second entry.
  void UpdateColors(std::span<rt::Color> colors, bool isBeard, const rt::Gradient& colorGradient, rt::Color rootColor,
                    float wetFactor, int32_t vertCount, int32_t offset, bool now);

 private:
  void SetStretch(size_t index, float length);
  void SetNormalUVS(std::span<rt::Vector2> strand, int32_t textureFrameIndex) const;
  void SetShavedUVS(std::span<rt::Vector2> strand, bool razored) const;
};

struct HeadCalculate {
  static void UpdateMeshValues(const rt::Ref<rt::SkinnedMeshRenderer>& meshRenderer, std::span<const rt::Color> colors,
                               std::span<const rt::Vector3> vertices, std::span<const rt::Vector2> uvs);
};

}  // namespace Kestrum::NonHotfix::HairSalon
