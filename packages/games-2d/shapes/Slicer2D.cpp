#include "games-2d/shapes/Slicer2D.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/graphics/Shader.h"
#include "engine/physics/SpringJoint2D.h"
#include "engine/physics/Triangulate.h"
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

// A piece vanishes when no more than this is left of it, in square units.
constexpr float kSmallestArea = 0.25f;
constexpr float kSmallestCut = 1e-4f;

// Below 0 for a clockwise path.
float GetArea(const rt::Ring& path) {
  float twice = 0;
  for (size_t i = 0; i < path.size(); ++i) {
    const rt::Vector2 from = path[i], to = path[(i + 1) % path.size()];
    twice += from.x * to.y - from.y * to.x;
  }
  return twice / 2;
}
float GetArea(const std::vector<rt::Ring>& borders) {
  float area = 0;
  for (const rt::Ring& border : borders) area += GetArea(border);
  return area;
}

Polygon ToPolygon(const rt::Ring& path) {
  Polygon polygon;
  for (rt::Vector2 point : path) polygon.push_back({point.x, point.y, 0});
  return polygon;
}

bool IsInside(rt::Vector2 point, const rt::Ring& outline) {
  return Geometric::PointInPoly({point.x, point.y, 0}, ToPolygon(outline)) != MathLib::PointWithPoly::OUTPOLY;
}

// Returns the pieces that the borders enclose, the largest last. Each has its outline first, then its holes.
std::vector<std::vector<rt::Ring>> FindPieces(std::vector<rt::Ring> borders) {
  std::ranges::sort(borders, {}, [](const rt::Ring& border) { return GetArea(border); });
  const auto firstOutline = std::ranges::find_if(borders, [](const rt::Ring& border) { return GetArea(border) > 0; });
  std::vector<std::vector<rt::Ring>> pieces;
  for (auto outline = firstOutline; outline != borders.end(); ++outline) pieces.push_back({*outline});
  for (auto hole = borders.begin(); hole != firstOutline; ++hole) {
    const rt::Vector2 edge = ((*hole)[0] + (*hole)[1]) / 2;  // corners may touch an outline
    const auto around =
        std::ranges::find_if(pieces, [&](const std::vector<rt::Ring>& piece) { return IsInside(edge, piece[0]); });
    if (around != pieces.end()) around->push_back(*hole);
  }
  std::erase_if(pieces, [](const std::vector<rt::Ring>& piece) { return !(GetArea(piece) > kSmallestArea); });
  return pieces;
}

std::string GetLayerKey(int layer) {
  const std::string name = rt::Layers::GetName(layer);
  return name.empty() ? std::to_string(layer) : name;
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
    if (static_cast<uint32_t>(masks) >> layer & 1) isAnyCut |= Slice(clip, GetLayerKey(layer));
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
  layerMask = GetLayerKey(GetSceneObject()->GetLayer());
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
  if (const auto collider = GetComponent<rt::PolygonCollider2D>())
    for (const rt::Ring& path : collider->paths) fixtures.push_back(ToPolygon(path));
  const auto outer = std::ranges::max_element(fixtures, {}, &Geometric::PolyArea);
  if (outer != fixtures.end()) std::rotate(fixtures.begin(), outer, outer + 1);
}

bool Slicer2D::Slice(const Polygon& clip) {
  const rt::Ref self(this);
  const auto collider = disposed ? nullptr : GetComponent<rt::PolygonCollider2D>();
  if (!collider) return false;
  const rt::Vector2 offset = collider->offset;
  rt::Ring stroke;
  for (rt::Vector3 point : clip) stroke.push_back(GetTransform()->InverseTransformPoint(point).XY() - offset);

  // The shape runs once round what is inside it, and the stroke takes that back.
  std::vector<rt::Ring> borders = rt::Trace(collider->paths, rt::Inside::OddTimes);
  const float before = GetArea(borders);
  for (rt::Ring& border : rt::Trace({stroke}, rt::Inside::NotZero))
    borders.emplace_back(border.rbegin(), border.rend());
  borders = rt::Trace(borders, rt::Inside::Positive);
  if (GetArea(borders) > before - kSmallestCut) return false;

  const std::vector<std::vector<rt::Ring>> pieces = FindPieces(std::move(borders));
  if (pieces.empty()) {
    Delete();
    return false;
  }
  for (size_t i = 0; i + 1 < pieces.size(); ++i) {
    const rt::Ref<rt::SceneObject> piece = CreateSceneObject();
    AddFixtures(piece, pieces[i]);
    // The scripts on a piece begin at once, and may delete the shape.
    if (disposed) return false;
    for (const rt::Ref<rt::Transform>& child : std::vector(GetTransform()->GetChildren())) {
      if (piece && IsInside(child->GetLocalPosition().XY() - offset, pieces[i][0]))
        child->SetParent(piece->GetTransform());
    }
  }
  AddFixtures(GetSceneObject(), pieces.back());
  if (const auto drawn = renderer.Lock()) drawn->Render();
  return true;
}

void Slicer2D::AddFixtures(const rt::Ref<rt::SceneObject>& go, const std::vector<std::vector<rt::Vector2>>& paths) {
  if (!go) return;
  go->GetOrAddComponent<rt::PolygonCollider2D>()->paths = paths;
  if (const auto slicer = go->GetComponent<Slicer2D>()) slicer->Initialize();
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
    copy->velocity = body->velocity;
    copy->angularVelocity = body->angularVelocity;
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
