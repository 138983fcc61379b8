#pragma once
#include "engine/render/Renderer.h"

namespace rt {

// Holds the mesh that the object's MeshRenderer draws.
class MeshFilter : public Component {
  RT_OBJECT(MeshFilter)
 public:
  Ref<Mesh> mesh;
};

// Draws the mesh of the MeshFilter beside it, each part with the material of its number.
class MeshRenderer : public Renderer {
  RT_OBJECT(MeshRenderer)
 public:
  Bounds GetBounds() const override;
  void CollectDraws(std::vector<RendererDraw>& draws) override;
};

// Draws a mesh that bones move. Without bones it is drawn as it is.
class SkinnedMeshRenderer : public Renderer {
  RT_OBJECT(SkinnedMeshRenderer)
 public:
  Ref<Mesh> mesh;
  std::vector<Ref<Transform>> bones;  // by the numbers in the mesh's bone weights
  Ref<Transform> rootBone;            // the mesh's box moves along with it; none: with the object

  Bounds GetBounds() const override;
  void CollectDraws(std::vector<RendererDraw>& draws) override;

 private:
  void MoveByBones();
  Ref<Mesh> _moved;  // in the world's coordinates
  Ref<Mesh> _movedFrom;
  uint32_t _movedVersion = 0;
};

}  // namespace rt
