/*
 * Ties a track of a clip to one number in a component, or to the active flag of a scene object.
 * The constructor follows the names once and keeps the chain of members; Get and Set then walk
 * that chain by recursion. An empty chain stands for the active flag, and an empty object for a
 * target that was not found, which reads as 0 and ignores what is set.
 */
#include "engine/animation/TrackTarget.h"

#include "engine/core/Box.h"
#include "engine/core/Log.h"
#include "engine/scene/content/SceneReader.h"

namespace rt {
namespace {

// Of several clips that fade into each other, the stronger one decides.
bool ToFlag(float value) { return RoundToInt(value) != 0; }

// Its kinds have to match those of IsWritable and ReadNumber.
void WriteNumber(const Type& type, void* to, float value) {
  switch (type.GetKind()) {
    case Kind::Float:
      *static_cast<float*>(to) = value;
      break;
    case Kind::Double:
      *static_cast<double*>(to) = value;
      break;
    case Kind::Int32:
      *static_cast<int32_t*>(to) = RoundToInt(value);
      break;
    case Kind::Bool:
      *static_cast<bool*>(to) = ToFlag(value);
      break;
    default:
      break;
  }
}

// Whatever is not a number is read as a bool, which holds only because Find accepts no kinds but
// those of IsWritable.
float ReadNumber(const Type& type, const void* from) {
  switch (type.GetKind()) {
    case Kind::Float:
      return *static_cast<const float*>(from);
    case Kind::Double:
      return float(*static_cast<const double*>(from));
    case Kind::Int32:
      return float(*static_cast<const int32_t*>(from));
    default:
      return *static_cast<const bool*>(from);
  }
}

// Each call goes one member deeper, as from a position to its x. A member without an address is
// fetched as a copy, and the rest of the chain is read from that copy.
float Read(std::span<const Member* const> members, void* self) {
  const Member& member = *members.front();
  auto read = [&](void* place) {
    return members.size() == 1 ? ReadNumber(member.GetType(), place) : Read(members.subspan(1), place);
  };
  if (void* place = member.AddressIn(self)) return read(place);
  Box whole = member.Get(self);
  return read(whole.GetData());
}

bool IsWritable(const Type& type) {
  Kind kind = type.GetKind();
  return kind == Kind::Float || kind == Kind::Double || kind == Kind::Int32 || kind == Kind::Bool;
}

void Write(std::span<const Member* const> members, void* self, float value) {
  const Member& member = *members.front();
  auto write = [&](void* place) {
    if (members.size() == 1)
      WriteNumber(member.GetType(), place, value);
    else
      Write(members.subspan(1), place, value);
  };
  // A member in memory is changed in place. Otherwise a copy is fetched, changed and set as a
  // whole, so that the other numbers in it survive.
  if (void* place = member.AddressIn(self)) return write(place);
  Box whole = member.Get(self);
  // A rotation comes back normalized. Its numbers are set one after the other, and each goes on from what was written
  // for the one before it.
  static struct {
    // One record serves all targets, so it helps only while the numbers of one rotation are
    // written in a row. The pointers are compared, never followed.
    const void* self;
    const Member* member;
    Quaternion written, kept;
  } last;
  Quaternion* rotation = whole.TryGet<Quaternion>();
  // Applies only if the rotation is still what the last write left. Setting 0.5 for all four
  // numbers of (0, 0, 0, 1) starts with x: (0.5, 0, 0, 1) comes back as about (0.447, 0, 0,
  // 0.894). Going on from that, x would end up wrong; going on from the written numbers gives 0.5
  // for each.
  if (rotation && last.self == self && last.member == &member && last.kept == *rotation) *rotation = last.written;
  write(whole.GetData());
  member.Set(self, whole);
  if (rotation) last = {self, &member, *rotation, *member.Get(self).TryGet<Quaternion>()};
}

}  // namespace

TrackTarget::TrackTarget(const SceneObject& root, const AnimationClip& clip, const AnimationTrack& track) {
  if (Find(root, track)) return;
  // Find may have set the object before it failed on a later name, and Exists goes by the object.
  _object = nullptr;
  LogError("The clip '" + clip.GetName() + "' finds no " + track.property + " of " + track.component + " on \"" +
           root.GetName() + "/" + track.path + "\"");
}

bool TrackTarget::Find(const SceneObject& root, const AnimationTrack& track) {
  Ref<Transform> place = track.path.empty() ? root.GetTransform() : root.GetTransform()->Find(track.path);
  if (!place) return false;
  if (track.component.empty()) {
    _isFlag = true;
    _object = place->GetSceneObject();
    return track.property == "active";
  }
  const Type* type = SceneReader::LookUpClass(track.component);
  if (type) _object = place->GetSceneObject()->GetComponent(*type);
  if (!_object) return false;
  // The object may be of a class derived from the one named, so its members are looked up in its
  // own class.
  type = &_object->GetType();
  std::string_view rest = track.property;
  while (true) {
    std::string_view name = rest.substr(0, rest.find('.'));
    Type::Found found = type->FindMember(name, MemberKind::Property);
    if (!found) found = type->FindField(name);
    // A read-only member anywhere in the chain rules the target out, since a changed copy has to
    // be set back through it.
    if (!found || found->readOnly) return false;
    // The chain starts in the class that declares its first member. Get and Set cast the object to
    // that class before they follow it.
    if (_members.empty()) _owner = found.owner;
    _members.push_back(found.member);
    type = &found->GetType();
    _isFlag = type->GetKind() == Kind::Bool;
    if (name.size() == rest.size()) return IsWritable(*type);
    rest.remove_prefix(name.size() + 1);
  }
}

float TrackTarget::Evaluate(const AnimationCurve& curve, float time) const {
  if (!_isFlag || curve.keys.empty()) return curve.Evaluate(time);
  // Finds the first key after the time; the one before it holds. With keys at 0 and 1, a time of
  // 0.5 gives the first and exactly 1 the second. Times before all keys give the first.
  const auto next = std::ranges::upper_bound(curve.keys, time, {}, &Keyframe::time);
  return next == curve.keys.begin() ? next->value : std::prev(next)->value;
}

float TrackTarget::Get() const {
  if (!_object) return 0;
  if (_members.empty()) return static_cast<SceneObject*>(_object.Get())->GetActiveSelf();
  return Read(_members, Type::Cast(_object.Get(), *_owner));
}

void TrackTarget::Set(float value) const {
  if (!_object) return;
  if (_members.empty())
    static_cast<SceneObject*>(_object.Get())->SetActive(ToFlag(value));
  else
    Write(_members, Type::Cast(_object.Get(), *_owner), value);
}

}  // namespace rt
