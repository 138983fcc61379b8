#pragma once
#include <map>
#include <memory_resource>
#include <span>
#include <vector>

#include "engine/physics/SolidSet.h"

namespace rt {

// Remembers from step to step which colliders touch, and tells the receivers on both sides when that begins, lasts and
// ends. Collision, its collider, and the two receivers are those of the 3D or of the 2D physics.
template <class Collision, class CollisionReceiver, class TriggerReceiver>
class ContactLog {
  using Collider = std::remove_reference_t<decltype(*std::declval<Collision>().collider)>;
  using Point = typename decltype(Collision::contacts)::value_type;

 public:
  bool IsEmpty() const { return _pairs.empty(); }
  bool IsTouching(const Collider& a, const Collider& b) const { return _pairs.contains(KeyOf(a, b, false)); }

  // They touch in this step. Normals lead away from b. Several reports of a pair add up.
  void Report(Collider& a, Collider& b, std::span<const Point> points, bool isTrigger) {
    bool isSwapped = a.GetInstanceID() > b.GetInstanceID();
    auto [place, isNew] = _pairs.try_emplace(KeyOf(a, b, isTrigger), &_memory);
    Pair& pair = place->second;
    if (isNew) {
      pair.a = MakeSide(isSwapped ? b : a);
      pair.b = MakeSide(isSwapped ? a : b);
      pair.isTrigger = isTrigger;
    }
    if (std::exchange(pair.stepsMissed, 0) > 0) pair.points.clear();
    for (auto point : points) {
      if (isSwapped) point.normal = -point.normal;
      pair.points.push_back(point);
    }
  }

  // The step is over: makes all calls that follow from it.
  void Send() {
    for (auto place = _pairs.begin(); place != _pairs.end();) {
      Pair& pair = place->second;
      const bool lasts = pair.stepsMissed == 0 || (pair.stepsMissed == 1 && MayHaveBeenMissed(pair));
      if (!lasts) pair.points.clear();
      const Moment moment = !lasts ? Moment::Exit : pair.isOld ? Moment::Stay : Moment::Enter;
      Tell(moment, pair, pair.a, pair.b, false);
      Tell(moment, pair, pair.b, pair.a, true);
      ++pair.stepsMissed;
      pair.isOld = true;
      const auto next = std::next(place);
      if (!lasts) const auto gone = _pairs.extract(place);  // What ends with it finds the list whole.
      place = next;
    }
  }

 private:
  enum class Moment { Enter, Stay, Exit };
  struct Side {
    Ref<Collider> collider;
    decltype(Collision::body) body;
    Ref<SceneObject> object;
  };
  struct Pair {
    explicit Pair(std::pmr::memory_resource* memory) : points(memory) {}
    Side a, b;
    std::pmr::vector<Point> points;
    bool isTrigger = false;
    bool isOld = false;
    int stepsMissed = 0;  // since it was last reported
  };
  // The simulation loses a rolling ball's contact for single steps.
  static bool MayHaveBeenMissed(const Pair& pair) {
    auto isSolid = [](const Ref<Collider>& c) { return c && c->IsActiveAndEnabled() && !IsTrigger(*c); };
    return !pair.isTrigger && isSolid(pair.a.collider) && isSolid(pair.b.collider);
  }

  // When one of the two becomes a trigger, or ceases to be one, their contact ends and another one begins.
  using Key = std::pair<std::pair<int, int>, bool>;
  static Key KeyOf(const Collider& a, const Collider& b, bool isTrigger) {
    return {std::minmax({a.GetInstanceID(), b.GetInstanceID()}), isTrigger};
  }
  static Side MakeSide(Collider& collider) {
    auto body = collider.GetAttachedBody();
    return {&collider, body, body ? body->GetSceneObject() : collider.GetSceneObject()};
  }

  void Tell(Moment moment, const Pair& pair, const Side& self, const Side& other, bool isSwapped) {
    Ref<Collision> collision;
    auto tellObject = [&](const Ref<SceneObject>& object) {
      if (!object) return;
      const auto all = object->GetAllComponents();
      for (const Ref<Component>& component : std::pmr::vector<Ref<Component>>(all.begin(), all.end(), &_memory)) {
        if (!component || !component->IsActiveAndEnabled()) continue;
        Guarded(
            [&] {
              if (pair.isTrigger) {
                if (auto receiver = Cast<TriggerReceiver>(component)) Call(moment, *receiver, other.collider);
              } else if (auto receiver = Cast<CollisionReceiver>(component)) {
                if (collision.IsNull()) collision = Describe(pair, other, isSwapped);
                Call(moment, *receiver, collision);
              }
            },
            component.Get());
      }
    };
    Ref<SceneObject> own = self.collider->GetSceneObject();
    tellObject(own);
    if (!(self.object == own)) tellObject(self.object);
  }

  static Ref<Collision> Describe(const Pair& pair, const Side& other, bool isSwapped) {
    Ref<Collision> collision = New<Collision>();
    collision->collider = other.collider;
    collision->body = other.body;
    collision->object = other.object;
    collision->contacts.assign(pair.points.begin(), pair.points.end());
    if (isSwapped)
      for (auto& point : collision->contacts) point.normal = -point.normal;
    return collision;
  }

  static void Call(Moment moment, CollisionReceiver& receiver, const Ref<Collision>& collision) {
    if (moment == Moment::Enter)
      receiver.OnCollisionEnter(collision);
    else if (moment == Moment::Stay)
      receiver.OnCollisionStay(collision);
    else
      receiver.OnCollisionExit(collision);
  }
  static void Call(Moment moment, TriggerReceiver& receiver, const Ref<Collider>& other) {
    if (moment == Moment::Enter)
      receiver.OnTriggerEnter(other);
    else if (moment == Moment::Stay)
      receiver.OnTriggerStay(other);
    else
      receiver.OnTriggerExit(other);
  }

  std::pmr::unsynchronized_pool_resource _memory;  // Contacts come and go in every step.
  std::pmr::map<Key, Pair> _pairs{&_memory};
};

}  // namespace rt
