#pragma once
#include <map>
#include <vector>

#include "engine/scene/SceneObject.h"

namespace rt {

// Remembers from step to step which colliders touch, and tells the receivers on both sides when that begins, lasts and
// ends. Collision, its collider, and the two receivers are those of the 3D or of the 2D physics.
template <class Collision, class CollisionReceiver, class TriggerReceiver>
class ContactLog {
  using Collider = std::remove_reference_t<decltype(*std::declval<Collision>().collider)>;
  using Points = decltype(Collision::contacts);

 public:
  bool IsEmpty() const { return _pairs.empty(); }
  bool IsTouching(const Collider& a, const Collider& b) const { return _pairs.contains(KeyOf(a, b, false)); }

  // They touch in this step. Normals lead away from b. Several reports of a pair add up.
  void Report(Collider& a, Collider& b, const Points& points, bool isTrigger) {
    bool isSwapped = a.GetInstanceID() > b.GetInstanceID();
    auto [place, isNew] = _pairs.try_emplace(KeyOf(a, b, isTrigger));
    Pair& pair = place->second;
    if (isNew) {
      pair.a = MakeSide(isSwapped ? b : a);
      pair.b = MakeSide(isSwapped ? a : b);
      pair.isTrigger = isTrigger;
    }
    pair.isSeen = true;
    for (auto point : points) {
      if (isSwapped) point.normal = -point.normal;
      pair.points.push_back(point);
    }
  }

  // The step is over: makes all calls that follow from it.
  void Send() {
    std::vector<std::pair<Moment, Pair>> calls;
    for (auto place = _pairs.begin(); place != _pairs.end();) {
      Pair& pair = place->second;
      calls.emplace_back(!pair.isSeen ? Moment::Exit : pair.isOld ? Moment::Stay : Moment::Enter, pair);
      if (pair.isSeen) {
        pair.isSeen = false;
        pair.isOld = true;
        pair.points.clear();
        ++place;
      } else {
        place = _pairs.erase(place);
      }
    }
    for (auto& [moment, pair] : calls) {
      Tell(moment, pair, pair.a, pair.b, false);
      Tell(moment, pair, pair.b, pair.a, true);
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
    Side a, b;
    Points points;
    bool isTrigger = false;
    bool isSeen = false;
    bool isOld = false;
  };

  // When one of the two becomes a trigger, or ceases to be one, their contact ends and another one begins.
  using Key = std::pair<std::pair<int, int>, bool>;
  static Key KeyOf(const Collider& a, const Collider& b, bool isTrigger) {
    return {std::minmax({a.GetInstanceID(), b.GetInstanceID()}), isTrigger};
  }
  static Side MakeSide(Collider& collider) {
    auto body = collider.GetAttachedBody();
    return {&collider, body, body ? body->GetSceneObject() : collider.GetSceneObject()};
  }

  static void Tell(Moment moment, const Pair& pair, const Side& self, const Side& other, bool isSwapped) {
    Ref<Collision> collision;
    auto tellObject = [&](const Ref<SceneObject>& object) {
      if (!object) return;
      for (const Ref<Component>& component : std::vector(object->GetAllComponents())) {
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
    collision->contacts = pair.points;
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

  std::map<Key, Pair> _pairs;
};

}  // namespace rt
