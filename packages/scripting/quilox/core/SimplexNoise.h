#pragma once
#include "foundation/ks-brio/SimplexNoise.h"

namespace Quillfox {

// The noise of the wave generators is the foundation's.
using SimplexNoise = ::SimplexNoise;

}  // namespace Quillfox
