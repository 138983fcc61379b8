/*
 * Registers the hit area's type, with Graphic as its base.
 */
#include "engine/ui/HitArea.h"

#include "engine/core/Describe.h"

RT_CLASS(rt::HitArea, RT_BASES(rt::Graphic));
