/*
 * Makes components, ties each to one entity and fills in authored values before it awakens. Create
 * opens the constructor guard for the length of one construction; the entity then calls SetParent,
 * and Assemble goes through PreAssemble, which injects the data once. Time, coroutine runner and
 * signals are looked up through the entity at each call and not stored, so they follow it into
 * another area.
 */
#include "sub-apps/frwk/world/SCompBase.h"

#include "engine/core/Describe.h"
#include "sub-apps/frwk/data/SECSData.h"
#include "sub-apps/frwk/objects/SECSLimiter.h"
#include "sub-apps/frwk/time/FRWKCoroutine.h"
#include "sub-apps/frwk/time/FRWKTime.h"
#include "sub-apps/frwk/world/SComp.h"
#include "sub-apps/frwk/world/SignalMan.h"

namespace Ferrowick {

int32_t SECSLimiter::GetInstanceID() {
  static std::atomic<int32_t> instanceID = 0;
  return instanceID++;
}

const rt::Type& SECSLimiter::GetCompType() { return SCompBase::StaticType(); }

SCompBase::SCompBase() {
  if (!SECSLimiter::bypassSCompCtor)
    throw rt::InvalidOperationException("不能使用 new " + std::string(GetType().GetName()) +
                                        "() 来创建一个新的SComp，请使用Entity.AddComp<T>()方法！");
}
SCompBase::~SCompBase() = default;

rt::Ref<SCompBase> SCompBase::Create(const rt::Type& type) {
  // The lock keeps two threads from opening and closing the flag across each other. Bypass closes
  // it again even when Make throws.
  std::lock_guard guard(SECSLimiter::compLock);
  struct Bypass {
    Bypass() { SECSLimiter::bypassSCompCtor = true; }
    ~Bypass() { SECSLimiter::bypassSCompCtor = false; }
  } bypass;
  return rt::Cast<SCompBase>(type.Make());
}

rt::Ref<rt::SceneObject> SCompBase::GetSceneObject() const { return FromOwner(GetEntity(), &SEntity::GetSceneObject); }
rt::Ref<FRWKTime> SCompBase::GetTime() const { return FromOwner(GetEntity(), &SEntity::GetTime); }
rt::Ref<FRWKCoroutine> SCompBase::GetCoroutine() const { return FromOwner(GetEntity(), &SEntity::GetCoroutine); }
rt::Ref<SignalMan> SCompBase::GetSceneSignal() const { return FromOwner(GetEntity(), &SEntity::GetSceneSignal); }

void SCompBase::EnableUpdate() {
  if (auto entity = GetEntity(); !entity.IsNull()) entity->EnableUpdate();
  updateEnabled = true;
}

void SCompBase::SetParent(const rt::Ref<SEntity>& e) {
  if (!_entity.IsNull()) throw rt::NotSupportedException("当前Component已经属于一个Entity，不能重复设置！");
  _entity = e;
}

bool SCompBase::PreAssemble() {
  // The flag is set before Inject, so a nested or later Assemble stops here without a second
  // Awaken.
  if (std::exchange(_assembled, true)) return false;
  Inject();
  return true;
}

void SCompBase::ReadDataFromSceneObject() {
  rt::Ref<rt::SceneObject> object = GetSceneObject();
  if (object) ReadDataFromEngine(object->GetComponent<SECSData>());
}

void SCompBase::ReadDataFromEngine(const rt::Ref<SECSData>& dataComp) {
  if (dataComp) dataComp->WriteInto(*this, name);
}

rt::Box SCompBase::GetSimpleData(const std::string& key) {
  // Only a find is kept; while the object has no SSimpleData, each call looks again.
  if (!_cachedSimpleData) {
    if (auto object = GetSceneObject()) _cachedSimpleData = object->GetComponent<SSimpleData>();
  }
  return _cachedSimpleData ? _cachedSimpleData->GetValue(key) : rt::Box();
}

rt::Ref<rt::Component> SCompBase::GetSimpleDataComponent(const std::string& key, const rt::Type& t) {
  rt::Box value = GetSimpleData(key);
  auto object = rt::Cast<rt::SceneObject>(value.GetObject());
  // A value that is a component stands for the scene object it sits on.
  if (auto component = rt::Cast<rt::Component>(value.GetObject())) object = component->GetSceneObject();
  return object ? object->GetComponent(t) : nullptr;
}

void SCompBase::AfterOnDispose() {
  rt::Ref<SEntity> entity = GetEntity();
  // An entity that has ended clears its list itself, so only a living one is told.
  if (!entity.IsNull() && !entity->GetDestroyed()) entity->RemoveComponent(rt::Ref(this));
}

// Pure in the class, yet derived destructors call it, so it needs a body.
SComp::~SComp() = default;

void SComp::Assemble(std::vector<rt::Box> args) {
  if (PreAssemble()) Awaken(std::move(args));
}

RT_CLASS(SCompBase, RT_BASES(SObject), RT_FIELD(name), RT_FIELD(updateEnabled));
RT_CLASS(SComp, RT_BASES(SCompBase));

}  // namespace Ferrowick
