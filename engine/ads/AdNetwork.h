#pragma once
#include <optional>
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

// The service that in-game adverts come from. Whoever hosts the engine sets one. Main thread only.
//
//   Ref<AdNetwork> network = AdNetwork::Get();
//   co_await network->Initialize();  co_await network->InitializeInGameAds();    then see InGameAdLoader
class AdNetwork : public Object {
  RT_OBJECT(AdNetwork)
  // Returns the network that was set, or none on a device without one.
  static Ref<AdNetwork> Get();
  static void Set(Ref<AdNetwork> network);

  // The app sets this; it goes with every request.
  struct Configuration {
    bool isChildDirected = false;
    std::vector<std::string> testDevices;
  } configuration;

  virtual std::string GetVersion() const = 0;
  virtual bool SupportsInGameAds() const = 0;
  virtual Task<> Initialize() = 0;
  // Fails with InvalidOperationException before Initialize has ended, and with NotSupportedException on a device
  // without in-game adverts.
  virtual Task<> InitializeInGameAds() = 0;
  // Asks for an advert, and returns why there is none, or nothing when there is one.
  virtual Task<std::optional<AdError>> Ask(AdRequest request) = 0;
  virtual void ReportImpression(const std::string& unitId) = 0;
  virtual void ReportClick(const std::string& unitId) = 0;
};

}  // namespace rt
