#pragma once
#include <cstdint>
#include <mutex>

#include "engine/core/Type.h"

namespace Ferrowick {

// Numbers the runtime's objects, and sees to it that components are made by their entities alone.
class SECSLimiter {
 public:
  // 0, 1, 2 ... as long as the process runs. From any thread.
  static int32_t GetInstanceID();
  // The base of all components.
  static const rt::Type& GetCompType();

  // Held while a component is constructed; only with the flag set does its constructor run.
  static inline std::recursive_mutex compLock;
  static inline bool bypassSCompCtor = false;
};

}  // namespace Ferrowick
