#pragma once
#include <unordered_map>

#include "engine/core/Type.h"

namespace Ferrowick {

struct InjectFieldInfo {
  std::vector<rt::Type::Found> fields;  // those of a class before those of its bases
  std::vector<std::string> names;

  // Returns the field of this name, or null for an unknown name.
  const rt::Type::Found* Find(std::string_view name) const;
};

// The fields of component classes that authored values can be written to, worked out once per class.
class InjectCache {
 public:
  static const InjectFieldInfo& GetCacheFields(const rt::Type& type);
  static void Purge();

 private:
  static inline std::unordered_map<const rt::Type*, InjectFieldInfo> _cacheVault;
};

}  // namespace Ferrowick
