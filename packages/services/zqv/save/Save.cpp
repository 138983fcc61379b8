#include "services/zqv/save/Save.h"

#include "engine/core/Describe.h"
#include "services/zqv/InitUtil.h"

RT_CLASS(ZQV::Save::IEncryptionProvider);
RT_CLASS(ZQV::Save::IRegion);
RT_CLASS(ZQV::Save::IRegionCollection);
RT_CLASS(ZQV::Save::IRegionProvider, RT_BASES(ZQV::Save::IRegionCollection));

namespace ZQV {

namespace {
bool _initialized = false;
rt::Ref<Save::IRegionProvider> _provider;
rt::Ref<Save::IEncryptionProvider> _encrptionProvider;
}  // namespace

bool Save::CheckInit() {
  if (!InitUtil::CheckInit(_initialized, "Save")) return false;
  InitUtil::CheckNull(_provider, "Save", "Provider");
  InitUtil::CheckNull(_encrptionProvider, "Save", "EncryptionProvider");
  return true;
}

rt::Ref<Save::IRegionProvider> Save::GetProvider() { return CheckInit() ? _provider : nullptr; }
rt::Ref<Save::IRegionCollection> Save::GetRegions() { return GetProvider(); }
rt::Ref<Save::IEncryptionProvider> Save::GetEncryptionProvider() { return CheckInit() ? _encrptionProvider : nullptr; }

void Save::SetRegionProvider(rt::Ref<IRegionProvider> provider) { _provider = std::move(provider); }
void Save::SetEncryptionProvider(rt::Ref<IEncryptionProvider> provider) { _encrptionProvider = std::move(provider); }
void Save::TrySetRegionProvider(rt::Ref<IRegionProvider> provider) {
  if (!_provider) _provider = std::move(provider);
}
void Save::TrySetEncryptionProvider(rt::Ref<IEncryptionProvider> provider) {
  if (!_encrptionProvider) _encrptionProvider = std::move(provider);
}

void Save::ClearEverything() {
  _initialized = false;
  _provider = nullptr;
  _encrptionProvider = nullptr;
}

}  // namespace ZQV
