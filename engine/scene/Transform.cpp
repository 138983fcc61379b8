/*
 * Keeps a local position, rotation and scale, and works out the world placement from these and the
 * parents when asked. Setters write local values and call Invalidate, which drops cached matrices
 * downwards; GetLocalToWorldMatrix rebuilds them, parents first. World setters convert into the
 * parent's space. World rotation is composed up the chain of parents and not read from the matrix.
 * SetParent records the world placement, moves the transform, then solves for new local values.
 */
#include "engine/scene/Transform.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/scene/Scene.h"
#include "engine/scene/SignedAngles.h"
#include "engine/scene/content/Authored.h"
#include "engine/scene/internal/Lifecycle.h"

namespace rt {

RT_CLASS(Transform, RT_BASES(Component), RT_FIELD(_position).As("localPosition").Hidden().With(Serialized),
         RT_FIELD(_rotation).As("localRotation").Hidden().With(Serialized),
         RT_FIELD(_scale).As("localScale").Hidden().With(Serialized), RT_PROPERTY(LocalPosition).As("localPosition"),
         RT_PROPERTY(LocalRotation).As("localRotation"), RT_PROPERTY(LocalEulerAngles).As("localEulerAngles"),
         RT_PROPERTY(LocalScale).As("localScale"), RT_PROPERTY(Position).As("position"),
         RT_PROPERTY(Rotation).As("rotation"), RT_PROPERTY(EulerAngles).As("eulerAngles"),
         RT_GETTER(LossyScale).As("lossyScale"), RT_PROPERTY(Forward).As("forward"), RT_PROPERTY(Right).As("right"),
         RT_PROPERTY(Up).As("up"), RT_GETTER(Parent).As("parent"), RT_GETTER(ChildCount).As("childCount"));

namespace {

// A scale of zero flattens its axis, so the coordinate comes back as 0 and not as infinity or NaN.
float Divide(float a, float b) { return b == 0 ? 0 : a / b; }
Vector3 Divide(Vector3 a, Vector3 b) { return {Divide(a.x, b.x), Divide(a.y, b.y), Divide(a.z, b.z)}; }

float WithinOneTurn(float degrees) {
  float rest = Repeat(degrees, 360);
  // Rounding next to zero must not read as 359.99999.
  return rest > 360 - 1e-4f ? 0 : rest;
}

// Returns the rotation as it looks below a parent of that scale: a mirrored one turns it the other way.
Quaternion SeenThrough(Vector3 scale, Quaternion turn) {
  const float x = scale.x < 0 ? -1 : 1, y = scale.y < 0 ? -1 : 1, z = scale.z < 0 ? -1 : 1;
  // Scale (-1, 1, 1) keeps x and flips y and z; (-1, -1, 1) flips x and y. Doing it twice gives
  // the turn back.
  return {turn.x * y * z, turn.y * x * z, turn.z * x * y, turn.w};
}

// Returns the local rotation that has this one in the world below the parent.
Quaternion ToLocal(const Transform* parent, Quaternion world) {
  if (!parent) return world;
  Quaternion local = parent->GetRotation().Inverse() * world;
  // Undoes the SeenThrough steps of GetRotation. Each is its own inverse and changes signs alone,
  // so their order does not matter.
  for (; parent; parent = parent->GetParent().Get()) local = SeenThrough(parent->GetLocalScale(), local);
  return local;
}

}  // namespace

// A known matrix means that those above are known too, since computing it computes them first. An
// unknown one can therefore end the walk, and repeated moves between reads do not visit the
// children again.
void Transform::Invalidate() {
  Lifecycle::ReportMove(*this);
  ++_version;
  // Where it is unknown here, it is unknown below as well.
  if (!std::exchange(_isWorldKnown, false)) return;
  for (const Ref<Transform>& child : _children.GetItems()) child->Invalidate();
}

void Transform::Place(Vector3 position) {
  _position = position;
  Invalidate();
}
void Transform::SetLocalPosition(Vector3 position) {
  Place(position);
  OnLocalPositionSet();
}
void Transform::SetLocalRotation(Quaternion rotation) {
  _rotation = rotation.Normalized();
  Invalidate();
}
void Transform::SetLocalEulerAngles(Vector3 degrees) {
  SetLocalRotation(Quaternion::Euler(degrees));
  _angles = degrees;
  // Read back after normalizing, so that AnglesOf compares with what is stored.
  _rotationOfAngles = _rotation;
}
void Transform::SetEulerAngles(Vector3 degrees) {
  SetRotation(Quaternion::Euler(degrees));
  _angles = degrees;
  _rotationOfAngles = GetRotation();  // rounded on its way through the parents
}
Vector3 Transform::AnglesOf(Quaternion rotation) const {
  // One remembered pair serves local and world angles alike. After 450 degrees were set about y,
  // it tells 90.
  if (rotation != _rotationOfAngles) return rotation.GetEulerAngles();
  return {WithinOneTurn(_angles.x), WithinOneTurn(_angles.y), WithinOneTurn(_angles.z)};
}
Vector3 GetSignedAngles(const Transform& transform, Space space) {
  const Vector3 told = space == Space::Self ? transform.GetLocalEulerAngles() : transform.GetEulerAngles();
  const Vector3 set = Lifecycle::GetAnglesSetLast(transform);
  // The rotation may have changed since they were set.
  auto sign = [](float told, float set) {
    // If -90 was set and 270 is told, both are the same within one turn, and 270 - 360 gives -90.
    // After -360 it stays 0.
    return set < 0 && WithinOneTurn(set) == told && told > 0 ? told - 360 : told;
  };
  return {sign(told.x, set.x), sign(told.y, set.y), sign(told.z, set.z)};
}

void Transform::SetLocalScale(Vector3 scale) {
  _scale = scale;
  Invalidate();
}

const Matrix4x4& Transform::GetLocalToWorldMatrix() const {
  if (!_isWorldKnown) {
    Matrix4x4 local = Matrix4x4::TRS(_position, _rotation, _scale);
    _localToWorld = _parent ? _parent->GetLocalToWorldMatrix() * local : local;
    _isWorldKnown = true;
  }
  return _localToWorld;
}
Matrix4x4 Transform::GetWorldToLocalMatrix() const { return GetLocalToWorldMatrix().Inverse(); }

Vector3 Transform::GetPosition() const { return _parent ? GetLocalToWorldMatrix().GetPosition() : _position; }
void Transform::SetPosition(Vector3 position) {
  SetLocalPosition(_parent ? _parent->InverseTransformPoint(position) : position);
}
Quaternion Transform::GetRotation() const {
  Quaternion rotation = _rotation;
  for (const Transform* up = _parent; up; up = up->_parent)
    rotation = up->_rotation * SeenThrough(up->_scale, rotation);
  return rotation;
}
void Transform::SetRotation(Quaternion rotation) { SetLocalRotation(ToLocal(_parent, rotation)); }
void Transform::SetPositionAndRotation(Vector3 position, Quaternion rotation) {
  SetPosition(position);
  SetRotation(rotation);
}

Vector3 Transform::GetLossyScale() const {
  if (!_parent) return _scale;
  // Turns each scaled world axis back and keeps its own component. Scales of 2 and 3 without
  // rotation give 6; slant from a turned child below an uneven scale is dropped.
  Quaternion back = GetRotation().Inverse();
  const Matrix4x4& world = GetLocalToWorldMatrix();
  return {(back * world.MultiplyVector({1, 0, 0})).x, (back * world.MultiplyVector({0, 1, 0})).y,
          (back * world.MultiplyVector({0, 0, 1})).z};
}

// Step by step from the root, which stays exact where a matrix's inverse would not, and survives a scale of zero.
Vector3 Transform::InverseTransformPoint(Vector3 world) const {
  Vector3 inParent = _parent ? _parent->InverseTransformPoint(world) : world;
  // Undoes position, rotation and scale in the reverse order of TRS. At x = 1 with scale 2 and no
  // rotation, 5 in the parent becomes (5 - 1) / 2 = 2.
  return Divide(_rotation.Inverse() * (inParent - _position), _scale);
}
Vector3 Transform::InverseTransformVector(Vector3 world) const {
  Vector3 inParent = _parent ? _parent->InverseTransformVector(world) : world;
  return Divide(_rotation.Inverse() * inParent, _scale);
}

void Transform::Translate(Vector3 way, Space space) {
  SetPosition(GetPosition() + (space == Space::Self ? TransformDirection(way) : way));
}
void Transform::Translate(Vector3 way, const Ref<Transform>& relativeTo) {
  SetPosition(GetPosition() + (relativeTo ? relativeTo->TransformDirection(way) : way));
}
void Transform::Rotate(Vector3 eulerAngles, Space space) {
  Quaternion turn = Quaternion::Euler(eulerAngles);
  // Multiplied on the right, the turn is about the transform's own axes; on the left, about the
  // world's.
  if (space == Space::Self) SetLocalRotation(_rotation * turn);
  else SetRotation(turn * GetRotation());
}
void Transform::Rotate(Vector3 axis, float degrees, Space space) {
  Quaternion turn = Quaternion::AngleAxis(degrees, axis);
  if (space == Space::Self) SetLocalRotation(_rotation * turn);
  else SetRotation(turn * GetRotation());
}
void Transform::RotateAround(Vector3 point, Vector3 axis, float degrees) {
  Quaternion turn = Quaternion::AngleAxis(degrees, axis);
  // Both arguments are worked out before the call, so they start from the same old placement.
  SetPositionAndRotation(point + turn * (GetPosition() - point), turn * GetRotation());
}
void Transform::LookAt(Vector3 point, Vector3 up) {
  Vector3 direction = point - GetPosition();
  if (direction.SqrMagnitude() > 0) SetRotation(Quaternion::LookRotation(direction, up));
}

// Without a parent there must be a scene, so callers check for one where it may be absent.
SiblingList& Transform::GetSiblings() const { return _parent ? _parent->_children : _scene->_roots; }

void Transform::SetParent(const Ref<Transform>& parent, bool keepWorldPlacement) {
  Transform* to = parent ? parent.Get() : nullptr;
  if (to == _parent || IsDestroyed() || GetSceneObject()->_ending) return;
  // IsChildOf counts the transform itself, so this refuses it as its own parent too and keeps the
  // tree free of loops.
  if (to && to->IsChildOf(this)) {
    return LogError("Cannot move " + GetName() + " below itself: " + to->GetName(), this);
  }
  Ref<Transform> kept = this;  // a callback may destroy it
  Scene* scene = GetSceneObject()->GetScene().Get();
  // Read before MoveTo changes the parent. The matrix is a copy, since the cached one gets
  // overwritten.
  Vector3 position = GetPosition();
  Quaternion rotation = GetRotation();
  Matrix4x4 world = GetLocalToWorldMatrix();

  Lifecycle::MoveTo(*this, to, scene);
  if (keepWorldPlacement) {
    _position = to ? to->InverseTransformPoint(position) : position;
    _rotation = ToLocal(to, rotation).Normalized();
    Quaternion back = _rotation.Inverse();
    // Brings the old world edge below the new parent, turns it back by the new rotation and
    // measures it along its axis. An edge of 6 below a parent of scale 2 gives 3. The dot product
    // keeps mirrored axes negative.
    auto length = [&](Vector3 axis) {
      Vector3 edge = world.MultiplyVector(axis);
      return Dot(back * (to ? to->InverseTransformVector(edge) : edge), axis);
    };
    _scale = {length({1, 0, 0}), length({0, 1, 0}), length({0, 0, 1})};
    // The fields were written directly, so the hook that SetLocalPosition calls is called here.
    OnLocalPositionSet();
  }
  // Comes before the calls below, so that callbacks do not read a matrix made with the old parent.
  Invalidate();
  Lifecycle::UpdateActivity(*GetSceneObject());
  Lifecycle::SendParentChanged(*GetSceneObject());
}

Ref<Transform> Transform::GetRoot() const {
  const Transform* top = this;
  while (top->_parent) top = top->_parent;
  return const_cast<Transform*>(top);
}
bool Transform::IsChildOf(const Ref<Transform>& other) const {
  for (const Transform* up = this; up; up = up->_parent) {
    if (up == other.Get()) return true;
  }
  return false;
}
const Ref<Transform>& Transform::GetChild(int index) const {
  auto& items = _children.GetItems();
  if (index < 0 || size_t(index) >= items.size()) throw ArgumentOutOfRangeException("index");
  return items[index];
}

Ref<Transform> Transform::Find(std::string_view path) const {
  size_t end = path.find('/');
  std::string_view name = path.substr(0, end);
  for (const Ref<Transform>& child : _children.GetItems()) {
    if (child->GetName() != name) continue;
    if (end == std::string_view::npos) return child;
    // Siblings may share a name: for "hall/lamp", a first hall without a lamp does not end the
    // search, and the next hall is tried.
    if (Ref<Transform> found = child->Find(path.substr(end + 1))) return found;
  }
  return nullptr;
}

void Transform::DetachChildren() {
  // Walks a copy, since SetParent takes the child out of the list.
  for (const Ref<Transform>& child : std::vector(_children.GetItems())) child->SetParent(nullptr);
}

int Transform::GetSiblingIndex() const {
  if (!_parent && !_scene) return 0;
  // Called for its effect: closing gaps makes _place the index. With the first of three removed,
  // the last still holds 2 and now gets 1.
  GetSiblings().GetItems();
  return int(_place);
}
void Transform::SetSiblingIndex(int index) {
  // Move clamps the index, so the INT32_MAX of SetAsLastSibling means the end.
  if (_parent || _scene) GetSiblings().Move(*this, index);
}

}  // namespace rt
