#pragma once
#include "scene-tools/gesture-core/TextureTouch.h"
#include "scene-tools/mono-events/EventOwner.h"

// Touches on objects that are only seen through a render texture.
namespace Tovu::E3D::Events::Gestures {

class VBaseEvent : public EventOwner<::GestureCore::TextureTouch> {
  RT_OBJECT(VBaseEvent)
};

// Its listeners, as those of the click, also get the touch's position on the screen.
class VDownEvent : public VBaseEvent {
  RT_OBJECT(VDownEvent)
  using Action = rt::Action<const rt::Ref<VDownEvent>&, rt::Vector2>;
  MONO_EVENT(OnDownEvent, MonoEvent2<rt::Ref<VDownEvent>, rt::Vector2>)

 protected:
  void Began(rt::Vector2 position) override { m_OnDownEvent.Invoke(rt::Ref(this), position); }
};

// A click is a touch that begins and ends on the object, wherever it goes in between.
class VClickEvent : public VBaseEvent {
  RT_OBJECT(VClickEvent)
  using Action = rt::Action<const rt::Ref<VClickEvent>&, rt::Vector2>;
  MONO_EVENT(OnClickEvent, MonoEvent2<rt::Ref<VClickEvent>, rt::Vector2>)

 protected:
  void Ended(rt::Vector2 position) override {
    if (IsHit(position)) m_OnClickEvent.Invoke(rt::Ref(this), position);
  }
};

class VDragEvent : public ::GestureCore::TextureDragOf<VDragEvent, VBaseEvent> {
  RT_OBJECT(VDragEvent)
  using Action = rt::Action<const rt::Ref<VDragEvent>&>;
  MONO_EVENT(OnOffsetEvent, MonoEvent1<rt::Ref<VDragEvent>>)
  MONO_EVENT(OnDownEvent, MonoEvent1<rt::Ref<VDragEvent>>)
  MONO_EVENT(OnDragEvent, MonoEvent1<rt::Ref<VDragEvent>>)
  MONO_EVENT(OnDragEndEvent, MonoEvent1<rt::Ref<VDragEvent>>)

  void OnOffset(const Action& action) { Listen(GetOnOffsetEvent(), action); }
  void OnDown(const Action& action) { Listen(GetOnDownEvent(), action); }
  void OnDrag(const Action& action) { Listen(GetOnDragEvent(), action); }
  void OnDragEnd(const Action& action) { Listen(GetOnDragEndEvent(), action); }

 protected:
  void RaiseOffset() override { m_OnOffsetEvent.Invoke(rt::Ref(this)); }
  void RaiseDown() override { m_OnDownEvent.Invoke(rt::Ref(this)); }
  void RaiseDrag() override { m_OnDragEvent.Invoke(rt::Ref(this)); }
  void RaiseDragEnd() override { m_OnDragEndEvent.Invoke(rt::Ref(this)); }
};

}  // namespace Tovu::E3D::Events::Gestures
