#include "app-3d/launcher/Sweeper.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "engine/tasks/Time.h"
#include "foundation/union-sampler/TimeSampler.h"

namespace Tovu::E3D::Sweepers {

size_t SweeperInfo::GetHashCode() const {
  size_t hash = std::hash<std::string>()(Name);
  for (size_t part : {size_t(Phase), Action.GetHashCode(), TaskFunc.GetHashCode(), size_t(Priority)})
    hash = hash * 31 + part;
  return hash;
}

void Sweeper::Add(const std::string& name, Step step, Phase phase, int priority) {
  if (step.action.IsNull() && step.taskFunc.IsNull()) return;
  std::vector<SweeperInfo>& sweepers = m_Sweepers[phase];
  std::erase_if(sweepers, [&](const SweeperInfo& info) { return info.Name == name; });
  sweepers.push_back({name, phase, priority, std::move(step.action), std::move(step.taskFunc)});
}

rt::Task<> Sweeper::RunAsync() {
  int64_t total = 0;
  for (Phase phase : {Phase::Front, Phase::Middle, Phase::Back, Phase::Final}) total += co_await RunStageAsync(phase);
  Kestrum::Zaziv::Sampler::TimeSampler::Log(rt::Format("Sweeper处理完毕！总计用时 {0:F2}s", total / 1000));
  m_Sweepers.clear();
}

rt::Task<int64_t> Sweeper::RunStageAsync(Phase phase) {
  auto found = m_Sweepers.find(phase);
  if (found == m_Sweepers.end()) co_return 0;
  auto order = [](const SweeperInfo& info) { return std::pair(info.Priority != -1, info.Priority); };
  std::vector<SweeperInfo> sweepers;
  for (const SweeperInfo& info : found->second)
    sweepers.insert(std::ranges::upper_bound(sweepers, order(info), {}, order), info);
  co_return co_await RunStageAsync(phase, std::move(sweepers));
}

rt::Task<int64_t> Sweeper::RunStageAsync(Phase phase, std::vector<SweeperInfo> sweepers) {
  int64_t total = 0;
  for (const SweeperInfo& info : sweepers) {
    rt::Log(rt::Format("[Sweeper] Invoking: {0}, Phase: {1}", info.Name, phase));
    double start = rt::Time::GetRealTime();
    try {
      if (info.Action)
        info.Action();
      else
        co_await info.TaskFunc();
    } catch (...) {
      rt::LogException(std::current_exception());
      continue;
    }
    int64_t elapsed = int64_t((rt::Time::GetRealTime() - start) * 1000);
    total += elapsed;
    rt::Log(rt::Format("[Sweeper] Complete: {0}, Phase: {1}, Elapsed: {2:F2}ms", info.Name, phase, elapsed));
  }
  co_return total;
}

RT_CLASS(Sweeper);

}  // namespace Tovu::E3D::Sweepers
