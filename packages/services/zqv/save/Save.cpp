/*
 * Holds the region provider and the encryption provider of the save service and hands them out
 * once CheckInit succeeds. It also builds the typed views of a region: each pairs the region with
 * a reader function, so Get calls that reader while Set goes to the region's SetValue. Clearing
 * drops both providers and the start flag together.
 */
#include "services/zqv/save/Save.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "services/zqv/InitUtil.h"

namespace ZQV {

RT_CLASS(Save::IEncryptionProvider);
RT_CLASS(Save::IRegion);
RT_CLASS(Save::IRegionCollection);
RT_CLASS(Save::IRegionProvider, RT_BASES(Save::IRegionCollection));

namespace {
bool _initialized = false;
rt::Ref<Save::IRegionProvider> _provider;
rt::Ref<Save::IEncryptionProvider> _encrptionProvider;
}  // namespace

// The reader keeps a reference to the type, not a copy, so the type must outlive the view and its
// copies. Nothing is read until Get is called, and each Get asks the region anew.
Save::IRegionProperty Save::IRegion::TValue(const rt::Type& type) {
  return {this, [&type](const IRegion& region, const std::string& key) { return region.GetValue(key, type); }};
}
// The reader calls the overload that takes a key and a type; this one only builds the view.
Save::IRegionPropertyOf<std::optional<std::vector<rt::Box>>> Save::IRegion::TListValue(const rt::Type& type) {
  return {this, [&type](const IRegion& region, const std::string& key) { return region.TListValue(key, type); }};
}
Save::IRegionPropertyOf<std::optional<rt::OrderedMap<std::string, rt::Box>>> Save::IRegion::TDictValue(
    const rt::Type& type) {
  return {this, [&type](const IRegion& region, const std::string& key) { return region.TDictValue(key, type); }};
}

Save::IRegionPropertyOf<std::optional<std::string>> Save::IRegion::GetStringValue() {
  return TValue<std::optional<std::string>>();
}
// The number and bool views cannot tell a missing key from a stored zero or false, since GetValue
// starts from T{}. On a new key, Get("level 1") + 1 is therefore 1.
Save::IRegionPropertyOf<int32_t> Save::IRegion::GetIntValue() { return TValue<int32_t>(); }
Save::IRegionPropertyOf<int64_t> Save::IRegion::GetLongValue() { return TValue<int64_t>(); }
Save::IRegionPropertyOf<float> Save::IRegion::GetFloatValue() { return TValue<float>(); }
Save::IRegionPropertyOf<double> Save::IRegion::GetDoubleValue() { return TValue<double>(); }
Save::IRegionPropertyOf<bool> Save::IRegion::GetBoolValue() { return TValue<bool>(); }
Save::IRegionPropertyOf<std::optional<std::vector<uint8_t>>> Save::IRegion::GetBytesValue() {
  return TValue<std::optional<std::vector<uint8_t>>>();
}

Save::IRegionProperty Save::IRegion::GetDictValue() {
  throw rt::NotSupportedException("please use \"TDictValue()\" instead");
}
Save::IRegionProperty Save::IRegion::GetListValue() {
  throw rt::NotSupportedException("please use \"TListValue()\" instead");
}
Save::IRegionProperty Save::IRegion::GetObjectValue() {
  throw rt::NotSupportedException("please use \"TValue<T>\" instead");
}

// Not a coroutine, so the exception leaves the call itself and not a later co_await.
rt::Task<> Save::IRegionProvider::SaveAsync(rt::CancelToken) {
  throw rt::NotSupportedException("please use \"Save()\" instead");
}

bool Save::CheckInit() {
  if (!InitUtil::CheckInit(_initialized, "Save")) return false;
  InitUtil::CheckNull(_provider, "Save", "Provider");
  InitUtil::CheckNull(_encrptionProvider, "Save", "EncryptionProvider");
  return true;
}

rt::Ref<Save::IRegionProvider> Save::GetProvider() { return CheckInit() ? _provider : nullptr; }
// The same object as GetProvider returns, seen through its narrower base; a null passes through.
rt::Ref<Save::IRegionCollection> Save::GetRegions() { return GetProvider(); }
rt::Ref<Save::IEncryptionProvider> Save::GetEncryptionProvider() { return CheckInit() ? _encrptionProvider : nullptr; }

// The plain setters replace what is installed, while the Try forms leave that decision to
// InitUtil::SetIfAbsent.
void Save::SetRegionProvider(rt::Ref<IRegionProvider> provider) { _provider = std::move(provider); }
void Save::SetEncryptionProvider(rt::Ref<IEncryptionProvider> provider) { _encrptionProvider = std::move(provider); }
void Save::TrySetRegionProvider(rt::Ref<IRegionProvider> provider) {
  InitUtil::SetIfAbsent(_provider, std::move(provider));
}
void Save::TrySetEncryptionProvider(rt::Ref<IEncryptionProvider> provider) {
  InitUtil::SetIfAbsent(_encrptionProvider, std::move(provider));
}

// Only lets go of the references and does not call Save() itself. A provider that is held
// elsewhere lives on.
void Save::ClearEverything() {
  _initialized = false;
  _provider = nullptr;
  _encrptionProvider = nullptr;
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &Save::ClearEverything);

}  // namespace ZQV
