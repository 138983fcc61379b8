#pragma once
#include "engine/core/Disposable.h"

namespace Kestrum::Zaziv::Core3D {

// A callback that goes with the code module it belongs to.
class ISecureAction : public virtual rt::IDisposable {
 public:
  RT_INTERFACE(ISecureAction)
  virtual int32_t GetAssemblyHash() const = 0;
};

// Knows every secure delegate by the number of its module (rt::Module::GetHash), without keeping it. Main thread only.
class SecureActionUtils {
 public:
  static void Add(int32_t assemblyHash, const rt::Ref<ISecureAction>& action);
  // Before a module is unloaded: disposes all that it has. The mark stays until the module is marked alive again.
  static void SetDead(int32_t assemblyHash, bool dead);
  static bool IsAlive(int32_t assemblyHash);
  static void ClearEverything();
};

}  // namespace Kestrum::Zaziv::Core3D
