#pragma once
#include "engine/core/Delegate.h"
#include "engine/math/Shapes.h"
#include "engine/render/MeshRenderer.h"
#include "engine/scene/SceneObject.h"
#include "play/peel/SubPeel.h"

namespace App::Main::TinyModule::Peel {

// Peels an object's mesh along a finger's way. What comes off rolls up on an object of its own, which is detached when
// the way turns too sharply, is too long, or leaves the skin.
//
//   PeelComponent peel(apple, 2, 0.01f);
//   config.Center = hit.point;  config.Normal = hit.normal;  peel.Cull(config, payload);      for each move
//   peel.SetSubPosition(hit.point + hit.normal * config.Radius);
class PeelComponent {
 public:
  // Places, directions and the radius are those of the world; the other two lengths are in the units of the mesh.
  struct Config {
    rt::Ref<rt::Transform> Parent;  // of new pieces
    rt::Ref<rt::Material> PeelMaterial;
    rt::Vector3 Center, Normal{0, 0, -1};  // where the knife is
    rt::Plane CameraZPlane;                // turns are measured as they look on it
    float Radius = 0.2f;
    float MaxTotalCullLength = 5;
    float MaxAngle = 90;  // the largest turn within one piece
    // A move at more than that angle to the direction is ignored, until it is that long.
    rt::Vector3 Direction{1, 0, 0};
    float ClampAngle = 110, MinInvCullLength = 0.2f;
  };
  struct Payload {
    rt::Vector3 Forward;  // of the latest move
    bool Valid = false;
  };

  // The object gets a copy of its mesh. Pieces of less than that area, in the mesh's units, are not drawn and not kept.
  PeelComponent(const rt::Ref<rt::SceneObject>& go, int32_t division, float minSubArea);

  // Gets the piece, which is the listener's from then on; none when there was no piece worth keeping.
  // The listener may dispose of this component, but must not delete it.
  rt::Action<const rt::Ref<rt::MeshFilter>&> OnDetach;

  // One step. The first, and the first after Detach, only notes where the knife is.
  void Cull(const Config& config, Payload& payload);
  void Detach();
  // Returns the share of the skin that is gone.
  float GetPrecent() const { return m_InitArea > 0 ? 1 - rt::Clamp01(m_SourcePeel.GetMeshArea() / m_InitArea) : 0; }

  // These place the present piece, if there is one.
  void SetSubRotation(rt::Quaternion rotation) const;
  void SetSubPosition(rt::Vector3 position) const;
  void SetSubScale(rt::Vector3 localScale) const;

  // Meshes and objects stay.
  void Dispose();
  bool IsDisposed() const { return m_IsDisposed; }

 private:
  // Returns false for a step that is too short to count.
  bool Cut(const Config& config, rt::Vector3 center, rt::Vector3 normal);
  void EnsurePiece(const Config& config);

  rt::Ref<rt::MeshFilter> m_SourceFilter, m_SubFilter;
  rt::Ref<rt::Mesh> m_SourceMesh;
  SourcePeel m_SourcePeel;
  SubPeel m_SubPeel;
  int32_t m_Division;
  float m_MinSubArea, m_InitArea = 0, m_CurLength = 0;
  rt::Matrix4x4 m_PrevToSub = rt::Matrix4x4::Identity();  // from the object's space into that of the piece
  std::vector<rt::Vector3> m_PrevCheckDirections;
  rt::Vector3 m_PrevLocalCenter, m_PrevCenter, m_PrevNormal;
  rt::Vector3 m_TurnCenter, m_Heading;  // in the object's space: where the latest direction was taken, and that
  bool m_HasPrev = false, m_IsDisposed = false;
};

}  // namespace App::Main::TinyModule::Peel
