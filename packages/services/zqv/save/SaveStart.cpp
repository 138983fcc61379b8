#include "engine/device/Application.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/save/AESEncryptionProvider.h"
#include "services/zqv/save/CachedDataSaver.h"
#include "services/zqv/save/KSJsonRegionProvider.h"

namespace ZQV::Impl::Save {

using ::Kestrum::Zaziv::DidavUrezi;
using ::Kestrum::Zaziv::Core3D::AppCfg3D;

struct Bootstrapper {
  static void Execute() {
    ::ZQV::Save::TrySetRegionProvider(MakeProvider());
    ::ZQV::Save::TrySetEncryptionProvider(rt::New<AESEncryptionProvider>());
    if (rt::Application::Get().isPlaying) CachedDataSaver::Initiate();
  }

 private:
  static rt::Ref<::ZQV::Save::IRegionProvider> MakeProvider() {
    if (!AppCfg3D::IsDozari()) return rt::New<KSJson::KSJsonRegionProvider>();
    auto provider = rt::New<KSJson::VuvovoVARavuZovoriZirivodu>();
    if (AppCfg3D::IsScience() || DidavUrezi::SupportBabyID) provider->TryCopyOldData();
    return provider;
  }
};

struct Cleaner {
  static void Execute() {
    CachedDataSaver::ClearEverything();
    // Regions that are still being read ask for the encryption.
    if (auto provider = rt::Cast<FileBasedRegionProvider>(::ZQV::Save::GetProvider())) provider->FinishWarmUps();
    ::ZQV::Save::ClearEverything();
  }
};

static const ModuleSteps steps("Save", Bootstrapper::Execute, Cleaner::Execute);

}  // namespace ZQV::Impl::Save
