#include "engine/core/ModuleRelease.h"
#include "engine/device/Application.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/save/internal/AESEncryptionProvider.h"
#include "services/zqv/save/internal/CachedDataSaver.h"
#include "services/zqv/save/internal/KSJsonRegionProvider.h"

namespace ZQV::Impl::Save {

using ::Kestrum::Zaziv::DidavUrezi;
using ::Kestrum::Zaziv::Core3D::AppCfg3D;

namespace {
// The clean-up must not ask the facade, which would start the service.
rt::WeakRef<FileBasedRegionProvider> _provider;

const rt::ModuleRelease release([](const rt::Module& module) {
  const auto provider = _provider.Lock();
  if (!provider) return;
  provider->LetGoOf(module);
  if (rt::IsOf(module)(::ZQV::Save::GetEncryptionProvider()))
    ::ZQV::Save::SetEncryptionProvider(rt::New<AESEncryptionProvider>());
});
}  // namespace

struct Bootstrapper {
  static void Execute() {
    ::ZQV::Save::TrySetRegionProvider(MakeProvider());
    ::ZQV::Save::TrySetEncryptionProvider(rt::New<AESEncryptionProvider>());
    if (rt::Application::Get().isPlaying) CachedDataSaver::Initiate();
  }

 private:
  static rt::Ref<::ZQV::Save::IRegionProvider> MakeProvider() {
    if (!AppCfg3D::IsDozari()) {
      auto provider = rt::New<KSJson::KSJsonRegionProvider>();
      _provider = provider;
      return provider;
    }
    auto provider = rt::New<KSJson::VuvovoVARavuZovoriZirivodu>();
    if (AppCfg3D::IsScience() || DidavUrezi::SupportBabyID) provider->TryCopyOldData();
    _provider = provider;
    return provider;
  }
};

struct Cleaner {
  static void Execute() {
    CachedDataSaver::ClearEverything();
    // Regions that are still being read ask for the encryption.
    if (auto provider = _provider.Lock()) provider->FinishWarmUps();
    ::ZQV::Save::ClearEverything();
  }
};

static const ModuleSteps steps("Save", Bootstrapper::Execute, Cleaner::Execute);

}  // namespace ZQV::Impl::Save
