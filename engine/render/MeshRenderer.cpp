#include "engine/render/MeshRenderer.h"

#include "engine/core/Describe.h"
#include "engine/tasks/Time.h"

namespace rt {
namespace {

void AddParts(const Ref<Mesh>& mesh, const Matrix4x4& matrix, const std::vector<Ref<Material>>& materials,
              std::vector<RendererDraw>& draws) {
  for (int i = 0; i < std::min(mesh->GetSubMeshCount(), static_cast<int>(materials.size())); ++i) {
    if (materials[i]) draws.push_back({mesh, i, materials[i], matrix, nullptr});
  }
}

// Calls use(matrix number, share) with shares that add up to 1.
template <class Use>
void ForEachShare(const BoneWeight& weight, size_t boneCount, Use use) {
  auto counts = [&](int k) { return weight.weights[k] > 0 && static_cast<size_t>(weight.bones[k]) < boneCount; };
  float total = 0;
  for (int k = 0; k < 4; ++k) total += counts(k) ? weight.weights[k] : 0;
  if (total == 0) return use(boneCount, 1.0f);
  for (int k = 0; k < 4; ++k) {
    if (counts(k)) use(weight.bones[k], weight.weights[k] / total);
  }
}

void Include(std::optional<Bounds>& box, const Bounds& more) {
  if (box) return box->Encapsulate(more);
  box = more;
}

}  // namespace

const Ref<Mesh>& MeshRenderer::FindMesh() const {
  static const Ref<Mesh> none;
  if (!_filter) _filter = GetComponent<MeshFilter>();
  return _filter ? _filter->mesh : none;
}
Bounds MeshRenderer::GetBounds() const {
  const Ref<Mesh>& mesh = FindMesh();
  return mesh ? TransformBounds(GetTransform()->GetLocalToWorldMatrix(), mesh->GetBounds())
              : Bounds{GetTransform()->GetPosition(), {}};
}
void MeshRenderer::CollectDraws(std::vector<RendererDraw>& draws) {
  if (const Ref<Mesh>& mesh = FindMesh())
    AddParts(mesh, GetTransform()->GetLocalToWorldMatrix(), GetSharedMaterials(), draws);
}

bool SkinnedMeshRenderer::IsSkinned() const {
  return !bones.empty() && mesh->bindPoses.size() == bones.size() && !mesh->boneWeights.empty() &&
         mesh->boneWeights.size() == static_cast<size_t>(mesh->GetVertexCount());
}

static Matrix4x4 GetMatrix(const SkinnedMeshRenderer& renderer, size_t bone) {
  if (bone >= renderer.bones.size() || !renderer.bones[bone]) return renderer.GetTransform()->GetLocalToWorldMatrix();
  return renderer.bones[bone]->GetLocalToWorldMatrix() * renderer.mesh->bindPoses[bone];
}

std::vector<Matrix4x4> SkinnedMeshRenderer::GetMatrices() const {
  std::vector<Matrix4x4> matrices(bones.size() + 1);
  for (size_t i = 0; i < matrices.size(); ++i) matrices[i] = GetMatrix(*this, i);
  return matrices;
}

void SkinnedMeshRenderer::Bind() const {
  if (_bound == mesh && _boundVersion == mesh->GetVersion() && _boxes.size() == bones.size() + 1) return;
  _bound = mesh;
  _boundVersion = mesh->GetVersion();
  _moved = nullptr;
  _boxes.assign(bones.size() + 1, std::nullopt);
  std::vector<Vector3> positions = mesh->GetVertices();
  for (size_t i = 0; i < positions.size(); ++i) {
    ForEachShare(mesh->boneWeights[i], bones.size(), [&](size_t bone, float) {
      Include(_boxes[bone], {positions[i], {}});
    });
  }
}

Bounds SkinnedMeshRenderer::GetBounds() const {
  if (!mesh) return {GetTransform()->GetPosition(), {}};
  if (!IsSkinned()) return TransformBounds(GetTransform()->GetLocalToWorldMatrix(), mesh->GetBounds());
  // A vertex lies between the places that its bones give it, so these boxes hold it and no vertex has to be moved.
  Bind();
  std::optional<Bounds> all;
  for (size_t i = 0; i < _boxes.size(); ++i) {
    if (_boxes[i]) Include(all, TransformBounds(GetMatrix(*this, i), *_boxes[i]));
  }
  return *all;
}

void SkinnedMeshRenderer::CollectDraws(std::vector<RendererDraw>& draws) {
  if (!mesh) return;
  if (!IsSkinned()) return AddParts(mesh, GetTransform()->GetLocalToWorldMatrix(), GetSharedMaterials(), draws);
  MoveByBones();
  AddParts(_moved, _toWorld, GetSharedMaterials(), draws);
}

void SkinnedMeshRenderer::BakeMesh(Mesh& baked) {
  baked.Clear();
  if (!mesh) return;
  if (IsSkinned()) MoveByBones();
  std::vector<Vector3> positions = (IsSkinned() ? _moved : mesh)->GetVertices();
  const Matrix4x4 toOwn = IsSkinned() ? GetTransform()->GetWorldToLocalMatrix() * _toWorld : Matrix4x4::Identity();
  for (Vector3& position : positions) position = toOwn.MultiplyPoint3x4(position);
  baked.SetVertices(positions);
  baked.SetSubMeshCount(mesh->GetSubMeshCount());
  for (int i = 0; const SubMesh& part : mesh->GetSubMeshes()) {
    baked.SetIndices(mesh->GetIndices(i), part.topology, i, part.baseVertex);
    ++i;
  }
}

void SkinnedMeshRenderer::MoveByBones() {
  Bind();
  const int64_t frame = Time::GetFrameCount();
  if (!_tracksMotion || _keptInFrame == frame) return MoveTo(GetMatrices());
  // After a pause out of sight, or with another mesh, nothing counts as moved.
  const bool wasSeen = std::exchange(_keptInFrame, frame) == frame - 1 && _moved;
  if (wasSeen) KeepPlaces();
  MoveTo(GetMatrices());
  if (!wasSeen) KeepPlaces();
}

void SkinnedMeshRenderer::KeepPlaces() {
  if (!std::exchange(_hasMotion, false)) return;
  std::vector<Vector4> places;
  for (Vector3 position : _moved->GetVertices()) {
    const Vector3 place = _toWorld.MultiplyPoint3x4(position);
    places.push_back({place.x, place.y, place.z, 2});
  }
  _moved->SetUVs(7, places);
}

void SkinnedMeshRenderer::MoveTo(std::vector<Matrix4x4> matrices) {
  if (_moved && matrices == _movedBy) return;
  _movedBy = std::move(matrices);
  _hasMotion = true;
  _toWorld = Matrix4x4::TRS({}, Quaternion::Identity(), {_movedBy[0].Determinant() < 0 ? -1.0f : 1.0f, 1, 1});
  if (!_moved) _moved = mesh->Clone();
  std::vector<Vector3> positions = mesh->GetVertices(), normals = mesh->GetNormals();
  for (size_t i = 0; i < positions.size(); ++i) {
    Vector3 position, normal;
    ForEachShare(mesh->boneWeights[i], bones.size(), [&](size_t bone, float share) {
      position += _movedBy[bone].MultiplyPoint3x4(positions[i]) * share;
      if (!normals.empty()) normal += _movedBy[bone].MultiplyVector(normals[i]) * share;
    });
    positions[i] = _toWorld.MultiplyPoint3x4(position);
    if (!normals.empty()) normals[i] = _toWorld.MultiplyVector(normal);
  }
  _moved->SetVertices(positions);
  if (!normals.empty()) _moved->SetNormals(normals);
}

RT_CLASS(MeshFilter, RT_BASES(Component), RT_FIELD(mesh));
RT_CLASS(MeshRenderer, RT_BASES(Renderer), RT_FIELD(lightmapIndex), RT_FIELD(lightmapScaleOffset));
RT_CLASS(SkinnedMeshRenderer, RT_BASES(Renderer), RT_FIELD(mesh), RT_FIELD(bones), RT_FIELD(rootBone));

}  // namespace rt
