#include "app-3d/launcher/AppStartupster.h"

#include "app-3d/launcher/BundleLaunchProcedure.h"
#include "app-3d/launcher/DevModeLaunchProcedure.h"
#include "app-3d/launcher/DozariLaunchProcedure.h"
#include "app-3d/launcher/StandaloneLaunchProcedure.h"
#include "engine/assets/AssetBundle.h"
#include "engine/core/Describe.h"
#include "engine/core/text/Format.h"
#include "engine/device/Application.h"
#include "engine/tasks/GuardedAsync.h"
#include "foundation/app-starter/AppLogHandler.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/plainkit/ValueStopwatch.h"
#include "foundation/union/DidavUrezi.h"

namespace App::Main {

using Kestrum::Zaziv::DidavUrezi;

static rt::Ref<ILaunchProcedure> GetProcedure(const std::string& appId, const std::string& customPath,
                                              const AppStartupster::RelationPaths& relationSubPaths) {
  using Kestrum::Zaziv::Core3D::AppCfg3D;
  const auto procedure = [&]() -> rt::Ref<BasicLaunchProcedure> {
    if (rt::Application::Get().isEditor && !DevModeLaunchProcedure::ProjectFolder.empty())
      return rt::New<DevModeLaunchProcedure>(appId);
    if (!AppCfg3D::Is3D()) return rt::New<DozariLaunchProcedure>(appId, customPath, relationSubPaths);
    if (AppCfg3D::Default->IsStandalone()) return rt::New<StandaloneLaunchProcedure>(appId);
    if (AppCfg3D::Default->IsUE()) return rt::New<UELaunchProcedure>(appId);
    return rt::New<BundleLaunchProcedure>(appId);
  }();
  rt::Log("[3D] AppStartupster GetProcedure: " + std::string(procedure->GetType().GetFullName()));
  return procedure;
}

void AppStartupster::Add(SectionInfo section) {
  if (section.Action || section.TaskFunc) m_SectionInfos.push_back(std::move(section));
}

rt::Task<> AppStartupster::RunAsync(std::string appId, std::string customPath, RelationPaths relationSubPaths,
                                    rt::CancelToken token) {
  if (appId.empty()) throw rt::ArgumentException("子包id不允许为空", "appId");
  rt::Log("[3D] AppStartupster Start appId: " + appId);
  AppId = appId;
  Kestrum::Nimbo::AppStarter::AppLogHandler::Initialize();
  rt::Guarded(&rt::AssetBundle::ClearDownloads);
  rt::Ref<ILaunchProcedure> procedure = GetProcedure(appId, customPath, relationSubPaths);
  procedure->Build(this);
  AddSection([procedure] { procedure->Launch(); }, "Procedure Launch");
  DidavUrezi::SendGameState3D("20.030.1010 AppStartup.Procedure | app=" + appId);
  co_await RunSections(std::move(token));
  DidavUrezi::SendGameState3D("20.030.2666 AppStartup.OK | app=" + appId);
}

rt::Task<> AppStartupster::RunSections(rt::CancelToken token) {
  float total = 0;
  std::string summary = "==========用时统计==========";
  for (int i = 0; i < int(m_SectionInfos.size()) && !token.IsCancelled(); ++i) {
    const SectionInfo section = m_SectionInfos[i];
    const std::string step = rt::Format("20.030.{0:D4} AppStartup.Step | {1}, {2}", 2010 + 10 * i, i, section.Name);
    auto watch = Plainkit::ValueStopwatch::StartNew();
    DidavUrezi::SendGameState3D(step);
    if (section.Action)
      rt::Guarded([&] { section.Action(); });
    else
      co_await rt::GuardedAsync(section.TaskFunc);
    const int64_t elapsed = watch.GetElapsedTicks() / rt::TimeSpan::kMillisecond;
    total += float(elapsed);
    summary += rt::Format("\n{0}ms, {1}", elapsed, section.Name);
    DidavUrezi::SendGameState3D(rt::Format("{0}, {1}ms", step, elapsed));
  }
  rt::Log(summary);
  rt::Log(rt::Format("[3D] AppStartup.Step Over. Total Time: {0}ms", total));
  m_SectionInfos.clear();
}

RT_CLASS(ILaunchProcedure);
RT_CLASS(AppStartupster);

}  // namespace App::Main
