#pragma once
#include "engine/graphics/Material.h"
#include "engine/graphics/RenderTexture.h"

// Drawing that reaches the device at once, outside any camera. It makes the device if there is none. Main thread only.
//
//   Immediate::ActiveTarget scope(canvas);
//   Immediate::DrawQuads(corners, brush);
namespace rt::Immediate {

// Tells whether render textures of the format can be made and drawn into.
bool IsFormatSupported(TextureFormat format);

// None stands for the screen.
const Ref<RenderTexture>& GetActiveTarget();
void SetActiveTarget(const Ref<RenderTexture>& target);
// Makes a target the active one for as long as it lives.
class ActiveTarget {
 public:
  explicit ActiveTarget(const Ref<RenderTexture>& target) { SetActiveTarget(target); }
  ActiveTarget(const ActiveTarget&) = delete;
  ~ActiveTarget() { SetActiveTarget(_before); }

 private:
  Ref<RenderTexture> _before = GetActiveTarget();
};

struct Corner {
  Vector2 position;  // from 0 to 1 across the target
  Vector2 uv;
  Color color = Color::White();
};
// Draws a quad for every four corners, which run clockwise, into the active target. Left-over corners are ignored.
void DrawQuads(std::span<const Corner> corners, const Ref<Material>& material, int pass = 0);

// Draws the source, as "_MainTex", over the whole destination, which becomes the active target. The first four sets of
// texture coordinates are each moved by their offset, in texels of the source.
void BlitMultiTap(const Ref<Texture>& source, const Ref<RenderTexture>& destination, const Ref<Material>& material,
                  const std::array<Vector2, 4>& offsets, int pass = 0);

}  // namespace rt::Immediate
