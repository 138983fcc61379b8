#pragma once
#include "engine/core/Log.h"
#include "engine/scene/SceneManager.h"
#include "foundation/ks-brio/Destroyable.h"
#include "services/zqv/Bootstrapper.h"
#include "services/zqv/Cleaner.h"
#include "services/zqv/ModuleSteps.h"
#include "sub-apps/frwk/time/FRWKCoroutine.h"
#include "sub-apps/frwk/time/FRWKTime.h"
#include "sub-apps/frwk/world/FRWKStartup.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace frwk_tests {

using namespace Ferrowick;
using rt::New;
using rt::Ref;
using Lines = std::vector<std::string>;

// Everything that the objects of a test were told, in order.
inline Lines calls;
inline Lines Take() { return std::exchange(calls, {}); }

// The started runtime. Whatever a test makes in it has to be gone afterwards.
class Runtime : public testing::Test {
 protected:
  rt::TestLoop loop;
  rt::LogCapture log;
  Ref<Kestrum::Brio::SimpleDestroyable> owner = New<Kestrum::Brio::SimpleDestroyable>();

  Runtime() {
    Take();
    ZQV::Impl::ModuleSteps::AddStarts();
    FRWKStartup::Run();
  }
  ~Runtime() override {
    rt::SceneManager::Reset();
    ZQV::Impl::Cleaner::Execute();
  }
  const Ref<FRWKTime>& Root() { return FRWKStartup::GetRootTime(); }
  Lines Errors() { return log.Lines(rt::LogType::Error); }
};

}  // namespace frwk_tests
