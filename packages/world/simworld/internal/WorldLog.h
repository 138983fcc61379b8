#pragma once
#include <exception>

#include "foundation/plainkit/Logger.h"

namespace Kestrum::Nimbo::SimWorld {

// The logger "SimWorld", made when it is first needed.
rt::Ref<Plainkit::Logger> GetWorldLogger();

// Makes a call that must not stop what comes after it: what it throws goes to the world's logger.
template <class F>
void LogFailure(F&& call) {
  try {
    call();
  } catch (...) {
    GetWorldLogger()->Exception(std::current_exception());
  }
}

}  // namespace Kestrum::Nimbo::SimWorld
