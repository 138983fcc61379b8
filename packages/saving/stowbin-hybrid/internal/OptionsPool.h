#pragma once
#include "engine/tasks/ObjectPool.h"
#include "saving/stowbin-hybrid/StowbinSerializer.h"

namespace Stowbin::Internal {

// The pool of options that each have a provider of the given class.
template <class Provider>
rt::ObjectPool<SerializerOptions>& GetOptionsPool() {
  auto create = [] {
    auto options = rt::New<SerializerOptions>();
    options->serviceProvider = rt::New<Provider>();
    return options;
  };
  static rt::ObjectPool<SerializerOptions> pool({.create = create, .capacity = 10, .maxSize = 100});
  return pool;
}

// Gives rented options back after their use, also when that fails.
template <class Use, class GiveBack>
void UseOptions(const rt::Ref<SerializerOptions>& options, const Use& use, GiveBack giveBack) {
  try {
    use(*options);
  } catch (...) {
    giveBack(options);
    throw;
  }
  giveBack(options);
}

}  // namespace Stowbin::Internal
