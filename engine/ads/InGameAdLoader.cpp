/*
 * Waits a frame, asks the network that is set by then, and raises either Failed with the reason or
 * Loaded with a newly made advert.
 */
#include "engine/ads/InGameAdLoader.h"

#include "engine/ads/InGameAd.h"
#include "engine/core/Describe.h"
#include "engine/tasks/Delay.h"

namespace rt {

Task<> InGameAdLoader::LoadAsync() {
  co_await NextFrame();
  // Stands when no network is set. An answer from Ask replaces it, and an empty one means success.
  std::optional<AdError> error = AdError{AdError::kNotInitialized, "There is no advert network."};
  if (auto network = AdNetwork::Get()) error = co_await network->Ask(_request);
  if (error)
    Failed.Raise(*error);
  else
    Loaded.Raise(InGameAd::Make(Ref(this)));
}

RT_CLASS(InGameAdLoader);

}  // namespace rt
