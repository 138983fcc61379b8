#pragma once
#include "engine/graphics/Mesh.h"

namespace App::Main::TinyModule::CandyFloss {

// One layer of a ball of floss, in slices along y. As a slice fills, its vertices appear once round the axis, from -z
// over -x. The mesh gets that as the fourth number of each position.
class CandyFlossSegmentMesh {
 public:
  // Takes the mesh's shape, and writes it back with nothing shown.
  void Load(const rt::Ref<rt::Mesh>& mesh, int32_t segments);
  void Apply(const rt::Ref<rt::Mesh>& mesh, bool markNoLongerReadable = false);
  void Dispose() { *this = {}; }

  int32_t GetSegmentsCount() const { return int32_t(m_Segments.size()); }
  float GetSegmentSize() const { return (m_VerticesRange.y - m_VerticesRange.x) / float(m_Segments.size()); }
  // Returns how full it is, from 0 to 1.
  float GetPercent() const;
  // Returns its lowest and its highest y.
  rt::Vector2 GetVerticesRange() const { return m_VerticesRange; }
  float GetHeight(int32_t segmentIndex) const {
    return m_VerticesRange.x + GetSegmentSize() * (float(segmentIndex) + 0.5f);
  }
  int32_t GetSegmentIndex(float y) const;
  float GetRadius(rt::Vector3 scale) const { return std::max(scale.x * m_Radius.x, scale.z * m_Radius.y); }
  // Returns what did not fit.
  float AddSegment(int32_t index, float value);

 private:
  struct VertexData {
    rt::Vector3 Vertex;
    float Alpha = 0;
    rt::Vector3 Normal;
    rt::Vector2 Texcoord0s;
  };
  std::vector<VertexData> m_VertexDatas;
  std::vector<int> m_Indices;
  std::vector<float> m_Segments;
  rt::Vector2 m_VerticesRange, m_Radius;
};

}  // namespace App::Main::TinyModule::CandyFloss
