#pragma once
#include "engine/core/Object.h"

namespace Kestrum::Nimbo::SimWorld {

// A record whose saving can be held up. It also decides for the records up to four levels below it, unless a nearer one
// does.
class ISavePausable : public virtual rt::Interface {
  RT_INTERFACE(ISavePausable)
  virtual bool GetPaused() const = 0;
};

}  // namespace Kestrum::Nimbo::SimWorld
