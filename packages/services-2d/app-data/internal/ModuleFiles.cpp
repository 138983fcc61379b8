#include "services-2d/app-data/internal/ModuleFiles.h"

#include <map>

#include "engine/core/StateReset.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Time.h"

namespace Kestrum::App::ModuleFiles {

static std::map<std::string, rt::Task<>> running;
static const rt::StateReset reset(rt::Until::ProcessEnds, [] { running.clear(); });

rt::Task<> ForEachFile(std::string folder, bool isStreamingAssets, std::function<void(const std::string&)> place) {
  const size_t rootLength = SubAppManageUtil::NormalizePath(folder, isStreamingAssets).size();
  auto files = SubAppManageUtil::GetFiles(folder, isStreamingAssets, "*", rt::Directory::Search::AllBelow);
  for (std::string& file : files) file.erase(0, file.find_first_not_of('/', rootLength));
  std::erase(files, SubAppManageUtil::FILE_NAME_VERSION);
  if (std::erase(files, SubAppManageUtil::FILE_NAME_ENTRIES)) files.push_back(SubAppManageUtil::FILE_NAME_ENTRIES);

  double resumed = rt::Time::GetRealTime();
  for (const std::string& file : files) {
    place(file);
    if (rt::Time::GetRealTime() - resumed < 0.07) continue;
    co_await rt::NextFrame();
    resumed = rt::Time::GetRealTime();
  }
}

rt::Task<> JoinOrStart(const std::string& name, const std::function<rt::Task<>()>& start) {
  std::erase_if(running, [](const auto& work) { return work.second.IsCompleted(); });
  if (const auto earlier = running.find(name); earlier != running.end()) return earlier->second;
  rt::Task<> work = start();
  return running[name] = work;
}

rt::Task<> StartAlone(std::string name, std::function<rt::Task<>()> start) {
  for (auto earlier = running.find(name); earlier != running.end(); earlier = running.find(name)) {
    if (earlier->second.IsCompleted()) break;
    co_await rt::Task<>(earlier->second).End();
  }
  co_await JoinOrStart(name, start);
}

SubAppManageUtil::VersionInfo UnlessDamaged(const std::function<SubAppManageUtil::VersionInfo()>& read) {
  try {
    return read();
  } catch (const rt::IOException&) {
    throw;
  } catch (const rt::Exception&) {
    rt::LogException(std::current_exception());
    return nullptr;
  }
}

}  // namespace Kestrum::App::ModuleFiles
