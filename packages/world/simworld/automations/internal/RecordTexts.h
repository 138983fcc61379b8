#pragma once
#include "engine/core/text/Text.h"
#include "world/simworld/Fwd.h"

namespace Kestrum::Nimbo::SimWorld {

// A missing text equals only another missing one.
inline bool SameIgnoringCase(const RecordText& a, const RecordText& b) {
  return a && b ? rt::EqualsIgnoringCase(*a, *b) : a.has_value() == b.has_value();
}

}  // namespace Kestrum::Nimbo::SimWorld
