/*
 * Holds the three parts of the system service and hands them out. Each getter goes through
 * CheckInit first, so a caller gets null while the service is not initialized. The parts are put
 * in by SetInstance or the TrySet methods, and ClearEverything drops them together with the flag.
 */
#include "services/zqv/sys/Sys.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "services/zqv/InitUtil.h"

namespace ZQV {

RT_CLASS(Sys::IChannelInfo);
RT_CLASS(Sys::IInfo);
RT_CLASS(Sys::IPerf);
RT_CLASS(Sys::IMisc);

namespace {
bool _initialized = false;
rt::Ref<Sys::IPerf> _perf;
rt::Ref<Sys::IInfo> _info;
rt::Ref<Sys::IMisc> _misc;
}  // namespace

rt::Ref<Sys::IInfo> Sys::GetInfo() { return CheckInit() ? _info : nullptr; }
rt::Ref<Sys::IPerf> Sys::GetPerf() { return CheckInit() ? _perf : nullptr; }
rt::Ref<Sys::IMisc> Sys::GetMisc() { return CheckInit() ? _misc : nullptr; }
void Sys::ShowToast(const std::string& toast) {
  if (auto misc = GetMisc()) misc->ShowToast(toast);
}

// These replace whatever part is there; the TrySet methods below leave that decision to
// InitUtil::SetIfAbsent.
void Sys::SetInstance(rt::Ref<IPerf> perf) { _perf = std::move(perf); }
void Sys::SetInstance(rt::Ref<IInfo> info) { _info = std::move(info); }
void Sys::SetInstance(rt::Ref<IMisc> misc) { _misc = std::move(misc); }
void Sys::TrySetPerf(rt::Ref<IPerf> perf) { InitUtil::SetIfAbsent(_perf, std::move(perf)); }
void Sys::TrySetInfo(rt::Ref<IInfo> info) { InitUtil::SetIfAbsent(_info, std::move(info)); }
void Sys::TrySetMisc(rt::Ref<IMisc> misc) { InitUtil::SetIfAbsent(_misc, std::move(misc)); }

// The parts are checked only when InitUtil::CheckInit returns true; the result is the flag itself,
// whatever those checks find.
bool Sys::CheckInit() {
  if (InitUtil::CheckInit(_initialized, "Sys")) {
    InitUtil::CheckNull(_perf, "Sys", "Perf");
    InitUtil::CheckNull(_info, "Sys", "Info");
    InitUtil::CheckNull(_misc, "Sys", "Misc");
  }
  return _initialized;
}

void Sys::ClearEverything() {
  _initialized = false;
  _perf = nullptr;
  _info = nullptr;
  _misc = nullptr;
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &Sys::ClearEverything);

}  // namespace ZQV
