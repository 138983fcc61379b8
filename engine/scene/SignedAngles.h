#pragma once
#include "engine/scene/Transform.h"

namespace rt {

// Returns what GetEulerAngles tells, or GetLocalEulerAngles, but below zero where an angle was set so: -90 and not 270.
Vector3 GetSignedAngles(const Transform& transform, Space space);

}  // namespace rt
