#pragma once
#include "engine/ads/AdNetwork.h"
#include "engine/core/Event.h"

namespace rt {

class InGameAd;

// Fetches adverts of one unit, and tells what becomes of them.
//
//   auto loader = rt::New<rt::InGameAdLoader>(rt::AdRequest{unit, rt::InGameAdKind::Display3D, {{1, 1}, {6, 5}}});
//   loader->Loaded.Add(&OnLoaded);
//   loader->Load();
class InGameAdLoader : public Object {
  RT_OBJECT(InGameAdLoader)
  explicit InGameAdLoader(AdRequest request) : _request(std::move(request)) {}

  const AdRequest& GetRequest() const { return _request; }
  // Each call ends in Loaded or Failed, never before the next frame.
  void Load() { LoadAsync().Forget(); }

  Event<const Ref<InGameAd>&> Loaded;
  Event<const AdError&> Failed;
  // One of its adverts is seen for the first time, or is tapped.
  Event<const Ref<InGameAdLoader>&> Impression, Clicked;

 private:
  Task<> LoadAsync();

  const AdRequest _request;
};

}  // namespace rt
