#pragma once
#include "engine/render/LineRenderer.h"
#include "engine/render/MeshRenderer.h"
#include "play/rope/VerletRope.h"

// Both draw a rope in every frame with a renderer on the `holder`. Each rope needs a holder of its own. While the
// rope's object or the drawer's is hidden, nothing is drawn.
namespace Kestrum::Nimbo::Rope {

class VerletRopeLineDrawer : public rt::Behaviour {
  RT_OBJECT(VerletRopeLineDrawer)
  rt::Ref<VerletRope> rope;
  rt::Ref<rt::SceneObject> holder;

 protected:
  void OnCreated() override;
  void OnLateFrame() override;
  void OnDisabled() override;
  void OnDestroyed() override { Erase(); }

 private:
  void Erase();
  rt::Ref<rt::LineRenderer> _lr;
};

// Axes that travel along a curve without twisting.
struct CurveFrame {
  rt::Vector3 position, tangent, normal, binormal;
  std::vector<rt::Vector2> vertices;  // a circle of radius 1, whose last point repeats the first

  void Reset(int faces);
  void Transport(rt::Vector3 previous, rt::Vector3 center, rt::Vector3 next);
  void MoveTo(rt::Vector3 center, rt::Vector3 way, rt::Quaternion turn);
};

// Draws a tube, whose two caps are a second sub-mesh. It keeps the holder at the origin.
class VerletRopeMeshDrawer : public rt::Behaviour {
  RT_OBJECT(VerletRopeMeshDrawer)
  rt::Ref<VerletRope> rope;
  rt::Ref<rt::SceneObject> holder;
  rt::Ref<rt::Material> ropeMaterial, ropeSectionMaterial;
  int segFaces = 6;  // With fewer than three nothing is drawn.
  float radius = 0.05f;
  float UVFill = 1;          // how often the texture repeats along the whole rope
  bool reverseFill = false;  // lets the texture begin at the far end
  float length = 1;          // the share of the rope that is drawn
  float resolution = 5;      // the pieces that the whole rope is drawn in
  // Where these are set, the tube goes on from the rope's ends to them.
  rt::Ref<rt::Transform> startPoint, endPoint;
  // These turn the ring at that transform as it is turned.
  bool isOnlyApplyStartRotation = false, isOnlyApplyEndRotation = false;

 protected:
  void OnCreated() override;
  void OnLateFrame() override;
  void OnDisabled() override;
  void OnDestroyed() override { rt::Destroy(_mesh); }

 private:
  void Erase();
  void PrepareComponents();
  void CollectRingCenters(float share);
  void BuildRings();
  void Commit();
  void MoveIntoHolder();
  void BuildTriangles(int faces, int rings);

  std::vector<rt::Vector3> _normals, _verticies;
  std::vector<rt::Vector4> _tangents;
  std::vector<rt::Vector2> _uvs;
  std::vector<float> _yFills;  // each ring's texture coordinate along the rope
  std::vector<rt::Vector3> _ropePoints;
  bool _useStartPoint = false, _useEndPoint = false;
  CurveFrame _frame;
  rt::Ref<rt::MeshFilter> _meshFilter;
  rt::Ref<rt::MeshRenderer> _meshRenderer;
  std::pair<rt::Ref<rt::Material>, rt::Ref<rt::Material>> _givenMaterials;
  rt::Ref<rt::Mesh> _mesh;
  std::pair<int, int> _built;  // the faces and rings that the mesh's triangles are for
};

}  // namespace Kestrum::Nimbo::Rope
