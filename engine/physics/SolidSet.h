#pragma once
#include <algorithm>
#include <memory>
#include <unordered_map>
#include <vector>

#include "engine/physics/Limits.h"
#include "engine/scene/SceneObject.h"

namespace rt {

// A 2D collider has a plain field for it.
template <class Collider>
bool IsTrigger(const Collider& collider) {
  if constexpr (requires { collider.GetIsTrigger(); })
    return collider.GetIsTrigger();
  else
    return collider.isTrigger;
}

// A collider as its solid was last built with it. Placed is its shape in the space of the solid, in world units.
template <class Collider, class Placed>
struct SolidPart {
  explicit SolidPart(Collider* collider) : collider(collider) {}

  bool IsAsBuilt() const {
    return version == collider->GetTransform()->GetVersion() && layer == collider->GetSceneObject()->GetLayer() &&
           isTrigger == IsTrigger(*collider) && shape == collider->GetShape();
  }
  // Takes over what has changed; true when the solid has to be built anew for it. Turning and moving a whole solid
  // leaves its parts where they are, but for rounding.
  template <class Place>
  bool Update(Place place, float tolerance) {
    const auto& newShape = collider->GetShape();
    uint32_t newVersion = collider->GetTransform()->GetVersion();
    int newLayer = collider->GetSceneObject()->GetLayer();
    bool isOther = layer != newLayer || isTrigger != IsTrigger(*collider);
    if (!isOther && version == newVersion && shape == newShape) return false;
    version = newVersion;
    layer = newLayer;
    isTrigger = IsTrigger(*collider);
    shape = newShape;
    Placed newPlaced = place(*collider);
    if (!isOther && newPlaced.IsLike(placed, tolerance)) return false;
    placed = newPlaced;
    return true;
  }

  Collider* collider;
  int layer = -1;
  bool isTrigger = false;
  Placed placed;

 private:
  uint32_t version = 0;  // of its transform
  std::remove_cvref_t<decltype(std::declval<Collider>().GetShape())> shape;
};

// Takes a solid out of its simulation while `fault` names something that is wrong with it, and says so once.
template <class Solid>
bool LeaveOutIfWild(Solid& solid, const char* fault) {
  const Component* culprit = &solid.GetAnchor();
  for (auto& part : solid.parts) {
    if (fault || part.placed.IsWithinLimits()) continue;
    fault = "the size or centre of its collider";
    culprit = part.collider;
  }
  bool wasWild = std::exchange(solid.isWild, fault != nullptr);
  if (!fault) return false;
  solid.TakeOut();
  solid.isStale = true;
  if (!wasWild) PhysicsLimits::ReportLeftOut(*culprit, fault);
  return true;
}

// Which colliders make up which solid thing: those below a body move together, one without a body stands alone. Solid
// is a struct with `Body* body`, `bool isStale`, `parts`, and the `version` of the transform that GetAnchor() returns
// as the simulation knows it.
template <class Solid, class Collider, class Body>
class SolidSet {
 public:
  // By the time of their coming.
  const std::vector<std::unique_ptr<Solid>>& GetSolids() const { return _solids; }
  // Those with a body, which are few among many that stand still.
  const std::vector<Solid*>& GetBodies() const { return _bodies; }
  bool IsEmpty() const { return _solids.empty() && _homeless.empty(); }

  void Add(Collider& collider) { _homeless.push_back(&collider); }
  // Takes the collider out of the set. Returns false when the set does not hold that collider.
  bool Remove(Collider& collider) {
    if (std::erase(_homeless, &collider)) return true;
    Touch(*collider.GetSceneObject().Get());
    for (Solid* solid : _toCheck) {
      if (!std::erase_if(solid->parts, [&](auto& part) { return part.collider == &collider; })) continue;
      solid->isStale = true;
      if (!solid->body) Drop(*solid);
      return true;
    }
    return false;
  }
  // Its place in the tree has changed.
  void Move(Collider& collider) {
    if (Remove(collider)) Add(collider);
  }
  void Add(Body& body) {
    Make(&body);
    for (const Ref<Collider>& collider : body.template GetComponentsInChildren<Collider>()) Move(*collider);
  }
  void Remove(Body& body) {
    Solid* solid = Find(&body);
    for (auto& part : solid->parts) _homeless.push_back(part.collider);
    Drop(*solid);
  }

