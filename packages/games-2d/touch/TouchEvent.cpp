/*
 * Holds the callbacks of objects that listen to touches and decides which calls get through to
 * them. An input module calls the OnTouch methods, and these hand their arguments to a callback
 * list through Invoke. The result of the began callbacks is kept in two flags that filter the
 * later moves and the end, so the began call has to come first. Callback lists are replaced as a
 * whole and not changed in place, which lets threads and running calls share them.
 */
#include "games-2d/touch/TouchEvent.h"

#include "engine/lua/LuaExport.h"
#include "engine/physics/Collider2D.h"
#include "engine/scene/content/Authored.h"
#include "engine/ui/events/EventSystem.h"
#include "games-2d/touch/KestrumInputModule.h"

namespace Kestrum::Modules::Touch {

RT_CLASS(TouchCallbacks, RT_METHOD(Add), RT_METHOD(Remove));
RT_CLASS(TouchEvent, RT_BASES(rt::Component), RT_FIELD(isPassEvent), RT_FIELD(isSwallowTouch), RT_FIELD(isSleep),
         RT_FIELD(callbackBegan).With(rt::NotSerialized), RT_FIELD(callbackMoved).With(rt::NotSerialized),
         RT_FIELD(callbackEnded).With(rt::NotSerialized), RT_METHOD(SetBeganCallback), RT_METHOD(SetMovedCallback),
         RT_METHOD(SetEndedCallback), RT_METHOD(OnTouchBegan), RT_METHOD(OnTouchMoved), RT_METHOD(OnTouchEnded),
         RT_METHOD(ForceEndTouch), RT_METHOD(Remove), RT_METHOD(OnDestroy));
RT_CLASS(TouchManager, RT_METHOD(BindTouch), RT_METHOD(AwakeTouch), RT_METHOD(SleepTouch), RT_METHOD(UnbindTouch));

}  // namespace Kestrum::Modules::Touch
RT_LUA(Kestrum::Modules::Touch::TouchCallbacks);
RT_LUA(Kestrum::Modules::Touch::TouchEvent);
RT_LUA(Kestrum::Modules::Touch::TouchManager);

