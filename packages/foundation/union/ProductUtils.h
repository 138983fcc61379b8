#pragma once
#include <string>

#include "engine/core/Enum.h"
#include "engine/core/OrderedMap.h"

namespace Kestrum::Zaziv {

// Which of the maker's products the host app is.
class ProductUtils {
 public:
  enum class KSType { unknown = 0, ks_app = 1, ks_world = 2, ks_science = 3 };
  RT_NESTED_ENUM(KSType, unknown, ks_app, ks_world, ks_science)

  static inline KSType Type = KSType::unknown;
  static bool IsMatrix() { return Type == KSType::ks_app; }
  static bool IsWorld() { return Type == KSType::ks_world; }
  static bool IsScience() { return Type == KSType::ks_science; }
  static bool IsDozari() { return Type != KSType::unknown; }

  // From the host's configuration.
  static void Initialize();
  static void InitKSType(const std::string& productId);

  // The products by id. A build for other ids sets them before start-up.
  static rt::OrderedMap<std::string, KSType> Products;
};

}  // namespace Kestrum::Zaziv
