/*
 * Forwards static calls on a key-value store to one provider held here for the whole process.
 * Calls that touch values pass IsReady first, which lets the module start and then looks for the
 * provider. Where that fails, setters do nothing and getters give back the default they were
 * passed. The values live in the provider, so they don't outlast it.
 */
#include "services/zqv/temp-data/TempData.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "services/zqv/InitUtil.h"

namespace ZQV {

RT_CLASS(TempData::ITempDataProvider);

namespace {
bool _initialized = false;
rt::Ref<TempData::ITempDataProvider> _provider;
// CheckInit has to come first, because the start it can trigger is what installs the provider
// tested on the right.
bool IsReady() { return TempData::CheckInit() && _provider; }
}  // namespace

void TempData::SetInt(const std::string& key, int32_t val, bool oneTimeUse) {
  if (IsReady()) _provider->SetInt(key, val, oneTimeUse);
}
void TempData::SetFloat(const std::string& key, float val, bool oneTimeUse) {
  if (IsReady()) _provider->SetFloat(key, val, oneTimeUse);
}
void TempData::SetBool(const std::string& key, bool val, bool oneTimeUse) {
  if (IsReady()) _provider->SetBool(key, val, oneTimeUse);
}
void TempData::SetString(const std::string& key, std::optional<std::string> val, bool oneTimeUse) {
  if (IsReady()) _provider->SetString(key, std::move(val), oneTimeUse);
}
void TempData::SetJson(const std::string& key, const rt::Box& obj, bool oneTimeUse) {
  if (IsReady()) _provider->SetJson(key, obj, oneTimeUse);
}

int32_t TempData::GetInt(const std::string& key, int32_t defaultValue) {
  return IsReady() ? _provider->GetInt(key, defaultValue) : defaultValue;
}
float TempData::GetFloat(const std::string& key, float defaultValue) {
  return IsReady() ? _provider->GetFloat(key, defaultValue) : defaultValue;
}
bool TempData::GetBool(const std::string& key, bool defaultValue) {
  return IsReady() ? _provider->GetBool(key, defaultValue) : defaultValue;
}
std::optional<std::string> TempData::GetString(const std::string& key, std::optional<std::string> defaultValue) {
  // One branch of ?: runs, so the default hasn't been moved from when it is returned.
  return IsReady() ? _provider->GetString(key, std::move(defaultValue)) : defaultValue;
}
rt::Ref<TempData::KSJsonObject> TempData::GetJson(const std::string& key, rt::Ref<KSJsonObject> defaultValue) {
  return IsReady() ? _provider->GetJson(key, std::move(defaultValue)) : defaultValue;
}

bool TempData::Has(const std::string& key) { return IsReady() && _provider->Has(key); }
void TempData::Remove(const std::string& key) {
  if (IsReady()) _provider->Remove(key);
}
void TempData::Clear() {
  if (IsReady()) _provider->Clear();
}
void TempData::Clear(const rt::Delegate<bool(const std::string&)>& predicate) {
  if (IsReady()) _provider->Clear(predicate);
}

// Replaces the provider whatever was there; values in the old one don't carry over.
void TempData::SetInstance(rt::Ref<ITempDataProvider> provider) { _provider = std::move(provider); }
void TempData::TrySetTempDataProvider(rt::Ref<ITempDataProvider> provider) {
  InitUtil::SetIfAbsent(_provider, std::move(provider));
}

// The flag is raised through InitUtil, as nothing in this file sets it to true. The result is the
// flag alone and says nothing about a missing provider, hence the second test in IsReady.
bool TempData::CheckInit() {
  if (InitUtil::CheckInit(_initialized, "TempData")) InitUtil::CheckNull(_provider, "TempData", "_provider");
  return _initialized;
}

// Flag and provider are reset together, so the next use goes through the start again.
void TempData::ClearEverything() {
  _initialized = false;
  _provider = nullptr;
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &TempData::ClearEverything);

}  // namespace ZQV
