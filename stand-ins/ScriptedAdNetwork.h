#pragma once
#include <deque>

#include "engine/ads/AdNetwork.h"

namespace rt {

// Stands in for the service that in-game adverts come from: answers as it was told to, and records what was asked of
// it.
//
//   auto network = New<ScriptedAdNetwork>();  AdNetwork::Set(network);
//   network->failures.push_back({AdError::kNoFill, "No fill."});             the next load fails
class ScriptedAdNetwork : public AdNetwork {
  RT_OBJECT(ScriptedAdNetwork)
  bool supportsInGameAds = true;
  double answerSeconds = 0.2;    // of real time, for each step of the start and each load
  std::deque<AdError> failures;  // of the next loads

  struct Asked {
    AdRequest request;
    Configuration configuration;
  };
  std::vector<Asked> requests;
  std::vector<std::string> impressions, clicks;  // by unit id

  std::string GetVersion() const override { return "1.0.0"; }
  bool SupportsInGameAds() const override { return supportsInGameAds; }
  Task<> Initialize() override;
  Task<> InitializeInGameAds() override;
  Task<std::optional<AdError>> Ask(AdRequest request) override;
  void ReportImpression(const std::string& unitId) override { impressions.push_back(unitId); }
  void ReportClick(const std::string& unitId) override { clicks.push_back(unitId); }

 private:
  bool _isInitialized = false, _hasInGameAds = false;
};

}  // namespace rt
