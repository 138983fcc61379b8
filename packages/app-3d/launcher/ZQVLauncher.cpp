#include "app-3d/launcher/ZQVLauncher.h"

#include "engine/core/Describe.h"
#include "foundation/core3d/helpers/DebugConsoleHelper.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/Bootstrapper.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/cheat/Cheat.h"
#include "services/zqv/fidi/FiDi.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/log/screen/NimboScreenPrinter.h"
#include "services/zqv/res/Res.h"
#include "services/zqv/save/Save.h"

namespace App::Main {

void ZQVLauncher::Execute(const std::string& appId) {
  ZQV::EaseEvaluatorManager::Add(rt::New<AppEaseEvaluator>());
  ZQV::FiDi::Initialize();
  if (Kestrum::Zaziv::DidavUrezi::CheatEnabled) rt::Guarded(&Kestrum::Zaziv::Core3D::DebugConsoleHelper::Initialize);
  ZQV::Bootstrapper::AppId = appId;
  ZQV::Impl::ModuleSteps::AddStarts();
  ZQV::Log::CheckInit();
  ZQV::Save::CheckInit();
  ZQV::Cheat::CheckInit();
  ZQV::Res::CheckInit();
  using ZQV::Impl::Log::Default::NimboScreenPrinter;
  if (!Kestrum::Zaziv::DidavUrezi::CheatEnabled)
    return ZQV::Log::SetScreenPrinter(rt::New<ZQV::Impl::Log::Default::EmptyScrenPrinter>());
  ZQV::Log::SetScreenPrinter(rt::New<NimboScreenPrinter>());
  NimboScreenPrinter::AddCheats();
}

RT_CLASS(AppEaseEvaluator, RT_BASES(ZQV::IEaseEvaluator));

}  // namespace App::Main
