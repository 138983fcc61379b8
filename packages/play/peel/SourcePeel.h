#pragma once
#include "engine/graphics/Mesh.h"

namespace App::Main::TinyModule::Peel {

// A surface of loose triangles, out of which spheres cut pieces.
class SourcePeel {
 public:
  struct VertexData {
    rt::Vector3 Position, Normal;
    rt::Vector2 Texcoord0;
  };
  using TriangleData = std::array<VertexData, 3>;
  using Triangles = std::vector<TriangleData>;

  // The skin is the first sub-mesh; the others stay as they are. A mesh without normals or texture coordinates is an
  // ArgumentException.
  void Read(const rt::Ref<rt::Mesh>& mesh);
  // Returns what it has cut out. Each triangle of the mesh that the sphere touches is first quartered `division` times,
  // at most 8, and those wholly inside go. Quarters that stay go whole when a later sphere touches them.
  Triangles Cull(rt::Vector3 center, float radius, int32_t division);
  void Apply(const rt::Ref<rt::Mesh>& mesh) const { Write(m_Triangles, mesh, m_OtherParts); }
  float GetMeshArea() const { return GetArea(m_Triangles); }
  void Clear() { *this = {}; }

  static float GetArea(const Triangles& triangles);
  // Makes the mesh hold these triangles alone, with a sub-mesh for each further part.
  static void Write(Triangles triangles, const rt::Ref<rt::Mesh>& mesh, const std::vector<Triangles>& otherParts = {});

 private:
  Triangles m_Triangles;
  std::vector<Triangles> m_OtherParts;
  std::vector<int32_t> m_TrianglesDivision;  // of the cut that made each; 0 for those of the mesh
};

}  // namespace App::Main::TinyModule::Peel
