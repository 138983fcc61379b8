#pragma once
#include "engine/graphics/Mesh.h"
#include "engine/graphics/Texture2D.h"
#include "engine/math/Shapes.h"

namespace Kestrum {

// Morphs a mesh step by step into another shape of as many vertices, all over or where a brush touches it, and paints
// how far each place has come into a texture. The mesh and the texture change in Apply alone.
//
//   dough.Initialize(mesh, 128);  dough.SetTarget(flat, 1);
//   dough.Increase(ray, 0.2f, 0.05f, 0.1f);  dough.Apply();
//
// What needs a target throws InvalidOperationException until there is one.
class ProgrammedTransitionMesh {
 public:
  // The mesh needs texture coordinates, or this is an ArgumentException.
  void Initialize(const rt::Ref<rt::Mesh>& baseMesh, int32_t resolution);
  // The target lies that share of the way from the present shape to these positions.
  void SetTarget(std::span<const rt::Vector3> vertices, float precent = 1);
  void SetSourceAsTarget();
  // One step around the place where the ray hits the mesh from the front. The radius is in texture coordinates.
  void Increase(const rt::Ray& localRay, float uvRadius, float vertexStrength, float pixelStrength);
  // One step all over.
  void Increase(float vertexStrength, float pixelStrength);
  void CompleteMesh();
  void ClearProgressMap();
  // Makes the present shape the one that progress is counted from.
  void OverrideSource();
  void Apply();
  void Dispose();

  const rt::Ref<rt::Texture2D>& GetProgressMap() const { return m_ProgressMap; }
  // Returns the starting positions, enlarged as far as it takes to give every triangle an area that rays can hit.
  const std::vector<rt::Vector3>& GetSource() const { return m_SourceVertices; }
  // These two run from 0 to 1.
  float GetVertexProgress();
  float GetPixelProgress();
  bool IsCompleted() { return GetVertexProgress() == 1 && GetPixelProgress() == 1; }

 private:
  template <class Job>
  void ForEach(size_t count, Job job) const;
  template <class Value, class Join>
  double Reduce(size_t count, double start, Value value, Join join) const;
  float FindSmallestArea() const;
  std::vector<int> FindPoints() const;
  std::vector<int> FindSmoothed() const;
  std::optional<rt::Vector2> FindBrushCenter(rt::Ray ray) const;
  void CheckTarget() const;
  void UploadProgress();
  void UpdateNormals();

  std::vector<rt::Vector3> m_SourceVertices, m_CurrentVertices, m_TargetVertices;
  std::vector<rt::Vector2> m_Texcoord0;
  std::vector<int> m_Indices;
  std::vector<int> m_Points;      // the number of each vertex's point; vertices at one place share it
  std::vector<int> m_Smoothed;    // the first vertex of the same point that had the same normal
  std::vector<float> m_Progress;  // from 0 to 1: in bytes, small steps would come to nothing
  float m_UniformScale = 1;
  float m_VertexProgress = -1, m_PixelProgress = 0;  // below 0 they have to be worked out
  int32_t m_Resolution = 0;
  rt::Ref<rt::Texture2D> m_ProgressMap;
  rt::Ref<rt::Mesh> m_BaseMesh;
  bool m_MultiThreads = false;
};

}  // namespace Kestrum
