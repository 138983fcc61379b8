#pragma once
#include <optional>
#include <span>

#include "engine/render/Renderer.h"

namespace rt {

// The band that lines and trails draw along points of the world, turned towards a camera. Each camera has a mesh of its
// own, which is used again from frame to frame.
class Ribbon {
 public:
  struct Look {
    float startWidth, endWidth;
    Color startColor, endColor;
  };
  // The material that they have at first.
  static const Ref<Material>& GetDefaultMaterial();
  static Bounds GetBounds(std::span<const Vector3> points, const Look& look);

  // The next draws are for this camera.
  void TurnTo(const Ref<Camera>& camera);
  // Adds nothing for fewer than two points or without a material.
  void Draw(std::span<const Vector3> points, const Look& look, const Ref<Material>& material,
            std::vector<RendererDraw>& draws);

 private:
  struct View {
    WeakRef<Camera> camera;
    Ref<Mesh> mesh;
  };
  std::vector<View> _views;
  Ref<Mesh> _mesh;
  Vector3 _forward = Vector3::Forward();
  std::optional<Vector3> _eye;  // of a camera that sees in perspective
  std::vector<Vector3> _positions;
  std::vector<Vector2> _uvs;
  std::vector<Color32> _colors;
};

}  // namespace rt