  // Gives every new or moved collider its solid.
  void Settle() {
    for (Collider* collider : std::exchange(_homeless, {})) {
      Solid* solid = Find(collider->GetAttachedBody().Get());
      if (!solid) solid = Make(nullptr);
      solid->parts.emplace_back(collider);
      solid->isStale = true;
    }
  }

  // Calls check(solid) for those that may have changed since the last time, or for all. One for which
  // RestsUntilTouched() is true after that is checked again when somebody calls Touch.
  template <class Check>
  void CheckChanged(bool all, Check check) {
    Settle();
    if (all) {
      _resting.clear();
      _toCheck.clear();
      for (auto& solid : _solids) _toCheck.push_back(solid.get());
    }
    // By index: a fault is logged, and who hears of that may cast a ray.
    for (size_t i = 0; i < _toCheck.size(); ++i) check(*_toCheck[i]);
    std::erase_if(_toCheck, [&](Solid* solid) {
      if (!solid->RestsUntilTouched()) return false;
      _resting.emplace(solid->parts.front().collider->GetSceneObject().Get(), solid);
      return true;
    });
  }
  // Something has changed about the object or the colliders on it.
  void Touch(const SceneObject& object) {
    auto [first, last] = _resting.equal_range(&object);
    for (auto each = first; each != last; ++each) _toCheck.push_back(each->second);
    _resting.erase(first, last);
  }

  // Who was placed in the scene by the simulation has taken along those below it, which it moves too. Calls
  // place(solid) for each of these for which isSimulated(solid) is true. Two bodies of one object may disagree for ever.
  template <class IsSimulated, class Place>
  void PlaceThoseBelow(IsSimulated isSimulated, Place place) {
    std::vector<std::pair<int, Solid*>> moved;  // with their depth: from the top down, each is placed once
    for (Solid* solid : _bodies) {
      const Transform& anchor = solid->GetAnchor();
      if (!isSimulated(*solid) || solid->version == anchor.GetVersion()) continue;
      int depth = 0;
      for (Ref<Transform> up = anchor.GetParent(); up; up = up->GetParent()) ++depth;
      moved.emplace_back(depth, solid);
    }
    std::ranges::sort(moved, {}, &std::pair<int, Solid*>::first);
    for (auto& [depth, solid] : moved) place(*solid);
  }

  // Returns the solid of a body, or null when the set does not hold it.
  Solid* Find(const Body* body) const {
    auto found = std::ranges::find(_bodies, body, &Solid::body);
    return found == _bodies.end() ? nullptr : *found;
  }

 private:
  Solid* Make(Body* body) {
    Solid* solid = _toCheck.emplace_back(_solids.emplace_back(std::make_unique<Solid>(body)).get());
    if (body) _bodies.push_back(solid);
    return solid;
  }
  void Drop(Solid& solid) {
    std::erase(_toCheck, &solid);
    std::erase(_bodies, &solid);
    std::erase_if(_solids, [&](auto& each) { return each.get() == &solid; });
  }

  std::vector<std::unique_ptr<Solid>> _solids;
  std::vector<Solid*> _bodies;
  // Each solid is in one of these.
  std::vector<Solid*> _toCheck;
  std::unordered_multimap<const SceneObject*, Solid*> _resting;  // by their colliders' objects
  std::vector<Collider*> _homeless;
};

// The nearest body on the collider's object or above it that takes part in the physics.
template <class Body>
Ref<Body> FindAttachedBody(const Component& collider) {
  for (Ref<Transform> place = collider.GetTransform(); place; place = place->GetParent()) {
    Ref<Body> body = place->template GetComponent<Body>();
    if (body && body->IsActiveAndEnabled()) return body;
  }
  return nullptr;
}

}  // namespace rt
