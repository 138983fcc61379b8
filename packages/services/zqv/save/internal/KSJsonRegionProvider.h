#pragma once
#include "services/zqv/save/internal/FileBasedRegionProvider.h"

namespace ZQV::Impl::Save::KSJson {

// Regions as JSON documents, the same for all children.
class KSJsonRegionProvider : public FileBasedRegionProvider {
  RT_OBJECT(KSJsonRegionProvider)
  // Turns on the fast mode of the JSON reader and writer.
  static inline bool useFastMode = false;

 protected:
  rt::Ref<IFileBasedRegion> CreateRegion(const std::string& appId, const std::string& key,
                                         const rt::Ref<IEncryptionProvider>& provider) override;
};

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
