#pragma once
#include "saving/stowbin-hybrid/scene-objects/DataLibrary.h"

namespace Kestrum::Nimbo::SimWorld {

// The entries of a data pack: the fields of each component by its key.
using PackEntries = rt::OrderedMap<std::string, Stowbin::SceneObjectFormatting::DataMap>;

// Implemented by what holds records that authors write as content text. A game is shipped with them in the world's data
// pack: the packing tool loads the content, moves the records out of every component, and writes the content again. A
// component that is loaded without its records reads them from the pack, under the key that it kept.
class IPackedRecords : public virtual rt::Interface {
  RT_INTERFACE(IPackedRecords)
  // Adds the records' bytes to the pack, under the key and keys derived from it, and leaves the component with the key and
  // with the engine objects that the records refer to. Records stay where something is written in them that has no binary
  // form.
  virtual void MoveToPack(const std::string& key, PackEntries& pack) = 0;
};

// The name under which the world registers its data pack with StowbinDataLibraryMan.
inline constexpr const char* kDataPackLibrary = "$$SimWorldDataPackLibrary$$";

}  // namespace Kestrum::Nimbo::SimWorld
