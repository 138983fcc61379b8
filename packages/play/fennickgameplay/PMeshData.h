#pragma once
#include "engine/render/MeshRenderer.h"

namespace Kestrum::GamePlay {

// One blend shape: for each frame its weight, and what it adds to each vertex.
struct BlendShapeInfo {
  int32_t count = 0;
  std::vector<float> weight;
  std::vector<std::vector<rt::Vector3>> deltaVertices, deltaNormals, deltaTangents;
};

struct SkinWeight {
  int32_t boneIndex = 0;
  float weight = 0;
};

// A whole mesh as plain lists, to be edited. What the mesh does not have is an empty list.
//
//   filter->mesh = PMeshTool::Combine(std::vector{PMeshData(table), PMeshData(cup)}, places).ToMesh();
struct PMeshData {
  std::vector<rt::Vector3> vertices, normals;
  std::vector<int32_t> triangles;  // sub-mesh after sub-mesh
  std::vector<rt::Vector4> tangents;
  std::vector<rt::Vector2> uv1, uv2;       // channels 0 and 1
  std::vector<SkinWeight> newBoneWeights;  // vertex after vertex
  std::vector<uint8_t> newBonePerVertex;
  std::vector<rt::SubMesh> subMeshes;
  std::vector<rt::Matrix4x4> bindposes;
  std::vector<BlendShapeInfo> blendShapeInfoes;

  PMeshData() = default;
  explicit PMeshData(const rt::Ref<rt::Mesh>& mesh);
  // Makes a new mesh without a name. Lists that do not fit together are an ArgumentException.
  rt::Ref<rt::Mesh> ToMesh() const;

  int32_t GetVertexCount() const { return int32_t(vertices.size()); }
  int32_t GetNormalCount() const { return int32_t(normals.size()); }
  int32_t GetTangentCount() const { return int32_t(tangents.size()); }
  int32_t GetUVCount() const { return int32_t(uv1.size()); }
  int32_t GetUV2Count() const { return int32_t(uv2.size()); }
  int32_t GetBlendShapeCount() const { return int32_t(blendShapeInfoes.size()); }
  int32_t GetTriangleCount() const { return int32_t(triangles.size() / 3); }
  int32_t GetSubMeshCount() const { return int32_t(subMeshes.size()); }
  void SetSubMeshCount(int32_t count) { subMeshes.resize(std::max(count, 0)); }
  // Every index but 1 gives channel 0.
  const std::vector<rt::Vector2>& GetUV(int32_t index) const { return index == 1 ? uv2 : uv1; }
  void SetBlendsShapeInfoes(const rt::Ref<rt::Mesh>& mesh, const rt::Matrix4x4& transform);
};

struct SubmeshInfo {
  int32_t meshIndex = 0, submeshIndex = 0;
  rt::Matrix4x4 Transform;
};

using Bones = std::vector<rt::Ref<rt::Transform>>;

struct SkinnedMeshInfo {
  PMeshData mesh;
  Bones bones;
  std::vector<BlendShapeInfo> blendShape;

  static std::vector<PMeshData> GetMeshArray(std::span<const SkinnedMeshInfo> infoes);
  static std::vector<Bones> GetBonesArray(std::span<const SkinnedMeshInfo> infoes);
};

// Something in a scene that draws a mesh.
class IMeshEntity {
 public:
  virtual ~IMeshEntity() = default;
  virtual rt::Ref<rt::Transform> GetTransform() const { return GetRenderer()->GetTransform(); }
  virtual PMeshData GetSharedMesh() const = 0;
  virtual void SetSharedMesh(const PMeshData& data) const = 0;
  bool SameMaterial(const IMeshEntity& other) const {
    return GetRenderer()->GetSharedMaterials() == other.GetRenderer()->GetSharedMaterials();
  }
  virtual rt::Ref<rt::Renderer> GetRenderer() const = 0;
};

struct PStaticMeshEntity : IMeshEntity {
  rt::Ref<rt::MeshFilter> filter;
  rt::Ref<rt::MeshRenderer> renderer;

  PStaticMeshEntity(rt::Ref<rt::MeshFilter> filter, rt::Ref<rt::MeshRenderer> renderer)
      : filter(std::move(filter)), renderer(std::move(renderer)) {}
  rt::Ref<rt::Transform> GetTransform() const override { return filter->GetTransform(); }
  PMeshData GetSharedMesh() const override { return PMeshData(filter->mesh); }
  void SetSharedMesh(const PMeshData& data) const override { filter->mesh = data.ToMesh(); }
  rt::Ref<rt::Renderer> GetRenderer() const override { return renderer; }
};

struct PSkinnedMeshEntity : IMeshEntity {
  rt::Ref<rt::SkinnedMeshRenderer> skinnedMeshRenderer;

  explicit PSkinnedMeshEntity(rt::Ref<rt::SkinnedMeshRenderer> renderer) : skinnedMeshRenderer(std::move(renderer)) {}
  // Its blend shapes are turned into the world's directions; its positions stay the mesh's own.
  PMeshData GetSharedMesh() const override;
  void SetSharedMesh(const PMeshData& data) const override { skinnedMeshRenderer->mesh = data.ToMesh(); }
  rt::Ref<rt::Renderer> GetRenderer() const override { return skinnedMeshRenderer; }

  static std::vector<std::vector<rt::Matrix4x4>> GetBindPoses(std::span<const PSkinnedMeshEntity> entitys);
  static std::vector<Bones> GetBones(std::span<const PSkinnedMeshEntity> entitys);
};

}  // namespace Kestrum::GamePlay
