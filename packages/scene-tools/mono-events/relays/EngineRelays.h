#pragma once
#include "engine/animation/Playable.h"
#include "engine/render/RenderContext.h"
#include "engine/render/Renderer.h"
#include "engine/scene/ParticleListener.h"
#include "scene-tools/mono-events/EventOwner.h"

// Components that hand the engine's calls on to lists. Each has few of them, so that an object gets only the calls that
// somebody listens to. Mono_Extensions adds them where they are needed; they stay when their last listener has gone.
namespace Tovu::E3D::Events::Mono {

// A start listener that comes after the relay has started is never called.
class Mono_StartDestroy : public EventOwner<rt::Behaviour> {
  RT_OBJECT(Mono_StartDestroy)
  MONO_EVENT_CALLED(StartEvent, "OnStartEvent", MonoEvent0)
  MONO_EVENT(OnDestroyEvent, MonoEvent0)

 protected:
  void OnStarted() override { m_StartEvent.Invoke(); }
  void OnDestroyed() override;
};

class Mono_OnUpdate : public EventOwner<rt::Behaviour> {
  RT_OBJECT(Mono_OnUpdate)
  MONO_CALL(OnFrame, OnUpdateEvent)
  // Asks for the updates under the object's name in a profiler. There is no profiler.
  bool GetEnableSampler() const { return _enableSampler; }
  void SetEnableSampler(bool on) { _enableSampler = on; }

 private:
  bool _enableSampler = false;
};

class Mono_FixedUpdate : public EventOwner<rt::Behaviour> {
  RT_OBJECT(Mono_FixedUpdate)
  MONO_CALL_CALLED(OnPhysicsStep, FixedUpdateEvent, "OnFixedUpdateEvent")
};

class Mono_LateUpdate : public EventOwner<rt::Behaviour> {
  RT_OBJECT(Mono_LateUpdate)
  MONO_CALL(OnLateFrame, LateUpdateEvent)
};

class Mono_OnEnableDisable : public EventOwner<rt::Behaviour> {
  RT_OBJECT(Mono_OnEnableDisable)
  MONO_CALL(OnEnabled, EnableEvent)
  MONO_CALL(OnDisabled, DisableEvent)
};

class Mono_OnAppPause : public EventOwner<rt::Behaviour> {
  RT_OBJECT(Mono_OnAppPause)
  MONO_EVENT_CALLED(AppPauseEvent, "PauseEvent", MonoEvent1<bool>)

 protected:
  void OnPaused(bool paused) override { m_AppPauseEvent.Invoke(paused); }
};

class Mono_OnGUI : public EventOwner<rt::Behaviour> {
  RT_OBJECT(Mono_OnGUI)
  MONO_CALL(OnImmediateGui, OnGUIEvent)
};

// This and the next stand beside a camera.
class Mono_OnPreCull : public EventOwner<rt::Behaviour>, public rt::ICameraListener {
  RT_OBJECT(Mono_OnPreCull)
  MONO_CALL(OnPreCull, OnPreCullEvent)
};

class Mono_OnPreRender : public EventOwner<rt::Behaviour>, public rt::ICameraListener {
  RT_OBJECT(Mono_OnPreRender)
  MONO_CALL(OnPreRender, OnPreRenderEvent)
};

// This and the next stand beside a renderer.
class Mono_OnWillRenderObject : public EventOwner<rt::Behaviour>, public rt::IRendererListener {
  RT_OBJECT(Mono_OnWillRenderObject)
  MONO_EVENT(OnWillRenderObjectEvent, MonoEvent0)
  void OnWillRender(const rt::Ref<rt::Camera>&) override { m_OnWillRenderObjectEvent.Invoke(); }
};

class Mono_OnRendererVisible : public EventOwner<rt::Behaviour>, public rt::IRendererListener {
  RT_OBJECT(Mono_OnRendererVisible)
  MONO_EVENT(OnVisibleEvent, MonoEvent1<bool>)
  // Returns what was reported last; listeners find the new value here.
  bool GetIsVisible() const { return _isVisible; }
  void OnVisible(bool visible) override;

 private:
  bool _isVisible = false;
};

class Mono_ParticleCollision : public EventOwner<rt::Behaviour>, public rt::IParticleListener {
  RT_OBJECT(Mono_ParticleCollision)
  MONO_RELAY(OnParticleHit, OnParticleCollisionEvent, rt::SceneObject)
};

class Mono_PlayableNotifier : public EventOwner<rt::Behaviour>, public rt::NotificationReceiver {
  RT_OBJECT(Mono_PlayableNotifier)
  MONO_EVENT(PlayablesNotifyEvent, MonoEvent3<rt::Ref<rt::Playable>, rt::Ref<rt::PlayableNotification>, rt::Box>)
  void OnNotify(const rt::Ref<rt::Playable>& origin, const rt::Ref<rt::PlayableNotification>& notification,
                const rt::Box& context) override;
};

}  // namespace Tovu::E3D::Events::Mono
