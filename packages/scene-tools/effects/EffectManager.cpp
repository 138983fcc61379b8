/*
 * Turns addresses into effect instances, and shows, hides, plays, stops and destroys those that
 * stand in the scene. A load checks the address and the shared resource manager, fetches the
 * template and copies it under the ancestor. The other operations search the hierarchy anew,
 * filter by address or holder name and hand a small act to ForEach; those for holders also leave
 * that act with holders that are still loading. Init has to come before a load, while effects that
 * already stand in the scene can be handled without it.
 */
#include "scene-tools/effects/EffectManager.h"

#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "scene-tools/effects/EffectHolder.h"
#include "scene-tools/effects/internal/Spawning.h"
#include "services/zqv/log/Log.h"

namespace App::Main {
namespace {

using Ancestor = EffectManager::Ancestor;
using Identities = EffectManager::Identities;
using rt::ParticleStopBehavior;
using rt::Ref;
using rt::SceneObject;

constexpr const char* kLoadFailed = "加载特效失败：";
constexpr const char* kPreloadFailed = "预加载特效资源失败：";

Ref<ZQV::Res::IResourceManager> resources;
Ref<ZQV::ILogger> logger;
const rt::StateReset reset(rt::Until::ProcessEnds, &EffectManager::ClearEverything);

// Before Init, errors go to the default logger and the rest is dropped.
void Error(const std::string& text) { logger ? logger->Error(text) : ZQV::Log::Error(text); }
void Info(const char* prefix, const std::string& address) {
  // The text and the scene path are built only when there is a logger.
  if (logger) logger->Info(prefix + address + " " + rt::SceneManager::GetActiveScene()->GetPath());
}

bool CheckAddress(const std::string& address) {
  if (rt::IsBlank(address)) Error("无效的Addressable路径");
  return !rt::IsBlank(address);
}

// It is not the same as none, which stands for the whole scene.
template <class T>
bool IsGone(const Ref<T>& ancestor) {
  // A reference to a destroyed object tests false and yet is not null, so both tests are needed to
  // tell it from an ancestor that was left out.
  return !ancestor && !ancestor.IsNull();
}

// The address is tested first, so a blank one logs a single error and says nothing about a missing
// manager.
bool CanLoad(const std::string& address) {
  if (!CheckAddress(address)) return false;
  if (!resources) Error("资源管理器ZQV.Res.IResourceManager未被初始化，加载失败：" + address);
  return bool(resources);
}

Ref<SceneObject> LoadTemplate(const std::string& address, const char* failure) {
  // The temporary Ref holds the manager until the load returns, even if ClearUp or Init changes
  // the shared one meanwhile.
  Ref<SceneObject> original = LoadEffectTemplate(*Ref(resources), address);
  if (!original) Error(failure + address);
  return original;
}

Ref<SceneObject> LoadForPlace(const std::string& address, const Ref<rt::Transform>& ancestor) {
  // A null ancestor passes and the copy then has no parent; a destroyed one is refused before
  // anything is loaded.
  if (!IsGone(ancestor)) return LoadTemplate(address, kLoadFailed);
  Error(kLoadFailed + address);
  return nullptr;
}

Ref<SceneObject> Spawn(const Ref<SceneObject>& original, const Ref<rt::Transform>& ancestor, bool isSyncLayer) {
  Ref<SceneObject> instance = rt::Copy(original, ancestor);
  // Without an ancestor there is no layer to take over, so the instance keeps the template's own
  // even when syncing is asked for.
  if (isSyncLayer && ancestor) SyncGameLayer(*instance, ancestor->GetSceneObject()->GetLayer());
  return instance;
}

template <class T>
std::vector<Ref<T>> Search(Ancestor ancestor) {
  if (ancestor) return ancestor->GetComponentsInChildren<T>(true);
  // This must come before the walk over the scene, or an operation on a destroyed ancestor would
  // spread to every effect in the active scene.
  if (IsGone(ancestor)) return {};
  if (logger) logger->Warning("性能严重警告：当前祖先节点为空，将遍历整个场景!!!");
  std::vector<Ref<T>> found;
  for (const Ref<SceneObject>& root : rt::SceneManager::GetActiveScene()->GetRootObjects())
    for (const Ref<T>& each : root->GetComponentsInChildren<T>(true)) found.push_back(each);
  return found;
}

// What is done to one may destroy a later one.
template <class T, class Act>
void ForEach(const std::vector<Ref<T>>& found, Act act) {
  for (const Ref<T>& each : found)
    if (each) act(*each);
}

Identities FindIdentities(const std::string& address, Ancestor ancestor) {
  Identities found = Search<EffectIdentity>(ancestor);
  // A blank address skips the filter and so keeps all that was found.
  if (!rt::IsBlank(address)) std::erase_if(found, [&](const auto& each) { return each->address != address; });
  return found;
}

std::vector<Ref<EffectHolder>> GetHolders(const std::string& name, Ancestor ancestor) {
  auto found = Search<EffectHolder>(ancestor);
  // Begin runs before the filter by name, so active holders of other names below the ancestor are
  // begun too.
  ForEach(found, [](EffectHolder& holder) {
    if (holder.IsActiveAndEnabled()) holder.Begin();
  });
  if (!rt::IsBlank(name)) std::erase_if(found, [&](const auto& each) { return each->GetName() != name; });
  return found;
}

Identities HeldBy(const EffectHolder& holder) { return holder.GetComponentsInChildren<EffectIdentity>(true); }

// Also what holders are still loading counts as held.
template <class Act>
void ActOn(const Identities& held, const EffectHolder& holder, Act act) {
  // The search takes in the holder itself and those nested below it. The held list was made before
  // this, so an effect that arrives later is reached through DoOnArrival.
  for (const Ref<EffectHolder>& each : holder.GetComponentsInChildren<EffectHolder>(true)) each->DoOnArrival(act);
  ForEach(held, act);
}

template <class Act>
void ForEachHeld(const std::string& holderName, Ancestor ancestor, Act act) {
  // Where one matching holder lies below another, the inner one's identities are found through
  // both, and the act can run on them twice.
  ForEach(GetHolders(holderName, ancestor), [&](EffectHolder& holder) { ActOn(HeldBy(holder), holder, act); });
}

// Returns a new inactive identity in the holder's place, or an empty list.
Identities PreloadHolder(const EffectHolder& holder, bool isSyncLayer) {
  // LoadIdentity leaves the instance as active as its template, which is why it is deactivated
  // explicitly further down.
  Ref<SceneObject> instance = EffectManager::LoadIdentity(holder.GetAddress(), holder.GetTransform(), isSyncLayer);
  if (!instance) return {};
  auto identity = instance->GetComponent<EffectIdentity>();
  if (!identity) {
    // No operation could reach it again, and each further one would add another.
    Error("The effect " + holder.GetAddress() + " has no EffectIdentity on its root.");
    instance->DestroyImmediate();
    return {};
  }
  // The placement is looked up on the new instance's own identity, so a key that this effect lacks
  // leaves it where the copy put it.
  identity->UseTransformInfo(holder.positionKey);
  instance->SetActive(false);
  return {identity};
}

// A holder that loads by itself gets no second effect here. While its own is still loading this
// returns an empty list, and ActOn passes the act on through DoOnArrival.
Identities HeldOrNew(const EffectHolder& holder, bool isSyncLayer) {
  Identities held = HeldBy(holder);
  return held.empty() && !holder.autoLoad ? PreloadHolder(holder, isSyncLayer) : held;
}

void ShowEffect(EffectIdentity& identity) { identity.GetSceneObject()->SetActive(true); }
void HideEffect(EffectIdentity& identity) { identity.GetSceneObject()->SetActive(false); }
void DestroyEffect(EffectIdentity& identity) { Discard(identity.GetSceneObject()); }
void PlayEffect(EffectIdentity& identity) {
  // This activates the root object alone. Systems on inactive children are told to play as well,
  // but their objects stay inactive.
  ShowEffect(identity);
  for (const auto& system : identity.GetComponentsInChildren<rt::ParticleSystem>(true)) system->Play();
}
auto StopEffectForParticle(bool withChildren, ParticleStopBehavior behavior) {
  // The settings are captured by value because the closure outlives this call; references to the
  // parameters would dangle as soon as it returned.
  return [=](EffectIdentity& identity) {
    for (const auto& system : identity.GetComponentsInChildren<rt::ParticleSystem>(true))
      system->Stop(withChildren, behavior);
  };
}

// In spite of the name, the flag decides whether inactive ones are included. Only the first match
// counts: if it is empty the result is empty, even when a second holder of that name has effects.
Identities DoGetIdentitiesInactive(const std::string& holderName, Ancestor ancestor, bool includeInactive) {
  auto holders = GetHolders(holderName, ancestor);
  return holders.empty() ? Identities() : holders.front()->GetComponentsInChildren<EffectIdentity>(includeInactive);
}

}  // namespace

void EffectManager::Init(Ref<ZQV::Res::IResourceManager> res) {
  resources = std::move(res);
  logger = ZQV::Log::GetLogger("EffectManager", ZQV::LogLevel::Error);
}
// Until the next Init, loads fail with a logged error, while searching, hiding and stopping go on
// as before.
void EffectManager::ClearUp() { resources = nullptr; }
void EffectManager::ClearEverything() {
  resources = nullptr;
  logger = nullptr;
}
const Ref<ZQV::Res::IResourceManager>& EffectManager::GetRes() { return resources; }

Ref<rt::Transform> EffectManager::DoLoad(const std::string& address, const Ref<rt::Transform>& ancestor,
                                         bool isSyncLayer, bool active) {
  if (!CanLoad(address)) return nullptr;
  Info("Load Res: ", address);
  Ref<SceneObject> original = LoadForPlace(address, ancestor);
  if (!original) return nullptr;
  Info("Load Instantiate: ", address);
  Ref<SceneObject> instance = Spawn(original, ancestor, isSyncLayer);
  // This overrides the active state that the copy took from the template, which LoadIdentity
  // leaves alone.
  instance->SetActive(active);
  return instance->GetTransform();
}

// The address and the ancestor are taken by value, since the coroutine may still need them after
// the caller's own are gone.
rt::Task<Ref<rt::Transform>> EffectManager::LoadAsync(std::string address, Ref<rt::Transform> ancestor,
                                                      rt::CancelToken token, bool isSyncLayer, bool active) {
  if (!CanLoad(address)) co_return nullptr;
  Ref<SceneObject> original;
  // A token that is cancelled beforehand skips the load and falls through to the failure below, so
  // this case is logged too.
  if (!token.IsCancelled()) {
    Info("LoadAsync Res: ", address);
    original = co_await LoadEffectTemplateAsync(resources, address, token);
  }
  // The token and the ancestor are tested again after the wait, because either may have changed
  // while the load was under way. A null ancestor still passes.
  if (!original || token.IsCancelled() || IsGone(ancestor)) {
    Error(kLoadFailed + address);
    co_return nullptr;
  }
  Info("LoadAsync Instantiate: ", address);
  Ref<SceneObject> instance = Spawn(original, ancestor, isSyncLayer);
  instance->SetActive(active);
  co_return instance->GetTransform();
}

Ref<SceneObject> EffectManager::LoadIdentity(const std::string& address, const Ref<rt::Transform>& ancestor,
                                             bool isSyncLayer) {
  Ref<SceneObject> original = CanLoad(address) ? LoadForPlace(address, ancestor) : nullptr;
  if (!original) return nullptr;
  Info("LoadIdentity ", address);
  return Spawn(original, ancestor, isSyncLayer);
}

Ref<SceneObject> EffectManager::PreloadIdentity(const std::string& address) {
  if (!CanLoad(address)) return nullptr;
  Info("Preload Res: ", address);
  Ref<SceneObject> original = LoadTemplate(address, kPreloadFailed);
  if (original) Info("PreloadIdentity OK: ", address);
  return original;
}

rt::Task<Ref<SceneObject>> EffectManager::PreloadIdentityAsync(std::string address, rt::CancelToken token) {
  if (!CanLoad(address)) co_return nullptr;
  Ref<SceneObject> original;
  if (!token.IsCancelled()) {
    Info("Preload Res: ", address);
    // Unlike LoadAsync, this does not test the token again after the wait: a template that did
    // arrive is returned even if it was cancelled meanwhile.
    original = co_await LoadEffectTemplateAsync(resources, address, token);
  }
  original ? Info("PreloadIdentityAsync OK: ", address) : Error(kPreloadFailed + address);
  co_return original;
}

void EffectManager::ShowIdentities(const std::string& address, Ancestor ancestor) {
  // FindIdentities takes a blank address to mean all, so without this check one empty string would
  // show every effect below the ancestor.
  if (CheckAddress(address)) ForEach(FindIdentities(address, ancestor), ShowEffect);
}
void EffectManager::HideIdentities(const std::string& address, Ancestor ancestor) {
  if (CheckAddress(address)) ForEach(FindIdentities(address, ancestor), HideEffect);
}
void EffectManager::PlayIdentities(const std::string& address, Ancestor ancestor) {
  ForEach(FindIdentities(address, ancestor), PlayEffect);
}
void EffectManager::StopIdentities(const std::string& address, Ancestor ancestor) {
  StopIdentitiesForParticle(address, ancestor, true, ParticleStopBehavior::StopEmitting);
}
void EffectManager::StopIdentitiesForParticle(const std::string& address, Ancestor ancestor, bool withChildren,
                                              ParticleStopBehavior stopBehavior) {
  ForEach(FindIdentities(address, ancestor), StopEffectForParticle(withChildren, stopBehavior));
}
void EffectManager::DestoryIdentities(const std::string& address, Ancestor ancestor) {
  // An identity nested in another may go with its parent; ForEach tests each one just before the
  // act and passes over those already gone.
  ForEach(FindIdentities(address, ancestor), DestroyEffect);
}

void EffectManager::ShowHolders(const std::string& holderName, Ancestor ancestor, bool isSyncLayer) {
  // HeldOrNew runs before ActOn is entered, so an effect spawned for an empty holder is in the
  // list and is activated in the same call.
  ForEach(GetHolders(holderName, ancestor),
          [&](auto& holder) { ActOn(HeldOrNew(holder, isSyncLayer), holder, ShowEffect); });
}
void EffectManager::HideHolders(const std::string& holderName, Ancestor ancestor) {
  ForEachHeld(holderName, ancestor, HideEffect);
}
void EffectManager::PlayHolders(const std::string& holderName, Ancestor ancestor, bool isSyncLayer) {
  ForEach(GetHolders(holderName, ancestor),
          [&](auto& holder) { ActOn(HeldOrNew(holder, isSyncLayer), holder, PlayEffect); });
}
void EffectManager::StopHolders(const std::string& holderName, Ancestor ancestor) {
  StopHoldersForParticle(holderName, ancestor, true, ParticleStopBehavior::StopEmitting);
}
void EffectManager::StopHoldersForParticle(const std::string& holderName, Ancestor ancestor, bool withChildren,
                                           ParticleStopBehavior stopBehavior) {
  ForEachHeld(holderName, ancestor, StopEffectForParticle(withChildren, stopBehavior));
}
void EffectManager::DestoryHolders(const std::string& holderName, Ancestor ancestor) {
  // The act is aimed at the identities and not at the holders, so a holder that remains and does
  // not load by itself can be filled again by ShowHolders or PlayHolders.
  ForEachHeld(holderName, ancestor, DestroyEffect);
}
void EffectManager::NewIdentityFromHolder(const std::string& holderName, Ancestor ancestor, bool isSyncLayer) {
  // PreloadHolder gives back an inactive instance, hence the show. When the load fails its list is
  // empty and nothing follows.
  ForEach(GetHolders(holderName, ancestor),
          [&](auto& holder) { ForEach(PreloadHolder(holder, isSyncLayer), ShowEffect); });
}
void EffectManager::PreloadHolders(const std::string& holderName, Ancestor ancestor, bool isSyncLayer) {
  ForEach(GetHolders(holderName, ancestor), [&](auto& holder) {
    // A holder that is still loading holds nothing yet, so without the second test it would end up
    // with two effects. Unlike HeldOrNew, this also fills an empty holder with autoLoad set, if it
    // is not loading now.
    if (HeldBy(holder).empty() && !holder.IsLoading()) PreloadHolder(holder, isSyncLayer);
  });
}

Identities EffectManager::GetIdentities(const std::string& holderName, Ancestor ancestor) {
  return DoGetIdentitiesInactive(holderName, ancestor, false);
}
Identities EffectManager::GetIdentitiesInactive(const std::string& holderName, Ancestor ancestor) {
  return DoGetIdentitiesInactive(holderName, ancestor, true);
}

}  // namespace App::Main
