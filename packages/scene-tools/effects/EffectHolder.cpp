/*
 * Loads an effect below its own object and shows it, at once or after a delay. Begin runs once and
 * picks the way to load; LoadLater waits, loads, and hands the result to Present. While that load
 * is pending, whatever is done to the effect is queued and replayed on arrival. Changing the
 * address or destroying the holder cancels the load and drops the queue.
 */
#include "scene-tools/effects/EffectHolder.h"

#include "engine/core/Describe.h"
#include "engine/tasks/Waits.h"
#include "scene-tools/effects/EffectManager.h"
#include "scene-tools/effects/internal/Spawning.h"

namespace App::Main {

RT_CLASS(EffectHolder, RT_BASES(rt::Behaviour), RT_FIELD(autoLoad), RT_FIELD(delayTime), RT_FIELD(positionKey),
         RT_FIELD(materialKey), RT_FIELD(_guid), RT_FIELD(_address), RT_FIELD(_isLoadAsync), RT_FIELD(_isProload),
         RT_FIELD(_isSyncLayer), rt::detail::MakeProperty<Self, &Self::GetAddress, &Self::SetAddressNow>("Address"),
         RT_METHOD(Show), RT_METHOD(Hide), RT_METHOD(Play), RT_METHOD(Stop));

void EffectHolder::Show() { EffectManager::ShowHolders(GetName(), GetSceneObject()); }
void EffectHolder::Hide() { EffectManager::HideHolders(GetName(), GetSceneObject()); }
void EffectHolder::Play() { EffectManager::PlayHolders(GetName(), GetSceneObject()); }
void EffectHolder::Stop() { EffectManager::StopHolders(GetName(), GetSceneObject()); }

void EffectHolder::SetAddress(const std::string& address, bool immediate) {
  if (address == _address) return;
  // Destroying children at once can run code that destroys this holder too, so it is checked again
  // before loading.
  rt::Ref self(this);
  CancelLoad();  // or the old effect would come after the new one
  _address = address;
  // The list is copied because destroying a child changes it, and each entry is tested because one
  // child's end may take another with it.
  for (const rt::Ref<rt::Transform>& child : std::vector(GetTransform()->GetChildren()))
    if (child) immediate ? child->GetSceneObject()->DestroyImmediate() : rt::Destroy(child->GetSceneObject());
  // Only a successful load counts as the beginning; after a failed one, Begin may still load.
  if (self && EffectManager::LoadIdentity(_address, GetTransform(), _isSyncLayer)) _hasBegun = true;
}

void EffectHolder::Begin() {
  if (std::exchange(_hasBegun, true)) return;
  // A copy has the effect of its original, and others may have been preloaded.
  const auto held = FindEffect();
  if (held && held->GetSceneObject()->GetActiveSelf()) return;
  // A hidden effect with the same address is shown instead of loaded twice. With the default delay
  // of 0 the load goes through LoadLater; only a negative delay without `_isLoadAsync` loads
  // directly.
  if (autoLoad && held && held->address == _address)
    Present(held);
  else if (autoLoad && (delayTime >= 0 || _isLoadAsync))
    LoadLater().Forget();
  else if (autoLoad)
    EffectManager::DoLoad(_address, GetTransform(), _isSyncLayer, true);
  else if (_isProload && _isLoadAsync)
    EffectManager::PreloadIdentityAsync(_address, GetToken()).Forget();
  else if (_isProload)
    EffectManager::PreloadIdentity(_address);
}

rt::Ref<EffectIdentity> EffectHolder::FindEffect() const {
  rt::Ref<EffectIdentity> found;
  for (const rt::Ref<rt::Transform>& child : GetTransform()->GetChildren()) {
    const auto identity = child->GetComponent<EffectIdentity>();
    // A hidden child is taken only while nothing is found, and a later active one replaces it.
    // Among several active ones the last wins.
    if (identity && (!found || child->GetSceneObject()->GetActiveSelf())) found = identity;
  }
  return found;
}

void EffectHolder::DoOnArrival(const Act& act) { _onArrival ? _onArrival->push_back(act) : StopActivation(); }

void EffectHolder::CancelLoad() {
  _onArrival.reset();
  // The field is cleared before cancelling, so code that runs during Cancel cannot meet the old
  // source here.
  if (auto source = std::exchange(_source, nullptr)) {
    source->Cancel();
    source->Dispose();
  }
}

rt::CancelToken EffectHolder::GetToken() {
  if (!_source) _source = rt::New<rt::CancelSource>();
  return _source->GetToken();
}

rt::Task<> EffectHolder::LoadLater() {
  // Opened before the first wait, so that acts during the delay are kept as well.
  _onArrival.emplace();
  rt::CancelToken token = GetToken();
  if (delayTime > 0 && !co_await WaitForEffect(delayTime, token)) co_return;
  auto instance = co_await EffectManager::LoadAsync(_address, GetTransform(), token, _isSyncLayer, false);
  // Taking the queue ends the loading state before the effect is presented; acts from then on no
  // longer join it.
  const auto acts = std::exchange(_onArrival, std::nullopt).value_or(std::vector<Act>());
  if (!instance) co_return;
  const auto identity = instance->GetComponent<EffectIdentity>();
  identity ? Present(identity) : instance->GetSceneObject()->SetActive(true);
  // Queued acts decide whether the effect is seen, so a delayed showing must not follow them.
  if (!acts.empty()) StopActivation();
  for (const Act& act : acts)
    if (identity && identity->GetTransform()->GetParent() == GetTransform()) act(*identity);
}

void EffectHolder::Present(const rt::Ref<EffectIdentity>& identity) {
  if (delayTime >= 0) identity->UseTransformInfo(positionKey);
  // With a holder delay of 0 and a time of 2, the effect appears two seconds later; with a holder
  // delay of -1 it appears now.
  if (!(delayTime >= 0 && identity->GetActiveDelayed() && identity->GetTimeForActive() > 0))
    identity->GetSceneObject()->SetActive(true);
  else if (GetSceneObject()->GetActiveInHierarchy())
    StartRoutine(_activation = ActivateLater(identity));
}

rt::Routine EffectHolder::ActivateLater(rt::Ref<EffectIdentity> identity) {
  co_yield rt::WaitSeconds(identity->GetTimeForActive());
  // The effect may have been destroyed during the wait.
  if (identity) identity->GetSceneObject()->SetActive(true);
}

void EffectHolder::StopActivation() {
  if (const rt::Routine activation = std::exchange(_activation, nullptr)) StopRoutine(activation);
}

}  // namespace App::Main
