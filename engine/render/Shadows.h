#pragma once
#include "engine/render/Culling.h"

// Where lights look from when their shadows are drawn. Lights are named by their place in `CullingResults::lights`; a
// place that is not there gives none.
namespace rt {

// One picture of a shadow map.
struct ShadowSplit {
  Matrix4x4 view, projection;
  // The centre and the radius of the part of the world that this picture is good for.
  Vector4 cullingSphere;
};

// What RenderContext::DrawShadows draws: the passes tagged "ShadowCaster" of the opaque casters inside the split.
struct ShadowDrawingSettings {
  const CullingResults* visible = nullptr;
  int lightIndex = 0;
  ShadowSplit split;
};

// Returns the box around the casters that the light reaches. A light that casts no shadows, that lies beyond the shadow
// distance or that reaches no caster gives none.
std::optional<Bounds> GetShadowCasterBounds(const CullingResults& visible, int lightIndex);

// Cuts the view up to the shadow distance into `count` cascades. The first three take the given shares of that distance
// one after the other, and the last one takes the rest. The picture moves in whole texels, so that edges stand still.
std::optional<ShadowSplit> ComputeDirectionalShadow(const CullingResults& visible, int lightIndex, int cascade,
                                                    int count, Vector3 shares, int resolution, float nearPlaneOffset);
std::optional<ShadowSplit> ComputeSpotShadow(const CullingResults& visible, int lightIndex);
// Faces count +x, -x, +y, -y, +z, -z, and see 90 degrees plus the bias. As in a cube map the view is upside down:
// negating its second row gives that of a camera.
std::optional<ShadowSplit> ComputePointShadow(const CullingResults& visible, int lightIndex, int face,
                                              float fieldOfViewBias);

}  // namespace rt
