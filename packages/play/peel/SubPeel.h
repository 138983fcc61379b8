#pragma once
#include "play/peel/SourcePeel.h"

namespace App::Main::TinyModule::Peel {

// The strip that has been peeled off so far, with the way that the cuts have gone.
class SubPeel {
 public:
  // Adds what a cut has removed. The cut has come `delta` further than the last, along the tangent.
  void Append(const SourcePeel::Triangles& vertexDatas, rt::Vector3 controlPoint, rt::Vector3 controlTangent,
              rt::Vector3 controlNormal, float delta);
  void ApplyTransform(const rt::Matrix4x4& mat);
  // Writes it into the mesh rolled up around x. The newest cut lies at (0, -radius, 0), and the roll gets tighter until
  // it reaches the axis after `maxLength`.
  void Apply(const rt::Ref<rt::Mesh>& mesh, float radius, float maxLength, float tolerance) const;
  float GetMeshArea() const { return m_MeshArea; }
  void Clear() { *this = {}; }

 private:
  struct Control {
    rt::Vector3 point, tangent, normal;
    float weight = 0;  // the way that the cuts have gone since
  };

  SourcePeel::Triangles m_Triangles;
  std::vector<std::array<size_t, 3>> m_Nearest;  // the control that is nearest to each corner
  std::vector<Control> m_Controls;
  float m_MeshArea = 0;
};

}  // namespace App::Main::TinyModule::Peel
