/*
 * Hands out one shared object per analytics service, made on first use and made anew after a
 * clearing.
 */
#include "services/analytics/Analytics.h"

#include "engine/core/StateReset.h"

namespace Kestrum::Nimbo::Product {

namespace {
rt::Ref<UmengAnalytics> _umeng;
rt::Ref<ZephraAnalytics> _zephra;
rt::Ref<ZephraAnalyticsV2> _zephraV2;
rt::Ref<QastelAnalytics> _qastel;

template <class T>
const rt::Ref<T>& GetOrNew(rt::Ref<T>& facade) {
  if (!facade) facade = rt::New<T>();
  return facade;
}
}  // namespace

rt::Ref<UmengAnalytics> Analytics::GetUmeng() { return GetOrNew(_umeng); }
rt::Ref<ZephraAnalytics> Analytics::GetZephra() { return GetOrNew(_zephra); }
rt::Ref<ZephraAnalyticsV2> Analytics::GetZephraV2() { return GetOrNew(_zephraV2); }
rt::Ref<QastelAnalytics> Analytics::GetQastel() { return GetOrNew(_qastel); }

// Leaves _zephraV2 alone; only the reset at the end of the process drops it. _zephra is disposed
// of before its reference goes.
void Analytics::ClearEverything() {
  _umeng = nullptr;
  _qastel = nullptr;
  if (_zephra) _zephra->Dispose();
  _zephra = nullptr;
}

static const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  Analytics::ClearEverything();
  _zephraV2 = nullptr;
});
// Separate from the reset above, so the flag returns to false without the services being dropped.
static const rt::StateReset gameReset([] { Analytics::DisableAnalyticsV1 = false; });

}  // namespace Kestrum::Nimbo::Product
