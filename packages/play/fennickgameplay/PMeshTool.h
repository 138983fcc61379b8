#pragma once
#include "play/fennickgameplay/PMeshData.h"

// Makes one mesh of several. `transforms` move the meshes of the same index, and may be fewer. `st` holds each mesh's
// scale (x, y) and offset (z, w) in the light map, or nothing. An index that leads nowhere is an
// IndexOutOfRangeException.
namespace Kestrum::GamePlay::PMeshTool {

using Meshes = std::span<const PMeshData>;
using Matrices = std::span<const rt::Matrix4x4>;
using ScaleOffsets = std::span<const rt::Vector4>;
using Counts = std::vector<int32_t>;
using Indices = std::vector<int32_t>;
using SubMeshes = std::vector<rt::SubMesh>;
using Poses = std::vector<rt::Matrix4x4>;

constexpr rt::Vector4 ST{1, 1, 0, 0};

// Sub-mesh k of the result holds sub-mesh k of every mesh. The first mesh decides how many there are.
PMeshData Combine(Meshes meshes, Matrices transforms = {}, bool uv2 = false, ScaleOffsets st = {});
// Every sub-mesh stays one. Above 65535 vertices it logs an error and returns an empty record.
PMeshData CombineAsSub(Meshes meshes, Matrices transforms = {}, bool uv2 = false, ScaleOffsets st = {});
// Each list of `index` names the sub-meshes that become one.
PMeshData CombineSubmesh(const PMeshData& source, bool uv2, const std::vector<Indices>& index);
// These give the renderer a new mesh in which sub-meshes of one material are one, and each material once.
void CombineSubMeshAndMaterial(const PStaticMeshEntity& entity, bool uv2 = false);
void CombineSubMeshAndMaterial(const PSkinnedMeshEntity& entity, bool uv2 = false);

// The same with bones and blend shapes. A bone of two meshes is listed twice. The blend shapes of the meshes that are
// given are widened in place to the whole result, so those records cannot be combined once more.
SkinnedMeshInfo SkinnedCombine(std::span<PMeshData> meshes, Matrices transforms, const Poses& boneTransforms,
                               const Counts& bonesCountPerMesh, bool uv2 = false, ScaleOffsets st = {});
SkinnedMeshInfo SkinnedCombine(std::span<const PSkinnedMeshEntity> entitys, bool uv2 = false);
SkinnedMeshInfo SkinnedCombineAsSub(std::span<SkinnedMeshInfo> meshInfoes, Matrices transforms = {}, bool uv2 = false,
                                    ScaleOffsets st = {});

// The steps of the above. Each tells how much every mesh has given.
std::vector<rt::Vector3> CombineVertics(Meshes meshs, Counts& vertexCounts, Matrices transforms = {});
std::vector<rt::Vector3> CombineNormals(Meshes meshes, Counts& normalCountPerMesh, Matrices transforms = {});
// The w of every tangent becomes 0.
std::vector<rt::Vector4> CombineTangents(Meshes meshes, Counts& tangentCountPerMesh, Matrices transforms = {});
// Returns nothing for a channel outside 0 to 7.
std::vector<rt::Vector2> CombineUV(Meshes meshes, const Counts& vertexCounts, int32_t index,
                                   ScaleOffsets lightmapST = {});
Indices CombineTriangles(Meshes meshes, const Counts& vertexCounts, std::vector<SubMeshes>& subTriangles);
Indices CombineSameSubMeshTriangles(const Indices& source, const std::vector<SubMeshes>& sourceSubMeshs,
                                    SubMeshes& subMeshs);
Indices CombineSubmeshTriangles(const Indices& source, const std::vector<SubMeshes>& sourceSubMeshs,
                                SubMeshes& subMeshs);
std::vector<BlendShapeInfo> CombineBlendShapeInfo(std::span<PMeshData> meshes, const Counts& vertexCountPerMesh,
                                                  const Counts& normalCountPerMesh, const Counts& tangentCountPerMesh);
void CombineBoneWeights(Meshes meshes, const Counts& bonesCountPerMesh, std::vector<uint8_t>& bonePerVertex,
                        std::vector<SkinWeight>& boneWeights);
Poses CombineBonesTransforms(const std::vector<Poses>& bindPoses, const std::vector<Bones>& bones, Bones& newBones,
                             Counts& countPerMesh);
Poses CombineBonesTransforms(std::span<const PSkinnedMeshEntity> entitys, Bones& newBones, Counts& countPerMesh);
std::vector<Poses> BindPoses(Meshes meshes);

// Returns the mesh's blend shapes, with their deltas turned by the matrix.
std::vector<BlendShapeInfo> GetBlendShapeInfo(const rt::Ref<rt::Mesh>& mesh, const rt::Matrix4x4& transform);
// Adds blend shapes that are named after the mesh and their number.
void SetBlendShapeInfo(const rt::Ref<rt::Mesh>& mesh, const std::vector<BlendShapeInfo>& infoes);
std::span<const int32_t> GetIndices(const Indices& source, const rt::SubMesh& part);
// Returns nothing for a channel outside 0 to 7.
std::vector<rt::Vector2> GetUV(const rt::Ref<rt::Mesh>& mesh, int32_t index);

// Clamps indices to 16 bits.
template <class Index>
std::vector<uint16_t> Transfer(const std::vector<Index>& indices) {
  std::vector<uint16_t> result;
  for (const Index index : indices) result.push_back(uint16_t(std::clamp<int64_t>(index, 0, UINT16_MAX)));
  return result;
}
template <class T>
int32_t Count(const std::vector<std::vector<T>>& arrays) {
  int32_t count = 0;
  for (const auto& array : arrays) count += int32_t(array.size());
  return count;
}

}  // namespace Kestrum::GamePlay::PMeshTool
