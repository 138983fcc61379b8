#pragma once
#include "engine/render/RenderContext.h"
#include "engine/render/Renderer.h"
#include "engine/scene/ParticleListener.h"
#include "sub-apps/frwk/events/MonoEventHandler.h"

namespace Ferrowick::MonoEvents {

class MonoEventOnBecameVisibleInvisible : public MonoEventHandler, public rt::IRendererListener {
  RT_OBJECT(MonoEventOnBecameVisibleInvisible)
  bool IsVisible = false;
  FRWK_EVENT(SimpleEvent, OnBecameVisibleEvent)
  FRWK_EVENT(SimpleEvent, OnBecameInvisibleEvent)
  void OnVisible(bool visible) override {
    IsVisible = visible;
    (visible ? _OnBecameVisibleEvent : _OnBecameInvisibleEvent)->Trigger();
  }
};

class MonoEventOnWillRenderObject : public MonoEventHandler, public rt::IRendererListener {
  RT_OBJECT(MonoEventOnWillRenderObject)
  FRWK_EVENT(SimpleEvent, OnWillRenderObjectEvent)
  void OnWillRender(const rt::Ref<rt::Camera>&) override { _OnWillRenderObjectEvent->Trigger(); }
};

// On a camera's object.
class MonoEventOnPreCull : public MonoEventHandler, public rt::ICameraListener {
  RT_OBJECT(MonoEventOnPreCull)
  FRWK_EVENT(SimpleEvent, PreCullEvent)
  void OnPreCull() override { _PreCullEvent->Trigger(); }
};
class MonoEventOnPreRender : public MonoEventHandler, public rt::ICameraListener {
  RT_OBJECT(MonoEventOnPreRender)
  FRWK_EVENT(SimpleEvent, PreRenderEvent)
  void OnPreRender() override { _PreRenderEvent->Trigger(); }
};

// Listeners get the other scene object.
class MonoEventParticleCollisionEvent : public MonoEventHandler, public rt::IParticleListener {
  RT_OBJECT(MonoEventParticleCollisionEvent)
  FRWK_EVENT(SimpleEvent1, OnParticleCollisionEvent)
  void OnParticleHit(const rt::Ref<rt::SceneObject>& other) override { _OnParticleCollisionEvent->Trigger(other); }
};

}  // namespace Ferrowick::MonoEvents
