#pragma once
#include "engine/scene/SceneObject.h"
#include "foundation/union/WorldGameData.h"

namespace Kestrum::Zaziv::Simulators {

// Authored load requests to try in the editor. It does nothing when running.
class SimulatorControl : public rt::Component {
  RT_OBJECT(SimulatorControl)

 private:
  rt::Ref<rt::SceneObject> m_WidgetItem;
  std::vector<WorldGameData> m_GameDatas;
};

}  // namespace Kestrum::Zaziv::Simulators
