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
  rt::Ref self(this);
  CancelLoad();  // or the old effect would come after the new one
  _address = address;
  for (const rt::Ref<rt::Transform>& child : std::vector(GetTransform()->GetChildren()))
    if (child) immediate ? child->GetSceneObject()->DestroyImmediate() : rt::Destroy(child->GetSceneObject());
  if (self) _isFilled = bool(EffectManager::LoadIdentity(_address, GetTransform(), _isSyncLayer));
}

void EffectHolder::OnStarted() {
  // A copy has the effect of its original already.
  const auto isEffect = [](const rt::Ref<rt::Transform>& child) {
    return child->GetSceneObject()->GetActiveSelf() && child->GetComponent<EffectIdentity>();
  };
  if (_isFilled || std::ranges::any_of(GetTransform()->GetChildren(), isEffect)) return;
  if (autoLoad && (delayTime >= 0 || _isLoadAsync))
    LoadLater().Forget();
  else if (autoLoad)
    EffectManager::DoLoad(_address, GetTransform(), _isSyncLayer, true);
  else if (_isProload && _isLoadAsync)
    EffectManager::PreloadIdentityAsync(_address, GetToken()).Forget();
  else if (_isProload)
    EffectManager::PreloadIdentity(_address);
}

void EffectHolder::CancelLoad() {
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
  _isComing = true;
  rt::CancelToken token = GetToken();
  if (delayTime > 0 && !co_await WaitForEffect(delayTime, token)) co_return;
  auto instance = co_await EffectManager::LoadAsync(_address, GetTransform(), token, _isSyncLayer, false);
  if (!instance) co_return;
  const auto identity = instance->GetComponent<EffectIdentity>();
  if (!identity)
    instance->GetSceneObject()->SetActive(true);
  else if (delayTime >= 0)
    ApplyIdentityInfo(identity);
  else
    Arrive(identity);
}

void EffectHolder::Arrive(const rt::Ref<EffectIdentity>& identity) {
  const rt::Ref self(this);
  _isComing = false;
  identity->GetSceneObject()->SetActive(true);
  if (const Act act = std::exchange(_onArrival, nullptr); act && identity) act(*identity);
}

void EffectHolder::ApplyIdentityInfo(const rt::Ref<EffectIdentity>& identity) {
  identity->UseTransformInfo(positionKey);
  if (!identity->GetActiveDelayed() || !(identity->GetTimeForActive() > 0))
    Arrive(identity);
  else if (GetSceneObject()->GetActiveInHierarchy())
    StartRoutine(ActivateLater(identity));
}

rt::Routine EffectHolder::ActivateLater(rt::Ref<EffectIdentity> identity) {
  co_yield rt::WaitSeconds(identity->GetTimeForActive());
  if (identity) Arrive(identity);
}

}  // namespace App::Main
