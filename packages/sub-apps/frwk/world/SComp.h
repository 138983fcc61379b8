#pragma once
#include "sub-apps/frwk/world/SCompBase.h"

namespace Ferrowick {

// A component whose Awaken gets any arguments.
class SComp : public SCompBase {
  RT_OBJECT(SComp)
 public:
  // Writes the authored values and calls Awaken, the first time.
  void Assemble(std::vector<rt::Box> args);

 protected:
  ~SComp() override = 0;  // only classes derived from it can be made
  virtual void Awaken(std::vector<rt::Box> args) {}
};

// A component whose Awaken gets one to six arguments of known types.
template <class... A>
class SGComp : public SCompBase {
  static_assert(sizeof...(A) >= 1 && sizeof...(A) <= 6);

 public:
  RT_LOCAL_OBJECT(SGComp, SCompBase)
  void Assemble(A... args) {
    if (PreAssemble()) Awaken(std::move(args)...);
  }

 protected:
  virtual void Awaken(A... args) = 0;
};

}  // namespace Ferrowick
