/*
 * Applies a sub-app's collision settings to the engine's layer pairs, starting from the reset
 * matrix so that earlier exclusions do not linger.
 */
#include "foundation/core3d/AppSetting.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "engine/physics/Physics.h"
#include "foundation/union/DidavUrezi.h"

namespace Kestrum::Zaziv::Core3D {

void AppSetting::ApplyCollisionMatrix() const {
  DidavUrezi::RsetCollisionMatrix();
  for (int pair : ignorePairs) {
    // Valid pairs run from 0 to 1023: 325 is 10 * 32 + 5, layers 10 and 5. Others are logged and
    // skipped.
    if (pair >= 0 && pair < 32 * 32)
      rt::Physics::GetLayerPairs().Set(pair / 32, pair % 32, false);
    else
      rt::LogError(rt::Format("[3D] AppSetting. No pair of layers: {0}", pair));
  }
  rt::Log(rt::Format("[3D] AppSetting. ApplyCollisionMatrix. IgnorePairs.Count: {0}", int(ignorePairs.size())));
}

RT_CLASS(AppSetting::Entry, RT_FIELD(label), RT_FIELD(resKey));
RT_CLASS(AppSetting, RT_FIELD(entries), RT_FIELD(layerCollisionMatrix), RT_FIELD(ignorePairs));

}  // namespace Kestrum::Zaziv::Core3D
