#include "play/fennickgameplay/PMeshTool.h"

#include <numeric>

#include "engine/core/Log.h"
#include "play/fennickgameplay/internal/Collect.h"

namespace Kestrum::GamePlay::PMeshTool {

namespace {

using rt::Matrix4x4;
using rt::Vector3;

constexpr int32_t kChannels = 8;

template <class List>
auto& At(List& list, size_t index) {
  if (index >= list.size())
    throw rt::IndexOutOfRangeException("A mesh has no element " + std::to_string(index) + " in one of its lists.");
  return list[index];
}

int32_t Sum(const Counts& counts) { return std::accumulate(counts.begin(), counts.end(), 0); }

template <class V, class Move>
std::vector<V> Concatenate(Meshes meshes, std::vector<V> PMeshData::*list, Counts& counts, Matrices transforms,
                           Move move) {
  counts = Collect(meshes, [&](const PMeshData& mesh) { return int32_t((mesh.*list).size()); });
  std::vector<V> all;
  all.reserve(Sum(counts));
  for (size_t i = 0; i < meshes.size(); ++i) {
    const Matrix4x4 matrix = i < transforms.size() ? transforms[i] : Matrix4x4::Identity();
    for (const V& value : meshes[i].*list) all.push_back(std::invoke(move, matrix, value));
  }
  return all;
}

// Shows the other side of each triangle.
void TurnOver(std::span<int32_t> triangles) {
  for (size_t i = 0; i + 2 < triangles.size(); i += 3) std::swap(triangles[i + 1], triangles[i + 2]);
}

// The lists of a result that have an entry for each vertex, and how much each mesh has given.
struct Corners {
  Corners(Meshes meshes, Matrices transforms, bool uv2, ScaleOffsets st) : transforms(transforms) {
    data.vertices = CombineVertics(meshes, vertexCounts, transforms);
    data.normals = CombineNormals(meshes, normalCounts, transforms);
    KeepBesideVertices(data.normals, normalCounts);
    data.tangents = CombineTangents(meshes, tangentCounts, transforms);
    KeepBesideVertices(data.tangents, tangentCounts);
    data.uv1 = CombineUV(meshes, vertexCounts, 0);
    if (uv2) data.uv2 = CombineUV(meshes, vertexCounts, 1, st);
  }
  void AddTrianglesBySlot(Meshes meshes) {
    std::vector<SubMeshes> parts;
    const Indices all = CombineFacingOut(meshes, parts);
    data.triangles = CombineSameSubMeshTriangles(all, parts, data.subMeshes);
  }
  // Returns false when there are too many vertices.
  bool AddTrianglesAsTheyAre(Meshes meshes) {
    if (data.GetVertexCount() > UINT16_MAX) {
      rt::LogError("SubMesh vertices count must be lower of 65535");
      return false;
    }
    std::vector<SubMeshes> parts;
    data.triangles = CombineFacingOut(meshes, parts);
    int start = 0;
    for (const SubMeshes& own : parts)
      for (rt::SubMesh part : own) {
        part.firstIndex = std::exchange(start, start + part.indexCount);
        data.subMeshes.push_back(part);
      }
    return true;
  }
  SkinnedMeshInfo AddSkin(std::span<PMeshData> meshes, const Poses& poses, const Counts& boneCounts) {
    data.blendShapeInfoes = CombineBlendShapeInfo(meshes, vertexCounts, normalCounts, tangentCounts);
    CombineBoneWeights(meshes, boneCounts, data.newBonePerVertex, data.newBoneWeights);
    data.bindposes = poses;
    return {data, {}, data.blendShapeInfoes};
  }

  // A mesh that has none of these values gets zeros where another has some, or those would slip onto its vertices.
  template <class V>
  void KeepBesideVertices(std::vector<V>& values, Counts& counts) const {
    if (values.empty() || counts == vertexCounts) return;
    auto next = values.begin();
    for (size_t i = 0; i < counts.size(); ++i) {
      if (counts[i] == 0) next = values.insert(next, counts[i] = vertexCounts[i], V());
      next += counts[i];
    }
  }

