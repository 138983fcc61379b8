#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/ModuleRelease.h"
#include "engine/core/StateReset.h"
#include "engine/device/Application.h"
#include "engine/files/AppFolders.h"
#include "engine/files/ClaimFolder.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/Waits.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/core3d/CoreObject.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/save/internal/AESEncryptionProvider.h"
#include "services/zqv/save/internal/FileBasedRegionProvider.h"

namespace ZQV::Impl::Save {

using ::Kestrum::Zaziv::DidavUrezi;
using ::Kestrum::Zaziv::Core3D::AppCfg3D;

namespace KSJson {

// Keeps the regions of each child in a folder of its own.
class VuvovoVARavuZovoriZirivodu : public KSJsonRegionProvider {
  RT_LOCAL_OBJECT(VuvovoVARavuZovoriZirivodu, KSJsonRegionProvider)
  // Gives a copy of what was saved without a child to the current one, if that is the first child here and has no saves
  // of its own.
  void TryCopyOldData() {
    const std::string& child = DidavUrezi::GetBabyID();
    if (!DidavUrezi::IsValidBabyID(child)) return;
    const std::string source = KSJsonRegionProvider::GetFolderPath(), target = GetFolderPath();
    // Games that know no children go on with the old folder. Of the children only the first gets what is in it.
    const std::string heir = source + ".heir";
    // Once all lies here, a crash on the way only delays the rest. ScriptFiles.cpp closes these names.
    const std::string taken = target + ".taken", partial = target + ".partial";
    try {
      rt::ClaimFolder(rt::Path::GetDirectoryName(target));
      if (!rt::Directory::Exists(taken)) {
        const bool hasSaves = rt::Directory::Exists(target) && !rt::Directory::GetDirectories(target).empty();
        if (hasSaves || !rt::Directory::Exists(source)) return;
        if (rt::File::Exists(heir) && rt::File::ReadAllText(heir) != child) return;
        rt::Log("[CopyDirectory] " + source + " ==> " + target);
        rt::File::WriteAllText(heir, child);
        rt::Directory::Delete(partial);
        rt::Directory::Create(partial);
        BringMissingFiles(source, partial, true);
        rt::Directory::Move(partial, taken);
      }
      BringMissingFiles(taken, target, false);
      rt::Directory::Delete(taken);
    } catch (...) {
      rt::LogException(std::current_exception());
    }
  }

 protected:
  std::string GetFolderPath() const override {
    const std::string& child = DidavUrezi::GetBabyID();
    if (!DidavUrezi::IsValidBabyID(child)) return KSJsonRegionProvider::GetFolderPath();
    return rt::Path::Combine(rt::AppFolders::GetPersistentData(), child, FolderName);
  }

 private:
  static void BringMissingFiles(const std::string& from, const std::string& to, bool staysThere) {
    for (const std::string& file : rt::Directory::GetFiles(from, "*", rt::Directory::Search::AllBelow)) {
      std::string target = to + file.substr(from.size());
      rt::Directory::Create(rt::Path::GetDirectoryName(target));
      if (rt::File::Exists(target)) continue;
      if (staysThere)
        rt::File::Copy(file, target);
      else
        rt::File::Move(file, target);
    }
  }
};

}  // namespace KSJson

// Lives on the core object and writes changed regions in the background, unless the saving policy leaves that to
// others.
class CachedDataSaver : public rt::Behaviour {
  RT_OBJECT(CachedDataSaver)
  static void Initiate() {
    if (!_ins) _ins = ::Kestrum::Zaziv::Core3D::CoreObject::GetGO()->AddComponent<CachedDataSaver>();
  }
  static void ClearEverything() {
    if (_ins) _ins->TrySave();
    _ins = nullptr;
  }

 protected:
  void OnCreated() override {
    rt::SceneManager::ActiveSceneChanged.Add({rt::WeakRef(this), &CachedDataSaver::OnActiveSceneChanged});
    rt::Application::onSave.Add({rt::WeakRef(this), &CachedDataSaver::TrySave});
    StartRoutine(SaveRegularly());
  }
  void OnDestroyed() override {
    rt::SceneManager::ActiveSceneChanged.Remove({rt::WeakRef(this), &CachedDataSaver::OnActiveSceneChanged});
    rt::Application::onSave.Remove({rt::WeakRef(this), &CachedDataSaver::TrySave});
  }

 private:
  rt::Routine SaveRegularly() {
    for (const auto pause = rt::New<rt::WaitForRealSeconds>(kInterval);; rt::Guarded([this] { TrySave(); }))
      co_yield pause;
  }
  void TrySave() {
    rt::Ref<::ZQV::Save::IRegionProvider> provider = ::ZQV::Save::GetProvider();
    if (provider && provider->GetSavingPolicy() == ::ZQV::Save::SavingPolicy::Cached) provider->Save();
  }
  void OnActiveSceneChanged(const rt::Ref<rt::Scene>& from, const rt::Ref<rt::Scene>& to) { TrySave(); }

  static constexpr float kInterval = 10;
  static inline rt::Ref<CachedDataSaver> _ins;
  static inline const rt::StateReset _reset{rt::Until::ProcessEnds, [] { _ins = nullptr; }};
};
RT_CLASS(CachedDataSaver, RT_BASES(rt::Behaviour));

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
