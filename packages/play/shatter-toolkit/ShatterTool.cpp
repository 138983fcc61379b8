/*
 * Breaks a scene object into copies along planes. Shatter makes random planes and hands them to
 * Split; Split and SplitIngredient both check with CanSplit and then run Break, which sends the
 * messages, cuts the hull plane by plane and builds an object for each hull that results. The hull
 * is the shared state: once it is empty the object has been broken and cannot be split again.
 */
#include "play/shatter-toolkit/ShatterTool.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/math/Random.h"
#include "engine/physics/MeshCollider.h"
#include "engine/render/MeshRenderer.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/content/Copy.h"

namespace Kestrum::Nimbo::ShatterToolkit {

using rt::Vector3;
using Planes = std::vector<rt::Plane>;

namespace {
float GetBoxVolume(const rt::Ref<rt::Mesh>& mesh) {
  const Vector3 size = mesh->GetBounds().GetSize();
  return size.x * size.y * size.z;
}
}  // namespace

void ShatterTool::OnStarted() {
  const auto mesh = GetComponent<rt::MeshFilter>()->mesh;
  // A piece has its hull from CreateNewObjects, and that one is kept.
  if (!hull && internalHullType == HullType::FastHull) hull = std::make_shared<FastHull>(mesh);
  if (!hull && internalHullType == HullType::LegacyHull) hull = std::make_shared<LegacyHull>(mesh);
  CalculateCenter();
}

void ShatterTool::CalculateCenter() {
  if (const auto mesh = GetComponent<rt::MeshFilter>()->mesh) center = mesh->GetBounds().center;
}

bool ShatterTool::CanSplit(const Planes& planes, bool needsMapper) const {
  if (planes.empty() || !hull || hull->IsEmpty()) return false;
  if (!needsMapper || GetComponent<UvMapper>()) return true;
  rt::LogWarning(GetSceneObject()->GetName() +
                 " has no UvMapper attached! Please attach a UvMapper to use the ShatterTool.");
  return false;
}

void ShatterTool::Shatter(Vector3 point) {
  if (IsLastGeneration()) return;
  Planes planes;
  for (int32_t i = 0; i < cuts; ++i) planes.push_back(rt::Plane::Through(rt::Random::OnUnitSphere(), point));
  // Checked before the generation goes up, so a refused call does not use one. It goes up before
  // the split because the pieces are copied from this object.
  if (!CanSplit(planes, fillCut)) return;
  ++generation;
  Split(planes);
}

ShatterTool::Pieces ShatterTool::Split(const Planes& planes) {
  if (!CanSplit(planes, fillCut)) return {};
  const auto object = GetSceneObject();
  Pieces pieces = Break(planes);
  // The object may be gone after the messages, so that is tested before the hull is read. A hull
  // too thin to cut is not empty, and its object stays.
  if (object && hull->IsEmpty()) rt::Destroy(object);
  return pieces;
}

ShatterTool::Pieces ShatterTool::SplitIngredient(const Planes& planes) {
  return CanSplit(planes, true) ? Break(planes) : Pieces();
}

ShatterTool::Pieces ShatterTool::Break(const Planes& planes) {
  const rt::Ref self(this);
  if (sendPreSplitMessage) GetSceneObject()->SendMessage("PreSplit", planes);
  // A receiver may have destroyed the object, or split it itself.
  if (!self || hull->IsEmpty()) return {};
  const std::vector<IHull::Ptr> hulls = CreateNewHulls(planes);
  if (!hull->IsEmpty()) return {};
  Pieces pieces = CreateNewObjects(hulls);
  if (sendPostSplitMessage) GetSceneObject()->SendMessage("PostSplit", pieces);
  return pieces;
}

std::vector<IHull::Ptr> ShatterTool::CreateNewHulls(const Planes& planes) const {
  const auto transform = GetTransform();
  const rt::Matrix4x4 toWorld = transform->GetLocalToWorldMatrix();
  const auto mapper = GetComponent<UvMapper>();
  std::vector<IHull::Ptr> hulls{hull};
  for (const rt::Plane& plane : planes) {
    // This is the plane's point nearest to the origin: normal (0, 1, 0) with distance -2 gives (0,
    // 2, 0).
    const Vector3 point = transform->InverseTransformPoint(plane.normal * -plane.distance);
    // Normals go into local space by the transposed matrix, or a stretched object would be cut at
    // a wrong slant. With a scale of 2 along x, (0.6, 0.8, 0) becomes (1.2, 0.8, 0) before it is
    // normalized.
    const Vector3 normal = toWorld.Transposed().MultiplyVector(plane.normal).Normalized();
    // Each plane cuts all hulls that the planes before it left, so 2 planes give at most 4. A hull
    // too thin to cut is carried over whole.
    for (const IHull::Ptr& whole : std::exchange(hulls, {})) {
      IHull::Ptr halves[2];
      whole->Split(point, normal, fillCut, mapper, halves[0], halves[1]);
      std::ranges::copy_if(halves, std::back_inserter(hulls), [](const IHull::Ptr& half) { return !half->IsEmpty(); });
      if (!whole->IsEmpty()) hulls.push_back(whole);
    }
  }
  return hulls;
}

ShatterTool::Pieces ShatterTool::CreateNewObjects(const std::vector<IHull::Ptr>& hulls) {
  std::vector<rt::Ref<rt::Mesh>> meshes;
  float volume = 0;
  // Shares are taken of the boxes' sum, so they add up to 1: volumes 3 and 1 give 0.75 and 0.25.
  // If all boxes are flat, the pieces share equally.
  for (const IHull::Ptr& piece : hulls) volume += GetBoxVolume(meshes.emplace_back(piece->GetMesh()));
  GetComponent<rt::MeshFilter>()->mesh = nullptr;
  if (const auto collider = GetComponent<rt::MeshCollider>()) collider->mesh = nullptr;

  Pieces pieces;
  for (size_t i = 0; i < hulls.size(); ++i, ++temp) {
    const auto piece = pieces.emplace_back(rt::Copy(GetSceneObject(), GetTransform()->GetParent()));
    piece->SetName(std::to_string(temp));
    piece->GetComponent<rt::MeshFilter>()->mesh = meshes[i];
    const auto tool = piece->GetComponent<ShatterTool>();
    tool->hull = hulls[i];
    tool->CalculateCenter();
    FitPhysics(*piece, meshes[i], volume > 0 ? GetBoxVolume(meshes[i]) / volume : 1 / float(hulls.size()));
    // This comes after FitPhysics, which gives no velocity to a kinematic body, while Push turns
    // that state off.
    if (const auto body = piece->GetComponent<rt::RigidBody>(); body && IsAddForce) Push(*body);
  }
  return pieces;
}

void ShatterTool::FitPhysics(rt::SceneObject& piece, const rt::Ref<rt::Mesh>& mesh, float share) const {
  // The kinds are bits, so the value 3 leaves out both components.
  auto isLeftOut = [&](RetainComponentType kind) { return int32_t(retainComponentType) & int32_t(kind); };
  const auto collider = piece.GetComponent<rt::MeshCollider>();
  if (collider && !isLeftOut(RetainComponentType::移除MeshCollider)) collider->mesh = mesh;
  const auto body = piece.GetComponent<rt::RigidBody>(), whole = GetComponent<rt::RigidBody>();
  if (!body || isLeftOut(RetainComponentType::移除Rigidbody)) return;
  body->mass = whole->mass * share;
  // A kinematic body gets its mass but no motion. For others the spin adds speed by distance from
  // the center: a spin of (0, 0, 2) at (1, 0, 0) adds (0, 2, 0).
  if (body->isKinematic) return;
  // The broken object has lost its collider by now, and the pieces' have not been seen by the physics yet.
  body->velocity =
      whole->velocity + Cross(whole->angularVelocity, piece.GetComponent<ShatterTool>()->GetCenter() - GetCenter());
  body->angularVelocity = whole->angularVelocity;
}

void ShatterTool::Push(rt::RigidBody& body) const {
  // Here temp is still the number of the piece being made, as the loop in CreateNewObjects counts
  // up afterwards. With strength 2 and all moving, piece 0 gets -2 along x and the later ones 2.
  if (!_isMoveAll && temp != 1) return;
  body.isKinematic = false;
  body.AddForce(Vector3::Right() * (temp == 0 ? -_strength : _strength) + ExtraForce);
}

RT_CLASS(ShatterTool, RT_BASES(rt::Behaviour), RT_FIELD(generation), RT_FIELD(generationLimit), RT_FIELD(cuts),
         RT_FIELD(fillCut), RT_FIELD(sendPreSplitMessage), RT_FIELD(sendPostSplitMessage), RT_FIELD(internalHullType),
         RT_FIELD(retainComponentType), RT_FIELD(IsAddForce), RT_FIELD(ExtraForce));

}  // namespace Kestrum::Nimbo::ShatterToolkit
