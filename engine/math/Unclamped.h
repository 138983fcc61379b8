#pragma once
#include "engine/math/Quaternion.h"

// These go on beyond both ends where their namesakes stop at them.
namespace rt {

Vector3 SlerpUnclamped(Vector3 a, Vector3 b, float t);
Quaternion LerpUnclamped(Quaternion a, Quaternion b, float t);

}  // namespace rt
