#pragma once
#include <functional>

#include "engine/scene/Behaviour.h"
#include "engine/tasks/CancelToken.h"

namespace App::Main {

class EffectIdentity;

// Marks the place of an effect in a scene. It loads the effect when it starts, only warms its asset, or waits to be
// asked. The effect manager finds it by its object's name.
class EffectHolder : public rt::Behaviour {
  RT_OBJECT(EffectHolder)
  bool autoLoad = false;
  // From zero on, the load is asynchronous, follows after so many seconds and is placed by the position key. Below zero
  // it begins at once, and the effect stands as its template does.
  float delayTime = 0;
  std::string positionKey;
  std::string materialKey;  // kept for authors

  const std::string& GetGuid() const { return _guid; }
  void SetGuid(std::string guid) { _guid = std::move(guid); }
  const std::string& GetAddress() const { return _address; }
  // Another address replaces all children by the new effect. The old ones go at the end of the frame, or at once with
  // `immediate`, which is what the property "Address" does.
  void SetAddress(const std::string& address, bool immediate = false);
  bool GetIsLoadAsync() const { return _isLoadAsync; }
  void SetIsLoadAsync(bool isLoadAsync) { _isLoadAsync = isLoadAsync; }
  bool GetIsProload() const { return _isProload; }
  bool GetIsSyncLayer() const { return _isSyncLayer; }

  // Does this to an effect that is still on its way, as soon as it is shown. The latest call counts.
  using Act = std::function<void(EffectIdentity&)>;
  void DoOnArrival(const Act& act) {
    if (_isComing) _onArrival = act;
  }

  // These are the manager's holder operations, for this holder and its namesakes below it.
  void Show();
  void Hide();
  void Play();
  void Stop();

 protected:
  void OnStarted() override;
  void OnDestroyed() override { CancelLoad(); }

 private:
  void SetAddressNow(const std::string& address) { SetAddress(address, true); }
  rt::CancelToken GetToken();
  void CancelLoad();
  rt::Task<> LoadLater();
  void ApplyIdentityInfo(const rt::Ref<EffectIdentity>& identity);
  void Arrive(const rt::Ref<EffectIdentity>& identity);
  rt::Routine ActivateLater(rt::Ref<EffectIdentity> identity);

  std::string _guid, _address;
  bool _isLoadAsync = false, _isProload = false, _isSyncLayer = false;
  bool _isFilled = false;  // by an address that came before its start
  bool _isComing = false;
  Act _onArrival;
  rt::Ref<rt::CancelSource> _source;
};

}  // namespace App::Main
