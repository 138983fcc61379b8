#pragma once
#include "app-3d/launcher/ILaunchProcedure.h"
#include "engine/core/Delegate.h"
#include "engine/core/OrderedMap.h"
#include "engine/tasks/CancelToken.h"
#include "engine/tasks/Task.h"

namespace App::Main {

// One step of the start-up: an action, or a function whose task is waited for.
struct SectionInfo {
  std::string Name;
  rt::Action<> Action;
  rt::Delegate<rt::Task<>()> TaskFunc;
};

// Starts the app's services, one section after another, for one load. The host hears when each begins and ends. A
// section that fails is logged, and the next one runs.
class AppStartupster : public rt::Object {
  RT_OBJECT(AppStartupster)
  using RelationPaths = rt::OrderedMap<std::string, std::string>;

  std::string AppId;

  // Any function without arguments. Null ones are ignored.
  template <class F>
    requires std::is_invocable_v<F&>
  void AddSection(F step, std::string name) {
    if constexpr (std::is_same_v<std::invoke_result_t<F&>, rt::Task<>>)
      Add({std::move(name), {}, std::move(step)});
    else
      Add({std::move(name), std::move(step), {}});
  }
  const std::vector<SectionInfo>& GetSections() const { return m_SectionInfos; }

  // ArgumentException without an app id. A cancelled token leaves out the sections that are left. The folder is that of
  // the app's package, the paths are those of related sub-apps.
  rt::Task<> RunAsync(std::string appId, std::string customPath, RelationPaths relationSubPaths, rt::CancelToken token);
  // The sections that have been added.
  rt::Task<> RunSections(rt::CancelToken token);

 private:
  void Add(SectionInfo section);
  std::vector<SectionInfo> m_SectionInfos;
};

}  // namespace App::Main
