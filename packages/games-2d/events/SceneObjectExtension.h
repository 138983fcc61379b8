#pragma once
#include "engine/lua/LuaTable.h"
#include "engine/scene/SceneObject.h"
#include "games-2d/events/MonoEvents.h"

namespace Kestrum::Framework::ExtensionMethods {

// Short ways for scripts and code to listen to an object's engine calls, to find the scripts on it, and to keep a free
// table of data for any value. Of the engine's calls, scripts have those of 2D physics alone.
//
//   SceneObjectExtension::HandleOnTriggerEnter2DEvent(ball, {this, &Goal::OnBall});
class SceneObjectExtension {
 public:
  using Object = rt::Ref<rt::SceneObject>;
  using Table = rt::Ref<rt::LuaTable>;
  using Tables = std::vector<Table>;

// Each pair adds a listener to an event of the object's relay, which is added where it is missing, and takes it away.
#define KESTRUM_RELAYS(PAIR)                                                                                         \
  PAIR(HandleStartEvent, UnHandleStartEvent, MonoEventStart, StartEvent)                                             \
  PAIR(HandleUpdateEvent, UnHandleUpdateEvent, MonoEventUpdate, UpdateEvent)                                         \
  PAIR(HandleFixedUpdateEvent, UnHandleFixedUpdateEvent, MonoEventFixedUpdate, FixedUpdateEvent)                     \
  PAIR(HandleLateUpdateEvent, UnHandleLateUpdateEvent, MonoEventLateUpdate, LateUpdateEvent)                         \
  PAIR(HandleOnDestroyEvent, UnHandleOnDestroyEvent, MonoEventOnDestroy, OnDestroyEvent)                             \
  PAIR(HandleOnEnableEvent, UnHandleOnEnableEvent, MonoEventOnEnableDisable, OnEnableEvent)                          \
  PAIR(HandleOnDisableEvent, UnHandleOnDisableEvent, MonoEventOnEnableDisable, OnDisableEvent)                       \
  PAIR(HandleOnDrawGizmosEvent, UnHandleOnDrawGizmosEvent, MonoEventOnDrawGizmos, OnDrawGizmosEvent)                 \
  PAIR(HandleOnDrawGizmosSelectedEvent, UnHandleOnDrawGizmosSelectedEvent, MonoEventOnDrawGizmos,                    \
       OnDrawGizmosSelectedEvent)                                                                                    \
  PAIR(HandleApplicationPauseEvent, UnHandleApplicationPauseEvent, MonoEventOnPause, OnPauseEvent)                   \
  PAIR(HandleOnCollisionEnterEvent, UnHandleOnCollisionEnterEvent, MonoEventPhysicsCollision, OnCollisionEnterEvent) \
  PAIR(HandleOnCollisionStayEvent, UnHandleOnCollisionStayEvent, MonoEventPhysicsCollision, OnCollisionStayEvent)    \
  PAIR(HandleOnCollisionExitEvent, UnHandleOnCollisionExitEvent, MonoEventPhysicsCollision, OnCollisionExitEvent)    \
  PAIR(HandleOnTriggerEnterEvent, UnHandleOnTriggerEnterEvent, MonoEventPhysicsTrigger, OnTriggerEnterEvent)         \
  PAIR(HandleOnTriggerStayEvent, UnHandleOnTriggerStayEvent, MonoEventPhysicsTrigger, OnTriggerStayEvent)            \
  PAIR(HandleOnTriggerExitEvent, UnHandleOnTriggerExitEvent, MonoEventPhysicsTrigger, OnTriggerExitEvent)            \
  KESTRUM_RELAYS_2D(PAIR)
#define KESTRUM_RELAYS_2D(PAIR)                                                                                      \
  PAIR(HandleOnCollisionEnter2DEvent, UnHandleOnCollisionEnter2DEvent, MonoEventPhysicsCollision2D,                  \
       OnCollisionEnter2DEvent)                                                                                      \
  PAIR(HandleOnCollisionStay2DEvent, UnHandleOnCollisionStay2DEvent, MonoEventPhysicsCollision2D,                    \
       OnCollisionStay2DEvent)                                                                                       \
  PAIR(HandleOnCollisionExit2DEvent, UnHandleOnCollisionExit2DEvent, MonoEventPhysicsCollision2D,                    \
       OnCollisionExit2DEvent)                                                                                       \
  PAIR(HandleOnTriggerEnter2DEvent, UnHandleOnTriggerEnter2DEvent, MonoEventPhysicsTrigger2D, OnTriggerEnter2DEvent) \
  PAIR(HandleOnTriggerStay2DEvent, UnHandleOnTriggerStay2DEvent, MonoEventPhysicsTrigger2D, OnTriggerStay2DEvent)    \
  PAIR(HandleOnTriggerExit2DEvent, UnHandleOnTriggerExit2DEvent, MonoEventPhysicsTrigger2D, OnTriggerExit2DEvent)
#define KESTRUM_RELAY_PAIR(Handle, UnHandle, Relay, Event)                                  \
  static void Handle(const Object& obj, Events::MonoEvents::Relay::Event::Listener action); \
  static void UnHandle(const Object& obj, const Events::MonoEvents::Relay::Event::Listener& action);
  KESTRUM_RELAYS(KESTRUM_RELAY_PAIR)
#undef KESTRUM_RELAY_PAIR

  // These give the tables of the Lua scripts on the object, below it or above it: the first, or all. The name is that
  // of the script without folder and ending, or of its module; none stands for any script. Inactive objects are left
  // out unless asked for.
  using Name = std::optional<std::string>;
  using Flag = std::optional<bool>;  // scripts may leave it out
  static Table GetLuaTable(const Object& obj, const Name& name);
  static Tables GetLuaTables(const Object& obj, const Name& name);
  static Table GetLuaTableInChildren(const Object& obj, const Name& name, Flag includeInactive = {});
  static Tables GetLuaTablesInChildren(const Object& obj, const Name& name, Flag includeInactive = {});
  static Table GetLuaTableInParent(const Object& obj, const Name& name, Flag includeInactive = {});
  static Tables GetLuaTablesInParent(const Object& obj, const Name& name, Flag includeInactive = {});

  // The table of free data for an object, a text or a number. It is made on first use, and needs running scripts then.
  static Table GetLuaData(const rt::Box& obj);
  static bool HasLuaData(const rt::Box& obj);
  static void DeleteLuaData(const rt::Box& obj);
  // Deletes those of destroyed objects.
  static void DeleteDieLuaData();
  static void DeleteAllLuaData();
};

}  // namespace Kestrum::Framework::ExtensionMethods
