#pragma once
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

  // The next draws of all ribbons are for this camera.
  static void TurnTo(const Ref<Camera>& camera);
  // Adds nothing for fewer than two points or without a material.
  void Draw(std::span<const Vector3> points, const Look& look, const Ref<Material>& material,
            std::vector<RendererDraw>& draws);

 private:
  struct View {
    WeakRef<Camera> camera;
    Ref<Mesh> mesh;
  };
  Ref<Mesh> GetMesh(const Ref<Camera>& camera);

  std::vector<View> _views;
  std::vector<Vector3> _positions;
  std::vector<Vector2> _uvs;
  std::vector<Color32> _colors;
};

}  // namespace rt
