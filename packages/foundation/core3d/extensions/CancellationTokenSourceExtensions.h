#pragma once
#include "foundation/plainkit/CancellationTokenSourceExtensions.h"

namespace Kestrum::Zaziv::Core3D {

using Plainkit::Terminate;
// The same under its other name.
inline void SafeDispose(const rt::Ref<rt::CancelSource>& tokenSrc) { Terminate(tokenSrc); }

}  // namespace Kestrum::Zaziv::Core3D
