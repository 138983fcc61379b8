/*
 * Rates the device as Poor, Average or Good and keeps the result in one field. On Android and
 * iPhone, Evaluate makes a first guess from the host, the hardware figures or the model number,
 * then lets the whitelist overrule it, so that step comes last. SetPerfLevel writes the same
 * field, so a later Evaluate can replace a level set by hand.
 */
#include "services/zqv/sys/Perf.h"

#include <algorithm>

#include "engine/assets/Resources.h"
#include "engine/assets/TextAsset.h"
#include "engine/core/Describe.h"
#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"
#include "engine/device/Device.h"
#include "engine/text/Regex.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/natives/RoutingProtocol.h"
#include "services/zqv/log/Log.h"

namespace ZQV::Impl::Sys::Perf::Nimbo {

RT_CLASS(Whitelist, RT_FIELD(Poors), RT_FIELD(Averages), RT_FIELD(Goods), RT_FIELD(PoorRegexs), RT_FIELD(AverageRegexs),
         RT_FIELD(GoodRegexs));
RT_CLASS(BasePerf, RT_BASES(ZQV::Sys::IPerf));
RT_CLASS(AndroidPerf, RT_BASES(BasePerf));
RT_CLASS(IPhonePerf, RT_BASES(BasePerf));
RT_CLASS(DefaultPerf, RT_BASES(BasePerf));
RT_CLASS(EditorPerf, RT_BASES(DefaultPerf));

using PerfLevel = Sys::PerfLevel;

// Exact names win over patterns, and within each group the lower level wins. With "X10" in Goods
// and "X1" in PoorRegexs, "X10" is Good but "X11" is Poor. None means that nothing matched.
PerfLevel Whitelist::TryGetLevel(const std::string& deviceModel) const {
  if (deviceModel.empty()) return PerfLevel::None;
  auto isAmong = [&](const std::vector<std::string>& names) {
    return std::find(names.begin(), names.end(), deviceModel) != names.end();
  };
  if (isAmong(Poors)) return PerfLevel::Poor;
  if (isAmong(Averages)) return PerfLevel::Average;
  if (isAmong(Goods)) return PerfLevel::Good;
  auto matches = [&](const std::vector<std::string>& patterns) {
    return std::any_of(patterns.begin(), patterns.end(),
                       [&](const std::string& pattern) { return rt::Regex(pattern).IsMatch(deviceModel); });
  };
  if (matches(PoorRegexs)) return PerfLevel::Poor;
  if (matches(AverageRegexs)) return PerfLevel::Average;
  if (matches(GoodRegexs)) return PerfLevel::Good;
  return PerfLevel::None;
}

PerfLevel BasePerf::GetOverall() { return m_PerfLevel == PerfLevel::None ? PerfLevel::Poor : m_PerfLevel; }

// None is refused with a log entry, and the old level stays.
void BasePerf::SetPerfLevel(PerfLevel level) {
  if (level == m_PerfLevel) return;
  if (level == PerfLevel::None)
    ::ZQV::Log::Error("设备性能类型不允许设置为：None");
  else
    m_PerfLevel = level;
}

// A missing list or an unlisted model leaves the level as it was.
void BasePerf::TryApplyWhitelist() {
  auto text = rt::Resources::Load<rt::TextAsset>("Perf/Whitelist");
  if (!text) return;
  auto list = ::Kestrum::Brio::KSJson::Deserialize<rt::Ref<Whitelist>>(text->GetText());
  if (!list) return;
  PerfLevel level = list->TryGetLevel(rt::Device::Get().model);
  if (level != PerfLevel::None) m_PerfLevel = level;
}

void AndroidPerf::Evaluate() {
  bool isLimited = false;
  ::Kestrum::Zaziv::Natives::RoutingProtocol::Route("kestrum://util/needLimitMemoryUsage", isLimited);
  m_PerfLevel = isLimited ? PerfLevel::Poor : RectifyPerfLevel();
  TryApplyWhitelist();
}

PerfLevel AndroidPerf::RectifyPerfLevel() {
  const rt::Device& device = rt::Device::Get();
  // One weak figure is enough for Average. With 8 processors, a frequency of 2600 and 6000 of
  // memory, a battery at 0.5 gives Good and one at 0.1 gives Average, so the result depends on the
  // moment of the call.
  bool isWeak = device.batteryLevel < 0.15f || device.processorCount < 8 || device.processorFrequency < 2600 ||
                device.systemMemory <= 5999;
  return isWeak ? PerfLevel::Average : PerfLevel::Good;
}

void IPhonePerf::Evaluate() {
  static const rt::Regex model(R"((i[a-zA-Z]+)\s*(\d+),(\d+))");
  if (auto match = model.Match(rt::Device::Get().model)) {
    int major = rt::TryParse<int32_t>(match->groups[2]).value_or(1);
    // Both limits are inclusive. "iPhone9,3" is Poor, "iPhone11,8" Average and "iPhone12,1" Good,
    // while "iPad11,1" is already Good. Other names keep the level they had.
    auto rate = [&](int lastPoor, int lastAverage) {
      return major <= lastPoor ? PerfLevel::Poor : major <= lastAverage ? PerfLevel::Average : PerfLevel::Good;
    };
    if (rt::EqualsIgnoringCase(match->groups[1], "ipad")) m_PerfLevel = rate(7, 10);
    if (rt::EqualsIgnoringCase(match->groups[1], "iphone")) m_PerfLevel = rate(9, 11);
  }
  TryApplyWhitelist();
}

}  // namespace ZQV::Impl::Sys::Perf::Nimbo
