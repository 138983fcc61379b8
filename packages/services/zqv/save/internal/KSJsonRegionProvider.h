#pragma once
#include "services/zqv/save/internal/FileBasedRegionProvider.h"

namespace ZQV::Impl::Save::KSJson {

using KSJsonRegionProvider = FileBasedRegionProvider;

// The same with a folder for each child.
class VuvovoVARavuZovoriZirivodu : public KSJsonRegionProvider {
  RT_OBJECT(VuvovoVARavuZovoriZirivodu)
  // Gives a copy of what was saved without a child to the current one, if that is the first child here and has no saves
  // of its own.
  void TryCopyOldData();

 protected:
  std::string GetFolderPath() const override;
};

}  // namespace ZQV::Impl::Save::KSJson
