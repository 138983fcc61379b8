#pragma once
#include <map>

#include "world/simworld/swmp/LibraryArchive.h"

namespace Kestrum::Nimbo::SimWorld::SWMP {

// Marks objects that make keys for data packs.
class ILibraryKeyGenerator : public virtual rt::Interface {
  RT_INTERFACE(ILibraryKeyGenerator)
};

// The data library of the world's authored objects. A key looks like "en/park.seg#bear", with its group before the "#";
// the archive of a group is opened with its first key and stays open. Which file that is, the LibrarySettings say.
class Library : public rt::Object, public Stowbin::SceneObjectFormatting::IStowbinDataLibrary, public rt::IDisposable {
  RT_OBJECT(Library)
  static constexpr const char* NAME = "$$SimWorldDataPackLibrary$$";

  // SWMPLibraryException for an archive that is missing or damaged, which is tried again by the next call, and for a key
  // that it does not have.
  DataMap GetData(const std::string& key) override;
  // Closes all archives.
  void Dispose() override;

 private:
  static rt::Ref<ILibraryArchive> LoadArchiveRuntime(const std::string& groupId);
  std::map<std::string, rt::Ref<ILibraryArchive>> _groups;
};

}  // namespace Kestrum::Nimbo::SimWorld::SWMP
