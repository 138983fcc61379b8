#pragma once
#include "engine/graphics/Mesh.h"
#include "rendering/corvane/math/Triangle.h"

namespace Kestrum::Tundri3D {

// A copy of a mesh's positions and of the triangles of its first part, which jobs may read. A mesh that is not
// readable gives an empty one, and a part of lines or points has no triangles.
struct Surface {
  Surface() = default;
  explicit Surface(const rt::Mesh& mesh) {
    if (!mesh.IsReadable()) return;
    vertices = mesh.GetVertices();
    const auto& part = mesh.GetSubMeshes()[0];
    if (part.topology == rt::Topology::Triangles) indices = mesh.GetTriangles();
    for (int& index : indices) index += part.baseVertex;
  }
  int GetTriangleCount() const { return int(indices.size() / 3); }
  ::Corvane::Math::Triangle GetTriangle(int i) const {
    return {vertices[indices[i * 3]], vertices[indices[i * 3 + 1]], vertices[indices[i * 3 + 2]]};
  }

  std::vector<rt::Vector3> vertices;
  std::vector<int> indices;
};

}  // namespace Kestrum::Tundri3D
