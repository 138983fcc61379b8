/*
 * Starts integrity checks through the installed provider and keeps them in `running`, so that a
 * repeated request for an app gets the check it already has. One shared timer drops those that are
 * done and removes itself when none are left. A provider must be set before the first check.
 */
#include "sub-apps/sub-app-system/integrity-checking/SubAppIntegrityChecker.h"

#include <algorithm>
#include <vector>

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/core/StateReset.h"
#include "engine/core/TakeOut.h"
#include "foundation/core3d/CoreTimer.h"

namespace Kestrum::Nimbo::SubAppSys::IntegiryChecking {

using ::Kestrum::Zaziv::Core3D::CoreTimer;

namespace {

rt::Ref<ICheckProvider> provider;
std::vector<rt::Ref<ICheckProcess>> running;
uint32_t timer = 0;  // looks for finished checks, while there are any

void StopTimer() {
  // The id is zeroed as it is handed over, so that 0 means "no timer" and the next Check adds a
  // new one.
  if (timer) CoreTimer::Remove(std::exchange(timer, 0));
}

void OnTimer() {
  rt::TakeOut(running, [](const rt::Ref<ICheckProcess>& check) { return check->IsDone(); });
  if (running.empty()) StopTimer();
}

}  // namespace

void SubAppIntegrityChecker::SetCheckProvider(rt::Ref<ICheckProvider> value) { provider = std::move(value); }

rt::Ref<ICheckProcess> SubAppIntegrityChecker::Check(const std::string& appId) {
  if (!provider) throw rt::NullReferenceException("please call SetInstance first");
  auto known = std::ranges::find(running, appId, [](const rt::Ref<ICheckProcess>& check) { return check->GetAppId(); });
  if (known != running.end()) return *known;
  rt::Ref<ICheckProcess> check = provider->CreateChecker(appId);
  // Nothing is stored yet, so a refusal leaves neither an entry nor a timer.
  if (!check)
    throw rt::NullReferenceException("Cannot create ICheckProcess from ICheckProvider: " +
                                     std::string(provider->AsObject().GetType().GetFullName()));
  running.push_back(check);
  if (!timer) timer = CoreTimer::AddInterval(OnTimer, 1, true);
  return check;
}

void SubAppIntegrityChecker::ClearEverything() {
  provider = nullptr;
  std::exchange(running, {});
  StopTimer();
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &SubAppIntegrityChecker::ClearEverything);

RT_CLASS(ICheckProcess);
RT_CLASS(ICheckProvider);

}  // namespace Kestrum::Nimbo::SubAppSys::IntegiryChecking
