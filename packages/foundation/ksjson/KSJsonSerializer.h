#pragma once
#include "foundation/ksjson/KSJsonHandlers.h"
#include "foundation/ksjson/KSJsonOptions.h"

namespace Kestrum::Brio {

// Writes any described value as compact JSON: records by their public fields, then their public properties.
class KSJsonSerializer {
 public:
  static inline std::vector<rt::Ref<IKSJsonSerializerHandler>> SerializeHandlers;

  static std::string Serialize(const rt::Type& type, const void* obj, const rt::Ref<KSJsonOptions>& options);
  // Drops the table of the engine's vectors, boxes and colours until the next write.
  static void Clear();

  // What a value of the type is before anybody sets it; none for texts, lists and references. Kept per type until the
  // type's module goes. The name is the module's full one.
  static rt::Box GetDefaultValue(const rt::Type& type);
  static void RemoveCachedTypes(std::string_view assemblyName);
  static void CheckRemoveCachedTypes(const std::function<bool(const rt::Type&)>& predicate);
};

}  // namespace Kestrum::Brio
