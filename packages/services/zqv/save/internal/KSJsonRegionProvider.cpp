#include "services/zqv/save/internal/KSJsonRegionProvider.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "foundation/union/DidavUrezi.h"

namespace ZQV::Impl::Save::KSJson {

RT_CLASS(VuvovoVARavuZovoriZirivodu, RT_BASES(KSJsonRegionProvider));

using ::Kestrum::Zaziv::DidavUrezi;

namespace {

void BringMissingFiles(const std::string& from, const std::string& to, bool staysThere) {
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

}  // namespace

std::string VuvovoVARavuZovoriZirivodu::GetFolderPath() const {
  const std::string& child = DidavUrezi::GetBabyID();
  if (!DidavUrezi::IsValidBabyID(child)) return KSJsonRegionProvider::GetFolderPath();
  return rt::Path::Combine(rt::AppFolders::GetPersistentData(), child, FolderName);
}

void VuvovoVARavuZovoriZirivodu::TryCopyOldData() {
  const std::string& child = DidavUrezi::GetBabyID();
  if (!DidavUrezi::IsValidBabyID(child)) return;
  const std::string source = KSJsonRegionProvider::GetFolderPath(), target = GetFolderPath();
  // Games that know no children go on with the old folder. Of the children only the first gets what is in it.
  const std::string heir = source + ".heir";
  // Once all lies here, a crash on the way only delays the rest.
  const std::string taken = target + ".taken", partial = target + ".partial";
  try {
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

}  // namespace ZQV::Impl::Save::KSJson
