#include "engine/render/MeshRenderer.h"

#include "engine/core/Describe.h"

namespace rt {
namespace {

void AddParts(const Ref<Mesh>& mesh, const Matrix4x4& matrix, const std::vector<Ref<Material>>& materials,
              std::vector<RendererDraw>& draws) {
  for (int i = 0; i < std::min(mesh->GetSubMeshCount(), static_cast<int>(materials.size())); ++i) {
    if (materials[i]) draws.push_back({mesh, i, materials[i], matrix, nullptr});
  }
}

}  // namespace

Bounds MeshRenderer::GetBounds() const {
  auto filter = GetComponent<MeshFilter>();
  return filter && filter->mesh ? TransformBounds(GetTransform()->GetLocalToWorldMatrix(), filter->mesh->GetBounds())
                                : Bounds{GetTransform()->GetPosition(), {}};
}
void MeshRenderer::CollectDraws(std::vector<RendererDraw>& draws) {
  auto filter = GetComponent<MeshFilter>();
  if (filter && filter->mesh) AddParts(filter->mesh, GetTransform()->GetLocalToWorldMatrix(), GetSharedMaterials(), draws);
}

Bounds SkinnedMeshRenderer::GetBounds() const {
  const Ref<Transform>& frame = rootBone ? rootBone : GetTransform();
  return mesh ? TransformBounds(frame->GetLocalToWorldMatrix(), mesh->GetBounds()) : Bounds{frame->GetPosition(), {}};
}

void SkinnedMeshRenderer::CollectDraws(std::vector<RendererDraw>& draws) {
  if (!mesh) return;
  bool moves = !bones.empty() && mesh->bindPoses.size() == bones.size() &&
               mesh->boneWeights.size() == static_cast<size_t>(mesh->GetVertexCount());
  if (!moves) return AddParts(mesh, GetTransform()->GetLocalToWorldMatrix(), GetSharedMaterials(), draws);
  MoveByBones();
  AddParts(_moved, Matrix4x4::Identity(), GetSharedMaterials(), draws);
}

void SkinnedMeshRenderer::MoveByBones() {
  if (!_moved || !(_movedFrom == mesh) || _movedVersion != mesh->GetVersion()) {
    _moved = mesh->Clone();
    _movedFrom = mesh;
    _movedVersion = mesh->GetVersion();
  }
  std::vector<Matrix4x4> matrices(bones.size(), GetTransform()->GetLocalToWorldMatrix());
  for (size_t i = 0; i < bones.size(); ++i) {
    if (bones[i]) matrices[i] = bones[i]->GetLocalToWorldMatrix() * mesh->bindPoses[i];
  }
  std::vector<Vector3> positions = mesh->GetVertices(), normals = mesh->GetNormals();
  for (size_t i = 0; i < positions.size(); ++i) {
    const BoneWeight& weight = mesh->boneWeights[i];
    Vector3 position, normal;
    for (int k = 0; k < 4; ++k) {
      if (weight.weights[k] == 0 || static_cast<size_t>(weight.bones[k]) >= matrices.size()) continue;
      const Matrix4x4& matrix = matrices[weight.bones[k]];
      position += matrix.MultiplyPoint3x4(positions[i]) * weight.weights[k];
      if (!normals.empty()) normal += matrix.MultiplyVector(normals[i]) * weight.weights[k];
    }
    positions[i] = position;
    if (!normals.empty()) normals[i] = normal;
  }
  _moved->SetVertices(positions);
  if (!normals.empty()) _moved->SetNormals(normals);
}

}  // namespace rt

RT_CLASS(rt::MeshFilter, RT_BASES(rt::Component), RT_FIELD(mesh));
RT_CLASS(rt::MeshRenderer, RT_BASES(rt::Renderer));
RT_CLASS(rt::SkinnedMeshRenderer, RT_BASES(rt::Renderer), RT_FIELD(mesh), RT_FIELD(bones), RT_FIELD(rootBone));
