/*
 * Answers advert calls from a script, after a wait of real time. Initialize must have finished
 * before InitializeInGameAds, which throws otherwise, and that one before Ask, which reports an
 * error instead of throwing.
 */
#include "stand-ins/ScriptedAdNetwork.h"

#include "engine/core/Describe.h"
#include "engine/device/Device.h"
#include "engine/tasks/Delay.h"

namespace rt {

Task<> ScriptedAdNetwork::Initialize() {
  co_await Delay(answerSeconds, Clock::Real);
  _isInitialized = true;
}

Task<> ScriptedAdNetwork::InitializeInGameAds() {
  if (!_isInitialized) throw InvalidOperationException("the advert network is not initialised");
  if (!supportsInGameAds) throw NotSupportedException("this device shows no in-game adverts");
  co_await Delay(answerSeconds, Clock::Real);
  _hasInGameAds = true;
}

Task<std::optional<AdError>> ScriptedAdNetwork::Ask(AdRequest request) {
  // Recorded before the checks, so refused requests are listed too, each with the configuration of
  // that moment.
  requests.push_back({request, configuration});
  const auto isShape = [](Vector2Int ratio) { return ratio.x > 0 && ratio.y > 0; };
  std::optional<AdError> error;
  if (!_hasInGameAds) {
    error = AdError{AdError::kNotInitialized, "In-game adverts are not initialised."};
  } else if (request.unitId.empty() || request.aspectRatios.empty() ||
             !std::ranges::all_of(request.aspectRatios, isShape)) {
    error = AdError{AdError::kInvalidRequest, "A request needs a unit id and aspect ratios."};
  } else if (Device::Get().reachability == NetworkReachability::None) {
    error = AdError{AdError::kNetwork, "There is no network."};
  } else if (!failures.empty()) {
    // Reached only by requests that pass the checks above, so a refused one does not use up a
    // scripted failure.
    error = failures.front();
    failures.pop_front();
  }
  // The result is settled before the wait; a network lost meanwhile does not change it.
  co_await Delay(answerSeconds, Clock::Real);
  co_return error;
}

RT_CLASS(ScriptedAdNetwork, RT_BASES(AdNetwork));

}  // namespace rt
