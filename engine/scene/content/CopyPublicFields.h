#pragma once
#include "engine/core/Object.h"

namespace rt {

// Assigns every described field that is neither hidden nor read-only, authored or not, those of the bases included.
// Unlike CopyAuthoredFields it copies nothing behind a reference: both objects then share it, as they do the static
// fields. Throws ArgumentException unless `to` is of the class of `from`, or of one derived from it.
void CopyPublicFields(Object& from, Object& to);

}  // namespace rt
