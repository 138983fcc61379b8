#pragma once
#include <span>
#include <vector>

#include "engine/graphics/GraphicsResource.h"
#include "engine/graphics/GraphicsTypes.h"
#include "engine/math/Color.h"
#include "engine/math/Matrix.h"
#include "engine/scene/content/Authored.h"

namespace rt {

enum class VertexAttribute : uint8_t { Position, Normal, Tangent, Color, UV0, UV1, UV2, UV3, UV4, UV5, UV6, UV7 };
enum class VertexFormat : uint8_t { Float32, UNorm8 };
struct VertexElement {
  VertexAttribute attribute;
  VertexFormat format = VertexFormat::Float32;
  int components = 3;
  bool operator==(const VertexElement&) const = default;
  int GetSize() const { return components * (format == VertexFormat::Float32 ? 4 : 1); }
};

struct SubMesh {
  Topology topology = Topology::Triangles;
  int firstIndex = 0, indexCount = 0;
  int baseVertex = 0;  // is added to every index
};

struct BoneWeight {
  RT_RECORD(BoneWeight)
  std::array<int, 4> bones{};
  std::array<float, 4> weights{};
};

// Another form of a mesh, as what each of its frames adds to every vertex. Meshes carry them for the tools that work on
// them; no renderer shows them.
struct BlendShape {
  struct Frame {
    float weight = 0;
    std::vector<Vector3> positions, normals, tangents;
  };
  std::string name;
  std::vector<Frame> frames;
};

// A mesh as content has it.
struct MeshContent {
  RT_RECORD(MeshContent)
  std::vector<Vector3> vertices, normals;
  std::vector<Color32> colors;
  std::vector<Vector2> uvs, lightmapUVs;    // channels 0 and 1
  std::vector<std::vector<int>> triangles;  // of each sub-mesh
};

// Corners and the triangles between them. The front of a triangle is where its corners run clockwise.
//
// Vertices are records of the layout's elements, one after the other. They are written whole with SetVertexData, or
// attribute by attribute with the typed setters, which keep the layout themselves.
class Mesh : public GraphicsResource, public ISaveCallbacks {
  RT_OBJECT(Mesh)
  Mesh() = default;

  int GetVertexCount() const { return _vertexCount; }
  const std::vector<VertexElement>& GetLayout() const { return _layout; }
  int GetStride() const { return _stride; }
  std::span<const uint8_t> GetVertexData() const { return _vertices; }
  void SetVertexData(std::vector<VertexElement> layout, std::vector<uint8_t> data);
  template <class T>
  void SetVertexData(std::vector<VertexElement> layout, std::span<const T> records) {
    auto bytes = reinterpret_cast<const uint8_t*>(records.data());
    SetVertexData(std::move(layout), std::vector<uint8_t>(bytes, bytes + records.size_bytes()));
  }

  // Positions decide the number of vertices; the other attributes must come in the same number, and leave the layout
  // with an empty list. Getters give an empty list for what the mesh doesn't have.
  void SetVertices(std::span<const Vector3> positions);
  void SetNormals(std::span<const Vector3> normals);
  void SetTangents(std::span<const Vector4> tangents);
  void SetColors(std::span<const Color32> colors);
  void SetUVs(int channel, std::span<const Vector2> uvs);
  void SetUVs(int channel, std::span<const Vector4> uvs);
  std::vector<Vector3> GetVertices() const;
  std::vector<Vector3> GetNormals() const;
  std::vector<Vector4> GetTangents() const;
  std::vector<Color32> GetColors() const;
  std::vector<Vector2> GetUVs(int channel) const;

  // An index that no vertex has is an ArgumentOutOfRangeException.
  void SetTriangles(std::span<const int> triangles, int subMesh = 0) {
    SetIndices(triangles, Topology::Triangles, subMesh);
  }
  std::vector<int> GetTriangles(int subMesh = 0) const { return GetIndices(subMesh); }
  void SetIndices(std::span<const int> indices, Topology topology, int subMesh = 0, int baseVertex = 0);
  std::vector<int> GetIndices(int subMesh) const;
  int GetSubMeshCount() const { return static_cast<int>(_subMeshes.size()); }
  void SetSubMeshCount(int count);
  const std::vector<SubMesh>& GetSubMeshes() const { return _subMeshes; }
  const std::vector<uint32_t>& GetAllIndices() const { return _indices; }

  // The box around all positions, or the one that was set.
  const Bounds& GetBounds() const;
  void SetBounds(const Bounds& bounds);
  void RecalculateBounds();  // A mesh that is not readable keeps them.
  // Each vertex gets the mean direction of the triangles around it, large ones counting more.
  void RecalculateNormals();
  // Each vertex gets the direction in which u grows, across its normal. Does nothing without normals and channel 0.
  void RecalculateTangents();

  // What bones need that move the mesh: each vertex's bones, and each bone's inverse placement when they were bound.
  // Changed weights count once the vertices have been set again.
  std::vector<BoneWeight> boneWeights;
  std::vector<Matrix4x4> bindPoses;
  std::vector<BlendShape> blendShapes;

  // The vertices are given up as soon as the device has them. Until Clear, reading or writing them, and cloning, is an
  // InvalidOperationException.
  void MakeNonReadable();
  bool IsReadable() const { return _readable; }
  // The device calls this when it has taken the data.
  void OnUploaded();

  void Clear();
  Ref<Mesh> Clone() const;

  void BeforeSave() override;
  void AfterLoad() override;

 private:
  void SetAttribute(VertexElement element, const void* values, size_t count);
  template <class V>
  std::vector<V> GetAttribute(VertexAttribute attribute) const;
  void Arrange(const std::vector<VertexElement>& layout, int vertexCount);
  void CheckReadable() const;
  void CheckBoneWeights();
  void CheckIndices(std::span<const uint32_t> indices, int baseVertex, int vertexCount) const;

  std::vector<VertexElement> _layout;
  std::vector<uint8_t> _vertices;
  int _stride = 0, _vertexCount = 0;
  std::vector<uint32_t> _indices;
  std::vector<SubMesh> _subMeshes{1};
  mutable std::optional<Bounds> _bounds;
  bool _boundsGiven = false, _readable = true;
  MeshContent _content;  // only good while saving and loading
};

}  // namespace rt
