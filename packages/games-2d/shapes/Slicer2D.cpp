#include "games-2d/shapes/Slicer2D.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/graphics/Shader.h"
#include "engine/physics/SpringJoint2D.h"
#include "engine/scene/Layers.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/CopyPublicFields.h"
#include "games-2d/lua/views/LuaBehaviour.h"

namespace Kestrum::Modules::External::Slice2D {

RT_CLASS(SliceManager, RT_BASES(rt::Component), RT_FIELD(isDebug));
RT_CLASS(Slicer2D, RT_BASES(rt::Behaviour), RT_FIELD(mainTexture), RT_METHOD(Initialize), RT_METHOD(Delete));
RT_CLASS(SliceRendererBase, RT_BASES(rt::Behaviour), RT_METHOD(Render));
RT_CLASS(SliceMeshRenderer, RT_BASES(SliceRendererBase));

namespace {

using MathLib::Geometric;
using MathLib::PolyWithPoly;

// What is smaller vanishes, in square units.
constexpr float kSmallestArea = 0.25f;

// Of an outline without its holes.
float GetArea(const std::vector<Polygon>& outlines) {
  float area = 0;
  for (const Polygon& outline : outlines)
    area += Geometric::PolyArea(outline) * (&outline == &outlines.front() ? 1.f : -1.f);
  return area;
}

std::vector<Polygon> HolesOf(const std::vector<Polygon>& fixtures) {
  return fixtures.empty() ? std::vector<Polygon>() : std::vector(fixtures.begin() + 1, fixtures.end());
}

template <class T>
void AddOnce(std::vector<rt::Ref<T>>& list, const rt::Ref<T>& item) {
  if (std::ranges::find(list, item) == list.end()) list.push_back(item);
}

}  // namespace

void SliceManager::OnCreated() {
  if (rt::SceneManager::FindComponents<SliceManager>().size() > 1)
    rt::LogError("There is more than one SliceManager in your scene. There can be only one!");
}

bool SliceManager::Slice(const Polygon& clip, int masks) {
  bool isAnyCut = false;
  for (int layer = 0; layer < 32; ++layer)
    if (static_cast<uint32_t>(masks) >> layer & 1) isAnyCut |= Slice(clip, rt::Layers::GetName(layer));
  return isAnyCut;
}

bool SliceManager::Slice(const Polygon& clip, const std::string& mask) {
  const rt::Ref self(this);
  bool isAnyCut = false;
  for (const rt::Ref<Slicer2D>& slicer : std::vector(slicerDic[mask])) isAnyCut |= slicer->Slice(clip);
  for (const rt::Ref<Slicer2D>& gone : removeDic[mask]) std::erase(slicerDic[mask], gone);
  removeDic[mask].clear();
  return isAnyCut;
}

void SliceManager::AddSlicer(const std::string& mask, const rt::Ref<Slicer2D>& slicer) {
  AddOnce(slicerDic[mask], slicer);
}
void SliceManager::AddRemoveSlicer(const std::string& mask, const rt::Ref<Slicer2D>& slicer) {
  AddOnce(removeDic[mask], slicer);
}
void SliceManager::ClearSlicer() {
  slicerDic = {};
  removeDic = {};
}

void Slicer2D::OnStarted() {
  Initialize();
  layerMask = rt::Layers::GetName(GetSceneObject()->GetLayer());
  if (const auto manager = rt::SceneManager::FindComponent<SliceManager>()) {
    smanager = manager;
    manager->AddSlicer(layerMask, this);
  } else {
    rt::LogError("no SliceManager in the scene: " + ToString() + " cannot be cut through it");
  }
  const auto drawn = GetSceneObject()->AddComponent<SliceMeshRenderer>();
  renderer = drawn;
  drawn->Render();
}

void Slicer2D::OnDestroyed() {
  disposed = true;
  if (const auto manager = smanager.Lock()) manager->AddRemoveSlicer(layerMask, this);
}

void Slicer2D::Initialize() {
  fixtures.clear();
  const auto collider = GetComponent<rt::PolygonCollider2D>();
  if (!collider) return;
  for (const std::vector<rt::Vector2>& path : collider->paths) {
    Polygon& points = fixtures.emplace_back();
    for (rt::Vector2 point : path) points.push_back({point.x, point.y, 0});
  }
  size_t outer = 0;
  for (size_t i = 1; i < fixtures.size(); ++i)
    if (Geometric::GetPolyRelationShip(fixtures[outer], fixtures[i]) == PolyWithPoly::BINCLUDEA) outer = i;
  if (outer > 0) std::rotate(fixtures.begin(), fixtures.begin() + outer, fixtures.begin() + outer + 1);
}

bool Slicer2D::Slice(const Polygon& clip) {
  const rt::Ref self(this);
  if (disposed || fixtures.empty()) return false;
  const auto collider = GetComponent<rt::PolygonCollider2D>();
  const rt::Vector2 offset = collider ? collider->offset : rt::Vector2();
  Polygon copy;
  for (rt::Vector3 point : clip)
    copy.push_back(GetTransform()->InverseTransformPoint(point) - rt::Vector3{offset.x, offset.y, 0});
  const bool isCut = Slice(fixtures[0], std::move(copy));
  if (const auto drawn = renderer.Lock()) drawn->Render();
  return isCut;
}

bool Slicer2D::Slice(Polygon cliped, Polygon clip) {
  const rt::Ref self(this);
  if (disposed || fixtures.empty()) return false;
  const PolyWithPoly relation = Geometric::GetPolyRelationShip(cliped, clip);
  if (relation == PolyWithPoly::BINCLUDEA) {
    Delete();
    return false;
  }
  if (relation == PolyWithPoly::AINCLUDEB) return Hole(clip);
  if (relation != PolyWithPoly::INTERSECT) return false;

  const float before = GetArea(fixtures);
  std::vector<std::vector<Polygon>> pieces;
  float after = 0;
  for (Polygon& piece : WeilerAtherton(cliped, clip, PolyCollectionType::ASUBB)) {
    std::vector<Polygon> outlines;
    for (Polygon& hole : HolesOf(fixtures)) {
      const PolyWithPoly place = Geometric::GetPolyRelationShip(piece, hole);
      if (place == PolyWithPoly::AINCLUDEB) outlines.push_back(hole);
      if (place != PolyWithPoly::INTERSECT) continue;
      std::vector<Polygon> rest = WeilerAtherton(piece, hole, PolyCollectionType::ASUBB);
      if (!rest.empty()) piece = std::move(rest.front());
    }
    outlines.insert(outlines.begin(), std::move(piece));
    after += GetArea(outlines);
    pieces.push_back(std::move(outlines));
  }
  // Outlines that only touch can be followed the wrong way, which would fill a hole.
  if (pieces.empty() || after > before * 1.001f) return false;
  for (size_t i = 0; i + 1 < pieces.size(); ++i) {
    AddFixtures(CreateSceneObject(), pieces[i]);
    // The scripts on a piece begin at once, and may delete the shape.
    if (disposed) return false;
  }
  return AddFixtures(GetSceneObject(), pieces.back());
}

bool Slicer2D::Hole(const Polygon& clip) {
  const Polygon outline = fixtures[0];
  std::vector<Polygon> outlines;
  Polygon hole = clip;
  for (Polygon& other : HolesOf(fixtures)) {
    const PolyWithPoly relation = Geometric::GetPolyRelationShip(hole, other);
    if (relation == PolyWithPoly::NOINCLUDE) outlines.push_back(other);
    if (relation == PolyWithPoly::BINCLUDEA) hole = other;
    if (relation != PolyWithPoly::INTERSECT) continue;
    std::vector<Polygon> merged = WeilerAtherton(other, hole, PolyCollectionType::AUNIONB);
    if (merged.empty()) {
      hole = other;
      continue;
    }
    // The largest outline is the new hole. The others lie around material that it cuts off.
    size_t largest = 0;
    std::vector<bool> isPartOfHole(merged.size());
    for (size_t i = 1; i < merged.size(); ++i) {
      const PolyWithPoly place = Geometric::GetPolyRelationShip(merged[largest], merged[i]);
      if (Geometric::PolyArea(merged[i]) <= Geometric::PolyArea(merged[largest])) continue;
      isPartOfHole[largest] = place == PolyWithPoly::INTERSECT;
      largest = i;
    }
    for (size_t i = 0; i < merged.size(); ++i) {
      if (i != largest && !isPartOfHole[i]) AddFixtures(CreateSceneObject(), {merged[i]});
      if (disposed) return false;
    }
    hole = std::move(merged[largest]);
  }
  outlines.push_back(std::move(hole));
  outlines.push_back(outline);
  return AddFixtures(GetSceneObject(), outlines);
}

bool Slicer2D::AddFixtures(const rt::Ref<rt::SceneObject>& go, const std::vector<Polygon>& polys) {
  const auto collider = go->GetOrAddComponent<rt::PolygonCollider2D>();
  std::vector<std::vector<rt::Vector2>> paths;
  for (const Polygon& poly : polys) {
    if (!(Geometric::PolyArea(poly) > kSmallestArea)) continue;
    auto& path = paths.emplace_back();
    for (rt::Vector3 point : poly) path.push_back({point.x, point.y});
  }
  collider->paths = std::move(paths);
  if (collider->paths.empty()) {
    go->DestroyImmediate();
    return false;
  }
  if (const auto slicer = go->GetComponent<Slicer2D>()) slicer->Initialize();
  return true;
}

void Slicer2D::Delete() {
  fixtures.clear();
  GetSceneObject()->DestroyImmediate();
}

rt::Ref<rt::SceneObject> Slicer2D::CreateSceneObject() {
  const rt::Ref<rt::Transform> place = GetTransform();
  const auto piece = rt::New<rt::SceneObject>(GetSceneObject()->GetName());
  piece->SetLayer(GetSceneObject()->GetLayer());
  piece->GetTransform()->SetParent(place->GetParent(), false);
  piece->GetTransform()->SetLocalScale(place->GetLocalScale());
  piece->GetTransform()->SetPosition(place->GetPosition());
  piece->GetTransform()->SetRotation(place->GetRotation());
  if (const auto body = GetComponent<rt::RigidBody2D>()) {
    const auto copy = piece->AddComponent<rt::RigidBody2D>();
    copy->kind = body->kind;
    copy->linearDrag = body->linearDrag;
    copy->angularDrag = body->angularDrag;
    copy->gravityScale = body->gravityScale;
    copy->SetFixedRotation(body->GetFixedRotation());
  }
  if (const auto collider = GetComponent<rt::PolygonCollider2D>()) {
    const auto copy = piece->AddComponent<rt::PolygonCollider2D>();
    copy->isTrigger = collider->isTrigger;
    copy->material = collider->material;
    copy->offset = collider->offset;
  }
  piece->AddComponent<Slicer2D>()->mainTexture = mainTexture;
  Slicer2DComponents::Copy(this, piece);
  return piece;
}

void SliceMeshRenderer::OnCreated() {
  GetSceneObject()->GetOrAddComponent<rt::MeshFilter>();
  const auto drawn = GetSceneObject()->GetOrAddComponent<rt::MeshRenderer>();
  if (!drawn->GetSharedMaterial()) drawn->SetSharedMaterial(rt::New<rt::Material>(rt::Shader::Find("Sprites/Default")));
  const auto slicer = GetComponent<Slicer2D>();
  if (!slicer || !slicer->mainTexture) return;
  const rt::Vector3 scale = GetTransform()->GetLossyScale();
  _extents = {slicer->mainTexture->GetWidth() / 200.f / scale.x, slicer->mainTexture->GetHeight() / 200.f / scale.y};
}

void SliceMeshRenderer::OnStarted() {
  if (const auto slicer = GetComponent<Slicer2D>(); slicer && slicer->mainTexture)
    GetComponent<rt::MeshRenderer>()->GetMaterial()->SetMainTexture(slicer->mainTexture);
}

void SliceMeshRenderer::Render() {
  const auto slicer = GetSceneObject() ? GetComponent<Slicer2D>() : nullptr;
  const auto collider = slicer && !slicer->GetDisposed() ? GetComponent<rt::PolygonCollider2D>() : nullptr;
  if (!collider) return;
  if (mesh) mesh->DestroyImmediate();
  mesh = collider->CreateMesh();
  std::vector<rt::Vector3> vertices = mesh->GetVertices();
  std::vector<rt::Vector2> uvs;
  for (rt::Vector3& vertex : vertices) {
    vertex = GetTransform()->InverseTransformPoint({vertex.x, vertex.y, 0});
    vertex.z = 0;
    uvs.push_back(_extents.x == 0 || _extents.y == 0
                      ? rt::Vector2()
                      : rt::Vector2{vertex.x / _extents.x / 2 + 0.5f, vertex.y / _extents.y / 2 + 0.5f});
  }
  mesh->SetVertices(vertices);
  mesh->SetUVs(0, std::span<const rt::Vector2>(uvs));
  GetComponent<rt::MeshFilter>()->mesh = mesh;
}

void SliceMeshRenderer::OnDestroyed() {
  if (mesh) mesh->DestroyImmediate();
}

void Slicer2DComponents::Copy(const rt::Ref<Slicer2D>& slicer, const rt::Ref<rt::SceneObject>& gObject) {
  const rt::Ref<rt::SceneObject> shape = slicer->GetSceneObject();
  for (const rt::Ref<rt::Component>& component : shape->GetComponents(rt::Component::StaticType())) {
    if (!component || rt::Cast<rt::Collider2D>(component) || rt::Cast<rt::Transform>(component) ||
        rt::Cast<rt::RigidBody2D>(component) || rt::Cast<Slicer2D>(component) ||
        rt::Cast<SliceRendererBase>(component)) {
      continue;
    }
    const rt::Ref<rt::Component> copy = gObject->AddComponent(component->GetType());
    if (const auto joint = rt::Cast<rt::SpringJoint2D>(component)) {
      rt::Cast<rt::SpringJoint2D>(copy)->connectedBody = joint->connectedBody;
      continue;
    }
    rt::CopyPublicFields(*component.GetObject(), *copy.GetObject());
    if (const auto script = rt::Cast<Framework::Luas::Views::LuaBehaviour>(copy)) script->ReSetLua("");
    if (const auto drawn = rt::Cast<rt::MeshRenderer>(component)) {
      const auto other = rt::Cast<rt::MeshRenderer>(copy);
      other->SetSortingLayerID(drawn->GetSortingLayerID());
      other->SetSortingOrder(drawn->GetSortingOrder());
      other->SetSharedMaterials(drawn->GetSharedMaterials());
    }
  }
  // What was copied has begun to live, and may have ended either of them.
  if (!shape || !gObject) return;
  const auto originals = shape->GetComponentsInChildren<rt::Behaviour>();
  for (const rt::Ref<rt::Behaviour>& copy : gObject->GetComponentsInChildren<rt::Behaviour>()) {
    const auto original = std::ranges::find_if(
        originals, [&](const rt::Ref<rt::Behaviour>& one) { return &one->GetType() == &copy->GetType(); });
    if (original != originals.end()) copy->SetEnabled((*original)->GetEnabled());
  }
}

}  // namespace Kestrum::Modules::External::Slice2D
