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
  // Which of the scene's light maps holds its baked light, and the scale (x, y) and offset of its place in that map.
  int lightmapIndex = -1;
  Vector4 lightmapScaleOffset{1, 1, 0, 0};

  Bounds GetBounds() const override;
  void CollectDraws(std::vector<RendererDraw>& draws) override;

 private:
  const Ref<Mesh>& FindMesh() const;
  mutable Ref<MeshFilter> _filter;  // each frame asks for it several times
};

// Draws a mesh that bones move. Without bones it is drawn as it is.
class SkinnedMeshRenderer : public Renderer {
  RT_OBJECT(SkinnedMeshRenderer)
 public:
  Ref<Mesh> mesh;
  std::vector<Ref<Transform>> bones;  // by the numbers in the mesh's bone weights
  Ref<Transform> rootBone;            // the top of the skeleton

  // Around the mesh as its bones hold it now.
  Bounds GetBounds() const override;
  void CollectDraws(std::vector<RendererDraw>& draws) override;
  void TrackMotion() override { _tracksMotion = true; }
  // Fills `baked` with the positions and triangles of the mesh as its bones hold it now, in the object's own space.
  void BakeMesh(Mesh& baked);

 private:
  bool IsSkinned() const;
  // From the mesh into the world: one for each bone, then the object's own for vertices that no bone moves.
  std::vector<Matrix4x4> GetMatrices() const;
  // Makes anew what follows from the mesh, when that has changed.
  void Bind() const;
  void MoveByBones();
  void MoveTo(std::vector<Matrix4x4> matrices);
  // Notes where the vertices are now, for the motion that follows.
  void KeepPlaces();

  mutable Ref<Mesh> _bound;
  mutable uint32_t _boundVersion = 0;
  mutable std::vector<std::optional<Bounds>> _boxes;  // around the vertices that each matrix moves
  // In the world's coordinates; mirrored where the bones turn the mesh inside out, since the device tells fronts from
  // backs by the matrix of a draw.
  mutable Ref<Mesh> _moved;
  Matrix4x4 _toWorld = Matrix4x4::Identity();  // from there, and back
  std::vector<Matrix4x4> _movedBy;
  bool _tracksMotion = false, _hasMotion = false;
  int64_t _keptInFrame = -1;
};

}  // namespace rt
