#pragma once
#include "engine/physics/Collision.h"
#include "engine/scene/Behaviour.h"
#include "world/simworld/Processors.h"
#include "world/simworld/entity/ControllerConf.h"
#include "world/simworld/entity/EntitySignals.h"

// Toys that fall, land and come to rest. One at rest is kinematic, so that it costs the physics nothing and stays where
// it is. It wakes when it is dropped, and when the one that it lies on is taken away.
namespace Kestrum::Nimbo::SimWorld {

class EntityStateController;

// Puts the body on its object to sleep and wakes it. Without a body it removes itself.
class LifeLikeEntityRigidbodyComponent : public rt::Behaviour, public rt::CollisionReceiver {
  RT_OBJECT(LifeLikeEntityRigidbodyComponent)
  const rt::Ref<Plainkit::SimpleEvent> OnSleep = rt::New<Plainkit::SimpleEvent>();
  // In every frame in which it is awake.
  const rt::Ref<Plainkit::SimpleEvent> OnUpdate = rt::New<Plainkit::SimpleEvent>();
  using LandEvent = Plainkit::SimpleEventOf<rt::Ref<rt::Collision>>;
  const rt::Ref<LandEvent> OnLand = rt::New<LandEvent>();

  const rt::Ref<rt::RigidBody>& GetRigidbody() const { return _rig; }
  rt::Ref<rt::Collider> GetCollider() const { return GetComponent<rt::Collider>(); }
  bool GetIsAbleToWake() const { return _isAbleToWake; }
  void SetIsAbleToWake(bool value) { _isAbleToWake = value; }

  void ForceToSleep();
  void WakeUpSelf(bool wakeNearBys);
  // Wakes the bodies that lie on this one, and those that lie on them. Toys without a body come down, too.
  void WakeUpNearBys() { WakeUpWhatLiesOn(GetTransform()); }
  // The same for a thing that need not have a body, and is about to leave its place. A toy without a body comes down
  // when its middle was right above that and nothing else holds it up; what hangs in the air since the game began
  // stays.
  static void WakeUpWhatLiesOn(const rt::Ref<rt::Transform>& thing);
  // Tells whether something holds the thing up: it lies close below its middle.
  static bool HasGround(const rt::Ref<rt::Transform>& thing);
  // Tells whether it stands deep in something else.
  bool IsShutIn() const;
  // The body is not put to sleep until it has touched something again.
  void ResetForceSleepTimeout();

  void OnCollisionEnter(const rt::Ref<rt::Collision>& collision) override;
  void OnCollisionExit(const rt::Ref<rt::Collision>& collision) override;

 protected:
  void OnCreated() override;
  void OnFrame() override;

 private:
  bool TryForceToSleep();
  // Tells whether the body is awake, and its entity is not about to go.
  bool IsAwake() const;

  rt::Ref<SWEntity> _entity;
  rt::Ref<rt::RigidBody> _rig;
  bool _hitSomething = false;  // since it slept last
  bool _wasPushed = false;     // by one that is dragged, or much faster than it was, since the last frame
  float _speed = 0;            // in the last frame
  float _forceSleepTimer = 0;
  rt::Vector3 _restPlace;  // where it was when the timer began
  struct Contact {
    rt::Ref<rt::SceneObject> object;
    rt::Ref<rt::RigidBody> body;  // none for a thing without one
  };
  std::vector<Contact> _contacts;  // what it touches
  bool _isAbleToWake = true;
};

class EntityRigidbodyControllerBase : public EntityControllerBase {
  RT_OBJECT(EntityRigidbodyControllerBase)
 protected:
  using EntityControllerBase::EntityControllerBase;
};

// Has the body sleep and wake with the states of its entity, and the entity's state follow the body: what is dropped
// goes on to "Fall" when there is no ground near, and to "Settle" when it has come to rest. What loses its ground is
// dropped too.
class LifeLikeRigidbodyController : public EntityRigidbodyControllerBase {
  RT_OBJECT(LifeLikeRigidbodyController)
  explicit LifeLikeRigidbodyController(const rt::Ref<SWEntity>& entity);
  // NullReferenceException for an entity without a state controller.
  void OnSelfInitialized() override;
  // Has the body do what the entity's state asks for. In a wrapper it sleeps, whatever that is, and in a slot
  // unless it is to fall.
  void FollowState();
  // Drops the entity when what it came to rest on has gone, or something else stands there now.
  void CheckRest();

  // What is to be done with a body, in this order.
  struct RigidbodyActionArgs {
    bool sleep = false;
    bool wakeUp = false;
    bool wakeUpOthers = false;
    bool isSetAbleToWake = false;
    bool setAbleToWakeValue = false;
  };
  static RigidbodyActionArgs GetWakeUpArgs() { return {false, true, false, true, true}; }
  static RigidbodyActionArgs GetEnableArgs() { return {false, false, false, true, true}; }
  static RigidbodyActionArgs GetDisableArgs() { return {true, false, false, true, false}; }
  static RigidbodyActionArgs GetSleepArgs() { return {true, false, false, false, false}; }
  static RigidbodyActionArgs GetWakeUpOthersArgs() { return {true, false, true, false, false}; }
  // Leaves an entity without a lifelike body alone. InvalidOperationException for a body that is to sleep and to wake.
  static void ProcessArgs(const rt::Ref<SWEntity>& entity, const RigidbodyActionArgs& data);

 protected:
  void OnDispose() override;

 private:
  // Has the body do what the state asks for.
  static void Enter(const rt::Ref<SWEntity>& entity, std::string_view state);
  void OnStateTransition(const Quillfox::SignalTopicInfo&, const EntityStateTransitionSignal&) { FollowState(); }
  void OnSleep();
  void OnUpdate();
  void OnLand(rt::Ref<rt::Collision> collision);

  rt::Ref<EntityData> _entData;
  rt::Ref<LifeLikeEntityRigidbodyComponent> _comp;
  rt::Ref<EntityStateController> _stateCtrl;
  bool _isDetectingFall = false;
  double _firstFallDetectTime = 0;
};

// The base of sections that give their entity a controller for its body.
template <class T>
class EntityRigibodyConf : public rt::Object,
                           public virtual IEntityConfSection,
                           public virtual ICreateEntityControllerSimpleOf<T> {
 public:
  RT_LOCAL_OBJECT(EntityRigibodyConf, IEntityConfSection, ICreateEntityControllerSimple)
};

class LifeLikeRigidbodyConf : public EntityRigibodyConf<LifeLikeRigidbodyController> {
  RT_OBJECT(LifeLikeRigidbodyConf)
};

// For games to register with the world. It has no work of its own.
class RigidbodySleeperProcessor : public Plainkit::Destroyable, public virtual IProcessor {
  RT_OBJECT(RigidbodySleeperProcessor)
 protected:
  void OnDispose() override {}
};

}  // namespace Kestrum::Nimbo::SimWorld
