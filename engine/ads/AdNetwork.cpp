#include "engine/ads/AdNetwork.h"

#include "engine/device/Device.h"
#include "engine/tasks/Delay.h"

namespace rt {

AdNetwork& AdNetwork::Get() {
  static AdNetwork network;
  return network;
}

Task<> AdNetwork::Initialize() {
  co_await Delay(Get().answerSeconds, Clock::Real);
  Get().isInitialized = true;
}

Task<> AdNetwork::InitializeInGameAds() {
  if (!Get().isInitialized) throw InvalidOperationException("the advert network is not initialised");
  if (!Get().supportsInGameAds) throw NotSupportedException("this device shows no in-game adverts");
  co_await Delay(Get().answerSeconds, Clock::Real);
  Get().hasInGameAds = true;
}

Task<std::optional<AdError>> AdNetwork::Ask(AdRequest request) {
  AdNetwork& network = Get();
  network.requests.push_back({request, network.configuration});
  const auto isShape = [](Vector2Int ratio) { return ratio.x > 0 && ratio.y > 0; };
  std::optional<AdError> error;
  if (!network.hasInGameAds) {
    error = AdError{AdError::kNotInitialized, "In-game adverts are not initialised."};
  } else if (request.unitId.empty() || request.aspectRatios.empty() ||
             !std::ranges::all_of(request.aspectRatios, isShape)) {
    error = AdError{AdError::kInvalidRequest, "A request needs a unit id and aspect ratios."};
  } else if (Device::Get().reachability == NetworkReachability::None) {
    error = AdError{AdError::kNetwork, "There is no network."};
  } else if (!network.failures.empty()) {
    error = network.failures.front();
    network.failures.pop_front();
  }
  co_await Delay(network.answerSeconds, Clock::Real);
  co_return error;
}

}  // namespace rt
