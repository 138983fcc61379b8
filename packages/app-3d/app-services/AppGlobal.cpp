#include "app-3d/app-services/AppGlobal.h"

#include "engine/device/Device.h"
#include "engine/text/Json.h"
#include "foundation/core3d/AppCfg3D.h"
#include "services/zqv/fidi/FiDi.h"
#include "services/zqv/sys/Perf.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace App::Main {

using Kestrum::Nimbo::SubAppSys::SubAppMan;
using Kestrum::Nimbo::SubAppSys::SubAppSystem;
using Kestrum::Zaziv::Core3D::AppCfg3D;
using ZQV::Impl::Sys::Perf::Nimbo::Whitelist;

bool AppGlobal::IsRootSubApp() {
  if (!SubAppSystem::IsCurrentValid()) return false;
  return AppCfg3D::IsDozari() ? AppCfg3D::Default->IsMain()
                              : SubAppSystem::GetCurrentSubApp()->GetAppId() == AppCfg3D::Default->GetAppId();
}

void AppGlobal::TryEvaluatePerf(const std::string& subAppId) {
  auto data = SubAppMan::GetData(subAppId, true);
  auto path = data ? data->GetExistingFilePath("perf-whitelist.json") : std::nullopt;
  if (!path) return;
  auto whitelist = rt::New<Whitelist>();
  rt::FillFromJson(ZQV::FiDi::ReadAllText(*path), *whitelist);
  auto level = whitelist->TryGetLevel(rt::Device::Get().model);
  if (level != ZQV::Sys::PerfLevel::None) ZQV::Sys::GetPerf()->SetPerfLevel(level);
}

}  // namespace App::Main
