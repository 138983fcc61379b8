/*
 * Keeps the app's folder paths and quit permission in static fields, and names the platform for
 * content.
 */
#include "foundation/core3d/Core3DUtils.h"

#include "engine/core/StateReset.h"
#include "engine/device/Application.h"
#include "engine/files/AppFolders.h"

namespace Kestrum::Zaziv::Core3D {

void Core3DUtils::Initialize() {
  TemporaryCachePath = rt::AppFolders::GetTemporaryCache();
  PersistentDataPath = rt::AppFolders::GetPersistentData();
  CanQuitGame = true;
}

std::string Core3DUtils::GetPlatformName() {
  switch (rt::Application::Get().platform) {
    case rt::Platform::Android:
      return "android";
    case rt::Platform::IPhone:
      return "ios";
    // Every platform other than the two above counts as "windows", including an editor or desktop
    // of another kind.
    default:
      return "windows";
  }
}

static const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  Core3DUtils::TemporaryCachePath.clear();
  Core3DUtils::PersistentDataPath.clear();
});
// Separate from the reset above, which leaves the quit permission alone.
static const rt::StateReset gameReset([] { Core3DUtils::CanQuitGame = true; });

}  // namespace Kestrum::Zaziv::Core3D
