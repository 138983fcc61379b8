#pragma once
#include "saving/stowbin-hybrid/scene-objects/DataLibrary.h"

namespace Stowbin::SceneObjectFormatting {

// Main thread only.
class SerializationHelper {
 public:
  // Returns pooled options whose provider leads to the context.
  static rt::Ref<SerializerOptions> RentOptions(const rt::Ref<SerializeContextBase>& context);
  // InvalidOperationException for options that were given back already.
  static void ReturnOptions(const rt::Ref<SerializerOptions>& options);

  // Returns the key of an object within another: "door@properties", and one step further "door@properties.lock".
  static std::string BuildKey(std::string_view baseKey, std::string_view propName);
  // Fills an empty slot with the library of that name. A missing one is logged, and an empty library stands in for it.
  static void GetStowbinLibraryByName(rt::Ref<IStowbinDataLibrary>& slot, const std::string& name);
};

}  // namespace Stowbin::SceneObjectFormatting
