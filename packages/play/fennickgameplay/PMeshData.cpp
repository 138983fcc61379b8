#include "play/fennickgameplay/PMeshData.h"

#include <numeric>

#include "play/fennickgameplay/PMeshTool.h"
#include "play/fennickgameplay/internal/Collect.h"

namespace Kestrum::GamePlay {

namespace {

// The engine moves a vertex by four bones at most: those that weigh most.
std::vector<rt::BoneWeight> PackWeights(const std::vector<uint8_t>& counts, const std::vector<SkinWeight>& weights) {
  if (std::accumulate(counts.begin(), counts.end(), size_t()) != weights.size())
    throw rt::ArgumentException("The skin weights do not match their counts.");
  std::vector<rt::BoneWeight> packed;
  std::vector<SkinWeight> own;
  auto next = weights.begin();
  for (const uint8_t count : counts) {
    own.assign(next, next + count);
    next += count;
    if (count > 4) std::ranges::sort(own, std::greater(), &SkinWeight::weight);
    rt::BoneWeight& vertex = packed.emplace_back();
    for (size_t i = 0; i < std::min<size_t>(count, 4); ++i) {
      vertex.bones[i] = own[i].boneIndex;
      vertex.weights[i] = own[i].weight;
    }
  }
  return packed;
}

}  // namespace

PMeshData::PMeshData(const rt::Ref<rt::Mesh>& mesh)
    : vertices(mesh->GetVertices()),
      normals(mesh->GetNormals()),
      tangents(mesh->GetTangents()),
      uv1(mesh->GetUVs(0)),
      uv2(mesh->GetUVs(1)),
      bindposes(mesh->bindPoses) {
  for (const rt::SubMesh& part : mesh->GetSubMeshes()) {
    subMeshes.push_back({part.topology, int(triangles.size()), part.indexCount});
    for (int i = 0; i < part.indexCount; ++i)
      triangles.push_back(int32_t(mesh->GetAllIndices()[part.firstIndex + i]) + part.baseVertex);
  }
  for (const rt::BoneWeight& vertex : mesh->boneWeights) {
    const size_t before = newBoneWeights.size();
    for (size_t i = 0; i < vertex.bones.size(); ++i)
      if (vertex.weights[i] != 0) newBoneWeights.push_back({vertex.bones[i], vertex.weights[i]});
    newBonePerVertex.push_back(uint8_t(newBoneWeights.size() - before));
  }
  SetBlendsShapeInfoes(mesh, rt::Matrix4x4::Identity());
}

rt::Ref<rt::Mesh> PMeshData::ToMesh() const {
  const auto mesh = rt::New<rt::Mesh>();
  mesh->bindPoses = bindposes;
  mesh->boneWeights = PackWeights(newBonePerVertex, newBoneWeights);
  mesh->SetVertices(vertices);
  mesh->SetUVs(0, uv1);
  mesh->SetUVs(1, uv2);
  mesh->SetNormals(normals);
  mesh->SetTangents(tangents);
  mesh->SetSubMeshCount(std::max(GetSubMeshCount(), 1));
  for (int32_t i = 0; i < GetSubMeshCount(); ++i)
    mesh->SetIndices(PMeshTool::GetIndices(triangles, subMeshes[i]), subMeshes[i].topology, i, subMeshes[i].baseVertex);
  PMeshTool::SetBlendShapeInfo(mesh, blendShapeInfoes);
  return mesh;
}

void PMeshData::SetBlendsShapeInfoes(const rt::Ref<rt::Mesh>& mesh, const rt::Matrix4x4& transform) {
  blendShapeInfoes = PMeshTool::GetBlendShapeInfo(mesh, transform);
}

std::vector<PMeshData> SkinnedMeshInfo::GetMeshArray(std::span<const SkinnedMeshInfo> infoes) {
  return Collect(infoes, &SkinnedMeshInfo::mesh);
}

std::vector<Bones> SkinnedMeshInfo::GetBonesArray(std::span<const SkinnedMeshInfo> infoes) {
  return Collect(infoes, &SkinnedMeshInfo::bones);
}

PMeshData PSkinnedMeshEntity::GetSharedMesh() const {
  PMeshData data(skinnedMeshRenderer->mesh);
  data.SetBlendsShapeInfoes(skinnedMeshRenderer->mesh, GetTransform()->GetLocalToWorldMatrix());
  return data;
}

std::vector<std::vector<rt::Matrix4x4>> PSkinnedMeshEntity::GetBindPoses(std::span<const PSkinnedMeshEntity> entitys) {
  return Collect(entitys, [](const PSkinnedMeshEntity& entity) { return entity.skinnedMeshRenderer->mesh->bindPoses; });
}

std::vector<Bones> PSkinnedMeshEntity::GetBones(std::span<const PSkinnedMeshEntity> entitys) {
  return Collect(entitys, [](const PSkinnedMeshEntity& entity) { return entity.skinnedMeshRenderer->bones; });
}

}  // namespace Kestrum::GamePlay
