#pragma once
#include "engine/core/Enum.h"
#include "services/analytics/QastelAnalytics.h"
#include "services/analytics/UmengAnalytics.h"
#include "services/analytics/ZephraAnalytics.h"
#include "services/analytics/ZephraAnalyticsV2.h"

namespace Kestrum::Nimbo::Product {

// Events for the analytics services, which the host app feeds. Sending only queues the event; nothing comes back.
//
//   Analytics::GetQastel()->Record("netDataRecord", {{"size", 500}, {"ok", true}});
class Analytics {
 public:
  // Bits.
  enum class LogFilter : int32_t { Common = 1, UMeng = 2, Zephra = 4, Qastel = 8, Zephra2 = 16 };
  RT_NESTED_ENUM(LogFilter, Common, UMeng, Zephra, Qastel, Zephra2)

  static rt::Ref<UmengAnalytics> GetUmeng();
  static rt::Ref<ZephraAnalytics> GetZephra();
  static rt::Ref<ZephraAnalyticsV2> GetZephraV2();
  static rt::Ref<QastelAnalytics> GetQastel();
  // Silences GetZephra().
  static inline bool DisableAnalyticsV1 = false;

  static void TakeLog(const std::string& /*text*/, LogFilter /*filter*/) {}
  static void ClearEverything();
};

}  // namespace Kestrum::Nimbo::Product
