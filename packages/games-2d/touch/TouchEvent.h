#pragma once
#include <memory>
#include <mutex>

#include "engine/core/Delegate.h"
#include "engine/scene/Behaviour.h"

namespace Kestrum::Modules::Touch {

// Takes the position on the screen in pixels, and the finger. What a began callback returns is told at TouchEvent; the
// results of the others are ignored.
using TouchCallback = rt::Delegate<int(rt::Vector2, int)>;

// Callbacks in the order of their coming. They may be added and removed on any thread, and during a call, which then
// still goes to those that were there when it began.
class TouchCallbacks : public rt::Object {
  RT_OBJECT(TouchCallbacks)
  void Add(TouchCallback callback);
  // Takes away the last equal one.
  void Remove(const TouchCallback& callback);
  // Puts the one in place of all. Null leaves none.
  void Set(TouchCallback callback);
  bool IsEmpty() const { return GetList()->empty(); }
  // Returns the last result. A callback that fails is logged and gives none.
  std::optional<int> Invoke(rt::Vector2 position, int fingerId) const;

 private:
  using List = std::vector<TouchCallback>;
  std::shared_ptr<const List> GetList() const;

  mutable std::mutex _lock;
  std::shared_ptr<const List> _list = std::make_shared<List>();
};

// Listens to the touches of its object, which a raycaster must be able to hit. An input module of this package offers
// it each new touch on the object, the foremost listener first. Touches on its children's colliders are not its own;
// TouchMerge makes them so.
//
//   auto listener = TouchManager::BindTouch(card, false);
//   listener->SetBeganCallback([](rt::Vector2 position, int finger) { return 1; });
//
// The result of a began callback sets the two flags below, for this touch and later ones:
//   0 leaves them   1 pass, swallow   2 neither   3 pass   4 swallow   any other: as 1
class TouchEvent : public rt::Component {
  RT_OBJECT(TouchEvent)
  bool isPassEvent = true;     // hears of the moves and the end of the touches that it has taken
  bool isSwallowTouch = true;  // keeps a touch that it has taken from those behind it
  bool isSleep = true;         // takes no touches and makes no calls

  // Returns the object's listener, or none. One that is being removed no longer counts.
  static rt::Ref<TouchEvent> Find(const rt::Ref<rt::SceneObject>& obj);

  const rt::Ref<TouchCallbacks> callbackBegan = rt::New<TouchCallbacks>();
  const rt::Ref<TouchCallbacks> callbackMoved = rt::New<TouchCallbacks>();
  const rt::Ref<TouchCallbacks> callbackEnded = rt::New<TouchCallbacks>();
  void SetBeganCallback(const TouchCallback& callback) { callbackBegan->Set(callback); }
  void SetMovedCallback(const TouchCallback& callback) { callbackMoved->Set(callback); }
  void SetEndedCallback(const TouchCallback& callback) { callbackEnded->Set(callback); }

  void OnTouchBegan(rt::Vector2 position, int fingerId);
  void OnTouchMoved(rt::Vector2 position, int fingerId);
  void OnTouchEnded(rt::Vector2 position, int fingerId);
  // Ends the finger's touch for this listener alone.
  void ForceEndTouch(int fingerId);
  // Destroys the listener at the end of the frame. Until then it sleeps.
  void Remove();
  // Drops all callbacks.
  void OnDestroy();

 protected:
  void OnDestroyed() override { OnDestroy(); }

 private:
  bool _isRemoved = false;
};

// Gives objects their listeners, wakes them and puts them to sleep.
class TouchManager {
 public:
  RT_RECORD(TouchManager)
  // Returns the object's listener, which is added where it is missing.
  static rt::Ref<TouchEvent> BindTouch(const rt::Ref<rt::SceneObject>& obj, bool isSleep);
  static void AwakeTouch(const rt::Ref<rt::SceneObject>& obj) { BindTouch(obj, false); }
  static void SleepTouch(const rt::Ref<rt::SceneObject>& obj) { BindTouch(obj, true); }
  static void UnbindTouch(const rt::Ref<rt::SceneObject>& obj);
};

// Makes one box of all 2D colliders on its object and below it, so that a touch anywhere hits the object itself.
class TouchMerge : public rt::Behaviour {
  RT_OBJECT(TouchMerge)
  // Happens once by itself, when the component starts.
  void ColliderMerge();

 protected:
  void OnStarted() override { ColliderMerge(); }
};

}  // namespace Kestrum::Modules::Touch
