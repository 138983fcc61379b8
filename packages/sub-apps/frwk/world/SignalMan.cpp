/*
 * Keeps one list of listeners per signal type, which Detect fills and Activate calls through. A
 * listener belongs to an owner object; an interval on the time node runs CheckRefObjs, which drops
 * the listeners of destroyed owners and then the lists left empty.
 */
#include "sub-apps/frwk/world/SignalMan.h"

#include "engine/core/Log.h"
#include "sub-apps/frwk/time/FRWKTime.h"
#include "sub-apps/frwk/world/FRWKTunnel.h"
#include "sub-apps/frwk/world/SScene.h"

namespace Ferrowick {

rt::Ref<SignalMan> SignalMan::Global;

SignalMan::SignalMan(rt::Ref<FRWKTime> time) {
  if (time.IsNull()) {
    rt::Ref<SScene> scene = FRWKTunnel::GetCurrentScene();
    if (!scene.IsNull()) time = scene->GetTime();
  }
  if (!time.IsNull()) time->AddInterval(this, {this, &SignalMan::CheckRefObjs}, 5);
}

void SignalMan::Detect(const rt::Type& t, const rt::Ref<rt::Object>& refObj, AnyDelegate action) {
  if (refObj.IsNull()) return rt::LogError("refObj不允许为空，取消Detect");
  Owner owner(refObj);
  // Such an owner is logged but still registered.
  if (!owner.IsSupported()) rt::Log("refObj既不继承SObject，也不继承SObjectInternal，这样不能享受资源释放保障！");
  std::shared_ptr<Listeners>& listeners = _listeners[&t];
  if (!listeners) listeners = std::make_shared<Listeners>();
  listeners->Add({std::move(owner), std::move(action)});
}

std::shared_ptr<SignalMan::Listeners> SignalMan::Find(const rt::Type& type) const {
  // Null means that no list exists for this type, which callers treat as nothing to do.
  auto found = _listeners.find(&type);
  return found == _listeners.end() ? nullptr : found->second;
}

void SignalMan::RemoveWhere(const rt::Type& type, const rt::Delegate<bool(const DelegateWrapper&)>& matches) {
  if (const auto listeners = Find(type)) listeners->Remove(matches);
}

void SignalMan::RemoveEqual(const rt::Type& type, const AnyDelegate& action) {
  RemoveWhere(type, [action](const DelegateWrapper& each) { return each.action == action; });
}

void SignalMan::CheckRefObjs() {
  // The keys are copied because lists are erased below, and releasing a callback could change the
  // map as well. For the same reason the type is looked up again after the removal.
  std::vector<const rt::Type*> types;
  for (auto& [type, _] : _listeners) types.push_back(type);
  for (const rt::Type* type : types) {
    RemoveWhere(*type, [](const DelegateWrapper& each) { return each.refObj.IsDestroyed(); });
    auto found = _listeners.find(type);
    if (found != _listeners.end() && found->second->IsEmpty()) _listeners.erase(found);
  }
}

void SignalMan::OnDispose() {
  // The map is empty before the callbacks are released, which happens at the end of the method,
  // after Global is cleared.
  auto listeners = std::exchange(_listeners, {});
  if (Global.Get() == this) Global = nullptr;
}

RT_CLASS(Signal);
RT_CLASS(SignalMan, RT_BASES(SObject));

}  // namespace Ferrowick
