#pragma once
#include <functional>
#include <optional>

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

  // Loads as the settings say. The manager calls this for holders whose start is still to come in this frame, so that
  // what it does then is not lost. Later calls do nothing.
  void Begin();
  // Tells whether the effect that the holder loads by itself is still to come.
  bool IsLoading() const { return _onArrival.has_value(); }
  // Is told whatever is done to the effects of this place. One that is still loading gets it when it has come, after
  // what was done before; one that only waits to be shown waits no longer.
  using Act = std::function<void(EffectIdentity&)>;
  void DoOnArrival(const Act& act);

  // These are the manager's holder operations, for this holder and its namesakes below it.
  void Show();
  void Hide();
  void Play();
  void Stop();

 protected:
  void OnStarted() override { Begin(); }
  void OnDestroyed() override { CancelLoad(); }

 private:
  void SetAddressNow(const std::string& address) { SetAddress(address, true); }
  rt::CancelToken GetToken();
  void CancelLoad();
  rt::Task<> LoadLater();
  // Returns the effect in this place, an active one before a hidden one.
  rt::Ref<EffectIdentity> FindEffect() const;
  // Puts the effect in its place, and shows it now or when it is due.
  void Present(const rt::Ref<EffectIdentity>& identity);
  rt::Routine ActivateLater(rt::Ref<EffectIdentity> identity);
  void StopActivation();

  std::string _guid, _address;
  bool _isLoadAsync = false, _isProload = false, _isSyncLayer = false;
  bool _hasBegun = false;
  std::optional<std::vector<Act>> _onArrival;  // while an effect is loading
  rt::Routine _activation;
  rt::Ref<rt::CancelSource> _source;
};

}  // namespace App::Main
