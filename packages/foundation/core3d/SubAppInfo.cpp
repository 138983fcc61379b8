/*
 * Holds facts about the running sub-app and asks the host for the region and the free memory. The
 * memory figure is cached with the time of the last question, and ClearEverything resets both
 * along with the public fields.
 */
#include "foundation/core3d/SubAppInfo.h"

#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Number.h"
#include "engine/tasks/Time.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/natives/RoutingProtocol.h"

namespace Kestrum::Zaziv::Core3D {

static constexpr int32_t kPlenty = INT32_MAX;
static int32_t _lastFreeMemoryMB = kPlenty;
static std::optional<double> _lastMemoryRefreshTime;

std::string SubAppInfo::GetRegion() { return DidavUrezi::GetAppConfig()->country; }

int32_t SubAppInfo::GetFreeMemoryMB() {
  double now = rt::Time::GetRealTime();
  if (_lastMemoryRefreshTime && now - *_lastMemoryRefreshTime < 5) return _lastFreeMemoryMB;
  // Stamped before the question, so that a host that fails is not asked again at each call either.
  _lastMemoryRefreshTime = now;
  auto answer = Natives::RoutingProtocol::Invoke("kestrum://util/getAvailMemory");
  if (!answer.success || answer.data.value_or("").empty()) return kPlenty;
  std::optional<int64_t> bytes = rt::TryParse<int64_t>(*answer.data);
  if (!bytes) {
    rt::LogError("无法解析util/getAvailMemory的返回值：" + *answer.data);
    return kPlenty;
  }
  // Whole megabytes, rounded down: 1610612736 bytes give 1536. The limit is applied in 64 bits,
  // before the cast could overflow.
  _lastFreeMemoryMB = int32_t(std::min<int64_t>(*bytes / (1024 * 1024), kPlenty));
  return _lastFreeMemoryMB;
}

void SubAppInfo::ClearEverything() {
  CurrentSubAppId.clear();
  CurrentSubAppVersion.clear();
  Language.clear();
  _lastFreeMemoryMB = kPlenty;
  _lastMemoryRefreshTime.reset();
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &SubAppInfo::ClearEverything);

}  // namespace Kestrum::Zaziv::Core3D