namespace Kestrum::Modules::Touch {

RT_CLASS(TouchMerge, RT_BASES(rt::Behaviour));

std::shared_ptr<const TouchCallbacks::List> TouchCallbacks::GetList() const {
  std::lock_guard guard(_lock);
  return _list;
}

void TouchCallbacks::Add(TouchCallback callback) {
  if (!callback) return;
  std::lock_guard guard(_lock);
  auto list = std::make_shared<List>(*_list);
  list->push_back(std::move(callback));
  _list = std::move(list);
}

void TouchCallbacks::Remove(const TouchCallback& callback) {
  std::shared_ptr<const List> old;  // outlives the lock: what dies with a callback may come back here
  std::lock_guard guard(_lock);
  const auto found = std::find(_list->rbegin(), _list->rend(), callback);
  if (found == _list->rend()) return;
  auto list = std::make_shared<List>(*_list);
  // Turns the reverse position into an index. In a list x, y, x the last x is found first: rend -
  // found is 3, and 3 - 1 gives index 2.
  list->erase(list->begin() + (_list->rend() - found - 1));
  old = std::exchange(_list, std::move(list));
}

void TouchCallbacks::Set(TouchCallback callback) {
  // Declared before the guard, so the old callbacks die after the lock is free, as in Remove.
  std::shared_ptr<const List> old;
  auto list = std::make_shared<List>();
  if (callback) list->push_back(std::move(callback));
  std::lock_guard guard(_lock);
  old = std::exchange(_list, std::move(list));
}

std::optional<int> TouchCallbacks::Invoke(rt::Vector2 position, int fingerId) const {
  // A callback that throws leaves this as it was: a 3 and then a failure give 3, failures alone
  // give nothing.
  std::optional<int> result;
  for (const std::shared_ptr<const List> list = GetList(); const TouchCallback& callback : *list)
    rt::Guarded([&] { result = callback(position, fingerId); });
  return result;
}

rt::Ref<TouchEvent> TouchEvent::Find(const rt::Ref<rt::SceneObject>& obj) {
  for (const rt::Ref<TouchEvent>& listener : obj->GetComponents<TouchEvent>()) {
    if (!listener->_isRemoved) return listener;
  }
  return nullptr;
}

void TouchEvent::OnTouchBegan(rt::Vector2 position, int fingerId) {
  if (isSleep || callbackBegan->IsEmpty()) return;
  const int code = callbackBegan->Invoke(position, fingerId).value_or(0);
  if (code == 0) return;
  // The flags outlast the touch: a 0 that follows a 3 still passes events on without swallowing.
  isPassEvent = code != 2 && code != 4;
  isSwallowTouch = code != 2 && code != 3;
}

void TouchEvent::OnTouchMoved(rt::Vector2 position, int fingerId) {
  if (!isSleep && isPassEvent) callbackMoved->Invoke(position, fingerId);
}

void TouchEvent::OnTouchEnded(rt::Vector2 position, int fingerId) {
  if (!isSleep && isPassEvent) callbackEnded->Invoke(position, fingerId);
}

void TouchEvent::ForceEndTouch(int fingerId) {
  const rt::Ref<rt::EventSystem> system = rt::EventSystem::GetCurrent();
  // Null without an event system, or when its module is of another kind. Then nothing ends.
  const auto module = system ? rt::Cast<TouchListenerModule>(system->GetCurrentInputModule()) : nullptr;
  if (module) module->ForceEndTouch(this, fingerId);
}

void TouchEvent::Remove() {
  // Destroy takes effect only at the end of the frame. Until then the first flag stops the calls,
  // and the second makes Find pass this one over, so that BindTouch can add a fresh listener
  // beside it.
  isSleep = _isRemoved = true;
  rt::Destroy(this);
}

void TouchEvent::OnDestroy() {
  for (const auto& callbacks : {callbackBegan, callbackMoved, callbackEnded}) callbacks->Set(nullptr);
}

rt::Ref<TouchEvent> TouchManager::BindTouch(const rt::Ref<rt::SceneObject>& obj, bool isSleep) {
  rt::Ref<TouchEvent> listener = TouchEvent::Find(obj);
  if (!listener) listener = obj->AddComponent<TouchEvent>();
  // Also set on a listener that was there before, which is how AwakeTouch and SleepTouch work. Its
  // callbacks stay.
  listener->isSleep = isSleep;
  return listener;
}

void TouchManager::UnbindTouch(const rt::Ref<rt::SceneObject>& obj) {
  if (const auto listener = TouchEvent::Find(obj)) listener->Remove();
}

void TouchMerge::ColliderMerge() {
  std::vector<rt::Ref<rt::Collider2D>> colliders = GetComponentsInChildren<rt::Collider2D>();
  if (colliders.empty()) return;
  // The box turns and grows with its object, so the colliders are measured while that is upright and in full size.
  rt::Transform& transform = *GetTransform();
  const rt::Quaternion rotation = transform.GetLocalRotation();
  const rt::Vector3 scale = transform.GetLocalScale();
  // This is the world rotation, so that turned parents do not tilt the measured bounds either.
  transform.SetRotation(rt::Quaternion::Identity());
  transform.SetLocalScale(rt::Vector3::One());
  rt::Ref<rt::BoxCollider2D> merged = GetComponent<rt::BoxCollider2D>();
  // Measured before a new box is added, whose own default size would otherwise count.
  rt::Bounds all = merged ? merged->GetBounds() : colliders.front()->GetBounds();
  if (!merged) merged = GetSceneObject()->AddComponent<rt::BoxCollider2D>();
  for (const rt::Ref<rt::Collider2D>& collider : colliders) {
    if (collider == merged) continue;
    all.Encapsulate(collider->GetBounds());
    rt::DestroyImmediate(collider);
  }
  const rt::Vector2 low = transform.InverseTransformPoint(all.Min()).XY();
  const rt::Vector2 high = transform.InverseTransformPoint(all.Max()).XY();
  merged->offset = (low + high) / 2;
  // A mirrored parent can swap the two corners, so the size is taken without its sign.
  merged->size = {std::abs(high.x - low.x), std::abs(high.y - low.y)};
  transform.SetLocalScale(scale);
  transform.SetLocalRotation(rotation);
}

}  // namespace Kestrum::Modules::Touch
