#include "engine/ads/InGameAdLoader.h"

#include "engine/ads/InGameAd.h"
#include "engine/core/Describe.h"

namespace rt {

Task<> InGameAdLoader::LoadAsync() {
  if (const std::optional<AdError> error = co_await AdNetwork::Ask(_request))
    Failed.Raise(*error);
  else
    Loaded.Raise(InGameAd::Make(Ref(this)));
}

}  // namespace rt

RT_CLASS(rt::InGameAdLoader);
