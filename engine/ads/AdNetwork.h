#pragma once
#include <deque>
#include <string>
#include <vector>

#include "engine/core/Enum.h"
#include "engine/math/Vector.h"
#include "engine/tasks/Task.h"

namespace rt {

// A board in the world, or an element of a canvas.
enum class InGameAdKind { Display3D, DisplayCanvas };
RT_ENUM(InGameAdKind, Display3D, DisplayCanvas)

struct AdRequest {
  std::string unitId;
  InGameAdKind kind = InGameAdKind::Display3D;
  std::vector<Vector2Int> aspectRatios;  // width and height, of the shapes that would do
};

struct AdError {
  static constexpr int kNotInitialized = 0, kInvalidRequest = 1, kNetwork = 2, kNoFill = 3;
  int code = 0;
  std::string message;
};

// Stands in for the service that in-game adverts come from: answers as it was told to, and records what was asked of
// it. Main thread only; `AdNetwork::Get() = {}` begins afresh.
//
//   co_await AdNetwork::Initialize();  co_await AdNetwork::InitializeInGameAds();    then see InGameAdLoader
//   AdNetwork::Get().failures.push_back({AdError::kNoFill, "No fill."});             the next load fails
struct AdNetwork {
  static AdNetwork& Get();

  std::string version = "1.0.0";
  bool supportsInGameAds = true;
  double answerSeconds = 0.2;    // of real time, for each step of the start and each load
  std::deque<AdError> failures;  // of the next loads

  // The app sets it; it goes with every request.
  struct Configuration {
    bool isChildDirected = false;
    std::vector<std::string> testDevices;
  } configuration;

  struct Asked {
    AdRequest request;
    Configuration configuration;
  };
  std::vector<Asked> requests;
  std::vector<std::string> impressions, clicks;  // by unit id

  // In this order: InvalidOperationException for the second before the first has ended, NotSupportedException on a
  // device without in-game adverts.
  static Task<> Initialize();
  static Task<> InitializeInGameAds();

  // For the loader: none when there is an advert for it.
  static Task<std::optional<AdError>> Ask(AdRequest request);

  bool isInitialized = false, hasInGameAds = false;
};

}  // namespace rt
