#include "services/zqv/save/internal/KSJsonRegionProvider.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/save/internal/KSJsonRegion.h"

namespace ZQV::Impl::Save::KSJson {

RT_CLASS(KSJsonRegionProvider, RT_BASES(FileBasedRegionProvider));
RT_CLASS(VuvovoVARavuZovoriZirivodu, RT_BASES(KSJsonRegionProvider));

using ::Kestrum::Zaziv::DidavUrezi;

namespace {

void MoveMissingFiles(const std::string& from, const std::string& to) {
  for (const std::string& file : rt::Directory::GetFiles(from, "*", rt::Directory::Search::AllBelow)) {
    std::string target = to + file.substr(from.size());
    rt::Directory::Create(rt::Path::GetDirectoryName(target));
    if (!rt::File::Exists(target)) rt::File::Move(file, target);
  }
}

}  // namespace

rt::Ref<IFileBasedRegion> KSJsonRegionProvider::CreateRegion(const std::string& appId, const std::string& key,
                                                             const rt::Ref<IEncryptionProvider>& provider) {
  auto region = rt::New<KSJsonRegion>(appId, key, rt::WeakRef<FileBasedRegionProvider>(this));
  region->SetCustomEncryptionProvider(provider);
  region->SetEncrypt(bool(provider));
  return region;
}

std::string VuvovoVARavuZovoriZirivodu::GetFolderPath() const {
  const std::string& child = DidavUrezi::GetBabyID();
  if (!DidavUrezi::IsValidBabyID(child)) return KSJsonRegionProvider::GetFolderPath();
  return rt::Path::Combine(rt::AppFolders::GetPersistentData(), child, FolderName);
}

void VuvovoVARavuZovoriZirivodu::TryCopyOldData() {
  if (!DidavUrezi::IsValidBabyID(DidavUrezi::GetBabyID())) return;
  std::string source = KSJsonRegionProvider::GetFolderPath(), target = GetFolderPath();
  // The old folder belongs to the child from the moment it lies here, so a crash on the way only delays the rest.
  std::string taken = target + ".taken";
  try {
    if (!rt::Directory::Exists(taken)) {
      bool hasSaves = rt::Directory::Exists(target) && !rt::Directory::GetDirectories(target).empty();
      if (hasSaves || !rt::Directory::Exists(source)) return;
      rt::Log("[CopyDirectory] " + source + " ==> " + target);
      rt::Directory::Create(rt::Path::GetDirectoryName(target));
      rt::Directory::Move(source, taken);
    }
    MoveMissingFiles(taken, target);
    rt::Directory::Delete(taken);
  } catch (...) {
    rt::LogException(std::current_exception());
  }
}

}  // namespace ZQV::Impl::Save::KSJson
