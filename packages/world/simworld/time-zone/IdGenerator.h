#pragma once
#include "engine/text/DateTime.h"

namespace Kestrum::Nimbo::SimWorld {

// Gives numbers that look random and come again only after 2^32 others. Where it begins depends on the clock, so that
// two runs of the app hardly ever give the same ones.
class IdGenerator {
 public:
  uint32_t GenerateId() { return _counter++ * 0x100002Bu; }

 private:
  uint32_t _counter = static_cast<uint32_t>(rt::DateTime::UtcNow().GetTicks());
};

}  // namespace Kestrum::Nimbo::SimWorld
