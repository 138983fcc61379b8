#include "world/simworld/internal/TearDownProcedure.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/mono-events/MonoEventsExtensions.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(SimWorldTearDownProcedure);

namespace {

rt::Ref<SimWorldTearDownProcedure> _ins;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { _ins = nullptr; });

}  // namespace

void SimWorldTearDownProcedure::Run() {
  if (!_ins.IsNull()) return;
  if (SimWorldMan::GetState() < LifeCycleState::Initialized) return rt::LogError("SimWorldMan 尚未初始化");
  _ins = rt::New<SimWorldTearDownProcedure>();
  rt::Log("SimWorldTearDownProcedure Run");
  try {
    SimWorldMan::PrepareTearDown();
  } catch (...) {
    // It can be asked for again.
    _ins = nullptr;
    throw;
  }
  // A listener may have ended the world meanwhile.
  if (!_ins.IsNull())
    MonoEventsExtensions::HandleLateUpdateEvent(SimWorldMan::GetRoot(),
                                                {_ins, &SimWorldTearDownProcedure::TryTearDown});
}

void SimWorldTearDownProcedure::TryTearDown() {
  if (SimWorldMan::IsEmpty()) {
    rt::Log("SimWorldTearDownProcedure TryTearDown success");
    return SimWorldMan::TearDown();
  }
  rt::Log("SimWorldTearDownProcedure TryTearDown but failed");
  // A spawn that was under way may have ended since.
  SimWorldMan::DestroyEverything();
}

void SimWorldTearDownProcedure::Forget() {
  if (_ins.IsNull()) return;
  MonoEventsExtensions::UnHandleLateUpdateEvent(SimWorldMan::GetRoot(),
                                                {_ins, &SimWorldTearDownProcedure::TryTearDown});
  _ins = nullptr;
}

}  // namespace Kestrum::Nimbo::SimWorld