  // A mirrored mesh would be seen from inside.
  Indices CombineFacingOut(Meshes meshes, std::vector<SubMeshes>& parts) const {
    Indices all = CombineTriangles(meshes, vertexCounts, parts);
    for (size_t i = 0, start = 0; i < meshes.size(); ++i) {
      const size_t count = meshes[i].GetTriangleCount() * 3;
      if (i < transforms.size() && transforms[i].Determinant() < 0) TurnOver(std::span(all).subspan(start, count));
      start += count;
    }
    return all;
  }

  const Matrices transforms;
  PMeshData data;
  Counts vertexCounts, normalCounts, tangentCounts;
};

// A renderer tells fronts from backs by its first bone, so the second of two arms that mirror each other would be seen
// from inside.
void FaceLikeTheFirst(std::span<PMeshData> meshes, const std::vector<Bones>& bones) {
  auto isMirrored = [&](size_t i) {
    return !meshes[i].bindposes.empty() && !bones[i].empty() && bones[i][0] &&
           (bones[i][0]->GetLocalToWorldMatrix() * meshes[i].bindposes[0]).Determinant() < 0;
  };
  for (size_t i = 1; i < meshes.size(); ++i)
    if (isMirrored(i) != isMirrored(0)) TurnOver(meshes[i].triangles);
}

// A mesh without normals or tangents has no place for their deltas.
void Widen(std::vector<std::vector<Vector3>>& frames, const Counts& counts, size_t mesh) {
  const int32_t count = At(counts, mesh), offset = std::accumulate(counts.begin(), counts.begin() + mesh, 0);
  for (std::vector<Vector3>& deltas : frames) {
    if (count > 0 && int32_t(deltas.size()) > count)
      throw rt::IndexOutOfRangeException("A blend shape is larger than its mesh.");
    std::vector<Vector3> wide(Sum(counts));
    if (count > 0) std::ranges::copy(deltas, wide.begin() + offset);
    deltas = std::move(wide);
  }
}

void MergeEqualMaterials(rt::Ref<rt::Mesh>& mesh, rt::Renderer& renderer) {
  std::vector<rt::Ref<rt::Material>> distinct;
  std::vector<Indices> slots;
  int32_t slot = 0;
  for (const auto& material : renderer.GetSharedMaterials()) {
    const size_t group = std::ranges::find(distinct, material) - distinct.begin();
    if (group == distinct.size()) {
      distinct.push_back(material);
      slots.emplace_back();
    }
    slots[group].push_back(slot++);
  }
  const auto merged = CombineSubmesh(PMeshData(mesh), false, slots).ToMesh();
  merged->SetName(mesh->GetName());
  mesh = merged;
  renderer.SetSharedMaterials(distinct);
}

}  // namespace

std::vector<Vector3> CombineVertics(Meshes meshs, Counts& vertexCounts, Matrices transforms) {
  return Concatenate(meshs, &PMeshData::vertices, vertexCounts, transforms, &Matrix4x4::MultiplyPoint3x4);
}

std::vector<Vector3> CombineNormals(Meshes meshes, Counts& normalCountPerMesh, Matrices transforms) {
  // Right for any scale, also of what is mirrored or flat. They grow with their mesh.
  return Concatenate(
      meshes, &PMeshData::normals, normalCountPerMesh, transforms, [](const Matrix4x4& matrix, Vector3 normal) {
        const Vector3 x = matrix.GetColumn(0).XYZ(), y = matrix.GetColumn(1).XYZ(), z = matrix.GetColumn(2).XYZ();
        const Vector3 turned = Cross(y, z) * normal.x + Cross(z, x) * normal.y + Cross(x, y) * normal.z;
        const float size = std::sqrt(matrix.GetLossyScale().SqrMagnitude() / 3);
        return size == 0 ? Vector3() : turned / (matrix.Determinant() < 0 ? -size : size);
      });
}

std::vector<rt::Vector4> CombineTangents(Meshes meshes, Counts& tangentCountPerMesh, Matrices transforms) {
  return Concatenate(meshes, &PMeshData::tangents, tangentCountPerMesh, transforms,
                     [](const Matrix4x4& matrix, rt::Vector4 tangent) {
                       const Vector3 turned = matrix.MultiplyVector(tangent.XYZ());
                       return rt::Vector4{turned.x, turned.y, turned.z, 0};
                     });
}

std::vector<rt::Vector2> CombineUV(Meshes meshes, const Counts& vertexCounts, int32_t index, ScaleOffsets lightmapST) {
  if (index < 0 || index >= kChannels) return {};
  std::vector<rt::Vector2> all(Sum(Collect(meshes, &PMeshData::GetVertexCount)));
  for (size_t i = 0, offset = 0; i < meshes.size(); offset += At(vertexCounts, i++)) {
    const rt::Vector4 st = lightmapST.empty() ? ST : At(lightmapST, i);
    size_t place = offset;
    for (const rt::Vector2 uv : meshes[i].GetUV(index)) At(all, place++) = {st.z + st.x * uv.x, st.w + st.y * uv.y};
  }
  return all;
}

Indices CombineTriangles(Meshes meshes, const Counts& vertexCounts, std::vector<SubMeshes>& subTriangles) {
  subTriangles = Collect(meshes, &PMeshData::subMeshes);
  Indices all;
  all.reserve(3 * Sum(Collect(meshes, &PMeshData::GetTriangleCount)));
  int32_t offset = 0;
  for (size_t i = 0; i < meshes.size(); offset += At(vertexCounts, i++))
    for (int32_t k = 0; k < meshes[i].GetTriangleCount() * 3; ++k) all.push_back(meshes[i].triangles[k] + offset);
  return all;
}

std::span<const int32_t> GetIndices(const Indices& source, const rt::SubMesh& part) {
  if (part.firstIndex < 0 || part.indexCount < 0 || size_t(part.firstIndex) + part.indexCount > source.size())
    throw rt::IndexOutOfRangeException("A sub-mesh lies outside its mesh's indices.");
  return std::span(source).subspan(part.firstIndex, part.indexCount);
}

Indices CombineSameSubMeshTriangles(const Indices& source, const std::vector<SubMeshes>& sourceSubMeshs,
                                    SubMeshes& subMeshs) {
  std::vector<SubMeshes> slots(At(sourceSubMeshs, 0).size());
  int start = 0;
  for (const SubMeshes& own : sourceSubMeshs) {
    for (size_t k = 0; k < slots.size(); ++k) slots[k].emplace_back(At(own, k)).firstIndex += start;
    start += Sum(Collect(own, &rt::SubMesh::indexCount));
  }
  return CombineSubmeshTriangles(source, slots, subMeshs);
}

Indices CombineSubmeshTriangles(const Indices& source, const std::vector<SubMeshes>& sourceSubMeshs,
                                SubMeshes& subMeshs) {
  Indices all;
  all.reserve(source.size());
  subMeshs.clear();
  for (const SubMeshes& group : sourceSubMeshs) {
    const int start = int(all.size());
    for (const rt::SubMesh& part : group) std::ranges::copy(GetIndices(source, part), std::back_inserter(all));
    subMeshs.push_back({rt::Topology::Triangles, start, int(all.size()) - start});
  }
  return all;
}

PMeshData Combine(Meshes meshes, Matrices transforms, bool uv2, ScaleOffsets st) {
  if (meshes.empty()) return {};
  Corners result(meshes, transforms, uv2, st);
  result.AddTrianglesBySlot(meshes);
  return std::move(result.data);
}

PMeshData CombineAsSub(Meshes meshes, Matrices transforms, bool uv2, ScaleOffsets st) {
  Corners result(meshes, transforms, uv2, st);
  return result.AddTrianglesAsTheyAre(meshes) ? std::move(result.data) : PMeshData();
}

PMeshData CombineSubmesh(const PMeshData& source, bool, const std::vector<Indices>& index) {
  const auto groups = Collect(index, [&](const Indices& group) {
    return Collect(group, [&](int32_t part) { return At(source.subMeshes, part); });
  });
  PMeshData result = source;
  result.triangles = CombineSubmeshTriangles(source.triangles, groups, result.subMeshes);
  return result;
}

void CombineSubMeshAndMaterial(const PStaticMeshEntity& entity, bool) {
  MergeEqualMaterials(entity.filter->mesh, *entity.renderer);
}

void CombineSubMeshAndMaterial(const PSkinnedMeshEntity& entity, bool) {
  MergeEqualMaterials(entity.skinnedMeshRenderer->mesh, *entity.skinnedMeshRenderer);
}

std::vector<BlendShapeInfo> CombineBlendShapeInfo(std::span<PMeshData> meshes, const Counts& vertexCountPerMesh,
                                                  const Counts& normalCountPerMesh, const Counts& tangentCountPerMesh) {
  std::vector<BlendShapeInfo> all;
  for (size_t i = 0; i < meshes.size(); ++i)
    for (BlendShapeInfo& shape : meshes[i].blendShapeInfoes) {
      Widen(shape.deltaVertices, vertexCountPerMesh, i);
      Widen(shape.deltaNormals, normalCountPerMesh, i);
      Widen(shape.deltaTangents, tangentCountPerMesh, i);
      all.push_back(shape);
    }
  return all;
}

void CombineBoneWeights(Meshes meshes, const Counts& bonesCountPerMesh, std::vector<uint8_t>& bonePerVertex,
                        std::vector<SkinWeight>& boneWeights) {
  bonePerVertex.clear();
  boneWeights.clear();
  int32_t offset = 0;
  for (size_t i = 0; i < meshes.size(); offset += At(bonesCountPerMesh, i++)) {
    std::ranges::copy(meshes[i].newBonePerVertex, std::back_inserter(bonePerVertex));
    // The weights of later meshes would slip onto the vertices of one that has none.
    if (meshes[i].newBonePerVertex.empty()) bonePerVertex.resize(bonePerVertex.size() + meshes[i].vertices.size());
    for (const SkinWeight& own : meshes[i].newBoneWeights) boneWeights.push_back({own.boneIndex + offset, own.weight});
  }
}

Poses CombineBonesTransforms(const std::vector<Poses>& bindPoses, const std::vector<Bones>& bones, Bones& newBones,
                             Counts& countPerMesh) {
  countPerMesh = Collect(bindPoses, [](const Poses& own) { return int32_t(own.size()); });
  newBones.clear();
  Poses all;
  for (size_t i = 0; i < bindPoses.size(); ++i)
    for (size_t k = 0; k < bindPoses[i].size(); ++k) {
      newBones.push_back(At(At(bones, i), k));
      all.push_back(bindPoses[i][k]);
    }
  return all;
}

Poses CombineBonesTransforms(std::span<const PSkinnedMeshEntity> entitys, Bones& newBones, Counts& countPerMesh) {
  return CombineBonesTransforms(PSkinnedMeshEntity::GetBindPoses(entitys), PSkinnedMeshEntity::GetBones(entitys),
                                newBones, countPerMesh);
}

std::vector<Poses> BindPoses(Meshes meshes) { return Collect(meshes, &PMeshData::bindposes); }

SkinnedMeshInfo SkinnedCombine(std::span<PMeshData> meshes, Matrices transforms, const Poses& boneTransforms,
                               const Counts& bonesCountPerMesh, bool uv2, ScaleOffsets st) {
  if (meshes.empty()) return {};
  Corners result(meshes, transforms, uv2, st);
  result.AddTrianglesBySlot(meshes);
  return result.AddSkin(meshes, boneTransforms, bonesCountPerMesh);
}

SkinnedMeshInfo SkinnedCombine(std::span<const PSkinnedMeshEntity> entitys, bool uv2) {
  Bones bones;
  Counts counts;
  const Poses poses = CombineBonesTransforms(entitys, bones, counts);
  auto meshes = Collect(entitys, &PSkinnedMeshEntity::GetSharedMesh);
  FaceLikeTheFirst(meshes, PSkinnedMeshEntity::GetBones(entitys));
  // What bones move has no place in a light map, and so no scale or offset.
  SkinnedMeshInfo result = SkinnedCombine(meshes, {}, poses, counts, uv2);
  result.bones = std::move(bones);
  return result;
}

SkinnedMeshInfo SkinnedCombineAsSub(std::span<SkinnedMeshInfo> meshInfoes, Matrices transforms, bool uv2,
                                    ScaleOffsets st) {
  auto meshes = SkinnedMeshInfo::GetMeshArray(meshInfoes);
  const auto bonesPerMesh = SkinnedMeshInfo::GetBonesArray(meshInfoes);
  FaceLikeTheFirst(meshes, bonesPerMesh);
  Corners corners(meshes, transforms, uv2, st);
  if (!corners.AddTrianglesAsTheyAre(meshes)) return {};
  Bones bones;
  Counts counts;
  const Poses poses = CombineBonesTransforms(BindPoses(meshes), bonesPerMesh, bones, counts);
  SkinnedMeshInfo result = corners.AddSkin(meshes, poses, counts);
  result.bones = std::move(bones);
  for (size_t i = 0; i < meshes.size(); ++i)
    meshInfoes[i].mesh.blendShapeInfoes = std::move(meshes[i].blendShapeInfoes);
  return result;
}

std::vector<BlendShapeInfo> GetBlendShapeInfo(const rt::Ref<rt::Mesh>& mesh, const Matrix4x4& transform) {
  auto turn = [&](const std::vector<Vector3>& deltas) {
    auto turned = Collect(deltas, [&](Vector3 delta) { return transform.MultiplyVector(delta); });
    turned.resize(mesh->GetVertexCount());
    return turned;
  };
  return Collect(mesh->blendShapes, [&](const rt::BlendShape& shape) {
    BlendShapeInfo info{int32_t(shape.frames.size())};
    for (const rt::BlendShape::Frame& frame : shape.frames) {
      info.weight.push_back(frame.weight);
      info.deltaVertices.push_back(turn(frame.positions));
      info.deltaNormals.push_back(turn(frame.normals));
      info.deltaTangents.push_back(turn(frame.tangents));
    }
    return info;
  });
}

void SetBlendShapeInfo(const rt::Ref<rt::Mesh>& mesh, const std::vector<BlendShapeInfo>& infoes) {
  for (size_t i = 0; i < infoes.size(); ++i) {
    const BlendShapeInfo& info = infoes[i];
    rt::BlendShape shape{mesh->GetName() + std::to_string(i)};
    for (int32_t k = 0; k < info.count; ++k)
      shape.frames.push_back(
          {At(info.weight, k), At(info.deltaVertices, k), At(info.deltaNormals, k), At(info.deltaTangents, k)});
    if (info.count > 0) mesh->blendShapes.push_back(std::move(shape));
  }
}

std::vector<rt::Vector2> GetUV(const rt::Ref<rt::Mesh>& mesh, int32_t index) {
  return index >= 0 && index < kChannels ? mesh->GetUVs(index) : std::vector<rt::Vector2>();
}

}  // namespace Kestrum::GamePlay::PMeshTool
