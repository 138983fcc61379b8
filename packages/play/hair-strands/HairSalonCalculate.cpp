#include "play/hair-strands/HairSalonCalculate.h"

#include "engine/math/Random.h"

namespace Kestrum::NonHotfix::HairSalon {

using rt::Color;
using rt::Vector2;
using rt::Vector3;
using Self = HairSalonCalculate;

namespace {

constexpr Self::Weights kNodes{0, 0.33f, 0.66f, 1};
constexpr float kFrameWidth = 1.0f / 32, kFrameHeight = 1.0f / 8;

template <class T>
std::span<T> GetPart(std::span<T> all, int32_t offset, int32_t count) {
  if (offset < 0 || count < 0 || size_t(offset) + count > all.size())
    throw rt::IndexOutOfRangeException("The strand does not fit into its list.");
  return all.subspan(offset, count);
}

}  // namespace

void Self::InitData(int32_t vertCount) {
  flipped = rt::Random::GetValue() > 0.5f;
  lagrange.resize(std::max(vertCount, 0));
  float t = 0;
  for (int32_t i = 0; i < vertCount; ++i, t += 1 / float(vertCount)) LagrangeInit(i, t);
}

void Self::LagrangeInit(int32_t index, float t) {
  Weights& weights = GetPart(std::span(lagrange), index, 1)[0];
  for (size_t k = 0; k < kNodes.size(); ++k) {
    weights[k] = 1;
    for (size_t m = 0; m < kNodes.size(); ++m)
      if (m != k) weights[k] = weights[k] * (t - kNodes[m]) / (kNodes[k] - kNodes[m]);
  }
}

Vector3 Self::LagrangeStep(int32_t index) const {
  const Weights& weights = GetPart(std::span(lagrange), index, 1)[0];
  Vector2 point;
  for (size_t k = 0; k < weights.size(); ++k) point += controlPoints[k] * weights[k];
  return {point.x, point.y, 0};
}

void Self::ResetControlPoints(int32_t multiplier, float length) {
  for (size_t k = 0; k < kNodes.size(); ++k) controlPoints[k] = {0, kNodes[k] * length * float(multiplier)};
}

void Self::SetStretch(size_t index, float length) {
  const Vector2 way = controlPoints[index + 1] - controlPoints[index];
  // One without a length has no direction to keep, and grows upwards.
  controlPoints[index + 1] =
      controlPoints[index] + (way.Magnitude() > 0 ? way * length / way.Magnitude() : Vector2{0, length});
}

void Self::LimitLength(float length) {
  for (size_t k : {0, 1, 2})
    if (Distance(controlPoints[k], controlPoints[k + 1]) > length / 4) SetStretch(k, length / 4);
}

void Self::EnsureMinimumLength(float length) {
  for (size_t k : {2, 1, 0})
    if (Distance(controlPoints[k], controlPoints[k + 1]) < length / 4) SetStretch(k, length / 4);
}

void Self::UpdatePositions(std::span<Vector3> vertices, std::span<Vector2> newuvs, float length, int32_t vertCount,
                           int32_t offset, int32_t textureFrameIndex, bool shaved, bool razored, float width) const {
  if (vertCount < (shaved ? 4 : 6)) throw rt::ArgumentOutOfRangeException("vertCount");
  const std::span<Vector3> strand = GetPart(vertices, offset, vertCount);
  // First the middle line, in the even entries. A strand that is not shaved begins with a cap below its root.
  const int32_t first = shaved ? 0 : 2;
  float depth = 0;
  for (int32_t sample = 0; first + sample < vertCount; sample += 2) {
    depth += shaved ? 0 : length * 0.1f / float(vertCount);
    strand[first + sample] = LagrangeStep(sample) + Vector3{0, 0, depth};
  }
  if (!shaved) strand[0] = (strand[2] - strand[4]).Normalized() * width;

  Vector3 earlier, across;
  for (int32_t i = 1; i < vertCount - 1; i += 2) {
    const Vector3 middle = strand[i - 1], later = Cross(strand[i + 1] - middle, Vector3::Forward());
    across = (std::exchange(earlier, later) + later).Normalized() * width;
    strand[i] = middle + across;
    strand[i - 1] = middle - across;
  }
  strand[vertCount - 2] = strand[vertCount - 3] + across;
  strand[vertCount - 1] = strand[vertCount - 2] - across;
  UpdateUVS(newuvs, textureFrameIndex, vertCount, offset, shaved, razored);
}

void Self::UpdateUVS(std::span<Vector2> newuvs, int32_t textureFrameIndex, int32_t vertCount, int32_t offset,
                     bool shaved, bool razored) const {
  if (vertCount < 2) return;
  const std::span<Vector2> strand = GetPart(newuvs, offset, vertCount);
  shaved ? SetShavedUVS(strand, razored) : SetNormalUVS(strand, textureFrameIndex);
}

void Self::SetNormalUVS(std::span<Vector2> strand, int32_t textureFrameIndex) const {
  const int32_t pairs = int32_t(strand.size() / 2);
  const float left = float(textureFrameIndex % 32) * kFrameWidth,
              bottom = 1 - float(textureFrameIndex / 32 % 8 + 1) * kFrameHeight;
  const float step = 0.124f / float(std::max(pairs - 2, 1));
  for (int32_t k = 0; k < pairs; ++k) {
    strand[2 * k] = strand[2 * k + 1] = {left, bottom + step * float(k)};
    strand[2 * k + flipped].x += kFrameWidth;
  }
}

void Self::SetShavedUVS(std::span<Vector2> strand, bool razored) const {
  for (size_t k = 0; k < strand.size() / 2; ++k) {
    strand[2 * k] = strand[2 * k + 1] =
        razored ? Vector2() : Vector2{kFrameWidth, float(k) * kFrameWidth / float(strand.size()) * 2};
    strand[2 * k + !flipped].x = 0;
  }
}

void Self::InitColors(bool isBeard, Color rootColor, rt::Gradient& colorGradient) {
  lerpGradient->colorKeys.clear();
  lerpGradient->alphaKeys.clear();
  for (int k = 0; k < 5; ++k) {
    const float time = float(k - 1) * 0.31666666f + 0.05f;
    lerpGradient->colorKeys.push_back({.color = {0, 1, 0, 1}, .time = time});
    lerpGradient->alphaKeys.push_back({.alpha = 1, .time = time});
  }
  if (!isBeard) lerpGradient->colorKeys[0] = {.color = rootColor, .time = 0};
  colorGradient.colorKeys = lerpGradient->colorKeys;
  colorGradient.alphaKeys = lerpGradient->alphaKeys;
}

void Self::UpdateColors(std::span<Color> colors, bool isBeard, const rt::Gradient& colorGradient, Color rootColor,
                        float wetFactor, int32_t vertCount, int32_t offset, bool now) {
  auto& keys = lerpGradient->colorKeys = colorGradient.colorKeys;
  // The root's colour shows as far as the strand stands up.
  if (!isBeard)
    keys[0].color = rt::Lerp(rootColor, GetPart(std::span(keys), 1, 1)[0].color,
                             (1 - controlPoints[1].Normalized().y) * 1.3f - 0.3f);
  for (auto& key : keys)
    if (wetFactor > 0 && !now) key.color = rt::Lerp(key.color, Color{0, 0, 0, 1}, wetFactor * 0.35f);
  if (vertCount < 2) return;
  const std::span<Color> strand = GetPart(colors, offset, vertCount);
  for (int32_t k = 0; k < vertCount / 2; ++k) {
    if (!now) strand[2 * k + 1] = lerpGradient->Evaluate(2 / float(vertCount) * float(k));
    strand[2 * k] = strand[2 * k + 1];
  }
}

void HeadCalculate::UpdateMeshValues(const rt::Ref<rt::SkinnedMeshRenderer>& meshRenderer,
                                     std::span<const Color> colors, std::span<const Vector3> vertices,
                                     std::span<const Vector2> uvs) {
  std::vector<rt::Color32> packed;
  for (const Color color : colors) packed.push_back(color.To32());
  const auto& mesh = meshRenderer->mesh;
  mesh->SetVertices(vertices);
  mesh->SetColors(packed);
  mesh->SetUVs(0, uvs);
}

}  // namespace Kestrum::NonHotfix::HairSalon
