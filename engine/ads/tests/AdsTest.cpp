/*
 * Tests adverts from the request to the tap, against a scripted network and with real frames and
 * touches. The fixture sets the network, adds an event system and collects in one list, in order,
 * what the loader's events tell. Load runs a whole request and returns the advert, Tap sends a
 * touch, and MeasureAd counts the advert's pixels in a drawn frame. The tests cover the error
 * codes, a board seen by a camera and an element on a canvas.
 */
#include "engine/ads/InGameAd.h"
#include "engine/ads/InGameAdLoader.h"
#include "engine/device/Device.h"
#include "engine/render/Camera.h"
#include "engine/ui/events/EventSystem.h"
#include "engine/ui/events/GraphicRaycaster.h"
#include "engine/ui/events/PhysicsRaycaster.h"
#include "engine/ui/events/StandaloneInputModule.h"
#include "engine/ui/tests/UIFixture.h"
#include "stand-ins/ScriptedAdNetwork.h"

namespace rt {
namespace {

using Lines = std::vector<std::string>;

class AdsTest : public UIFixture {
 protected:
  AdsTest() {
    AdNetwork::Set(kept);
    // A test may change the device, such as its reachability, so each one starts from the
    // defaults.
    Device::Get() = {};
    auto events = New<SceneObject>("events");
    events->AddComponent<EventSystem>();
    events->AddComponent<StandaloneInputModule>();
  }
  void Initialize() {
    loop.Run(network.Initialize());
    loop.Run(network.InitializeInGameAds());
  }
  // None when the load fails. Nobody keeps the loader.
  Ref<InGameAd> Load(AdRequest request) {
    Ref<InGameAd> loaded;
    auto loader = New<InGameAdLoader>(request);
    loader->Loaded.Add([&](const Ref<InGameAd>& ad) { loaded = ad; });
    loader->Failed.Add([this](const AdError& error) { heard.push_back("failed " + std::to_string(error.code)); });
    loader->Impression.Add([this](const auto& sender) { heard.push_back("seen " + sender->GetRequest().unitId); });
    loader->Clicked.Add([this](const auto& sender) { heard.push_back("tapped " + sender->GetRequest().unitId); });
    const Lines before = heard;
    // Gives up the test's own reference with the call, so the load has to keep the loader alive by
    // itself.
    std::exchange(loader, nullptr)->Load();
    EXPECT_TRUE(!loaded && heard == before) << "answered inside the call";
    // The handler writes to a local variable by reference, so the answer has to come within this
    // time.
    loop.Pass(0.3);
    return loaded;
  }
  void Tap(Vector2 place) {
    InputFeed::TouchDown(0, place);
    // Press and release fall into different frames, so the input module can notice both.
    loop.Step();
    InputFeed::TouchUp(0);
    loop.Step();
  }
  // How many pixels of the middle row and the middle column have the advert's colours.
  Vector2Int MeasureAd() {
    const Image image = DrawFrame();
    // Takes in both stripe colours, {255, 200, 0} and {60, 60, 60}, with a little room for
    // rounding. The camera's blue has no red and fails the first test.
    auto isAd = [](Color32 c) { return c.r >= 55 && c.r >= c.b && c.b <= 65; };
    Vector2Int size;
    for (int i = 0; i < 256; ++i) size.x += isAd(PixelOf(image, i, 128)), size.y += isAd(PixelOf(image, 128, i));
    return size;
  }
  Ref<Camera> AddCamera() {
    auto camera = New<SceneObject>("eye")->AddComponent<Camera>();
    camera->SetClearFlags(CameraClear::SolidColor);
    camera->SetBackgroundColor({0, 0, 1, 1});
    camera->SetIsOrthographic(true);
    camera->SetOrthographicSize(1.28f);  // 100 pixels to a unit
    return camera;
  }

  // Must be declared before the reference below, which points into it. It also keeps the network
  // alive after a test has set none.
  Ref<ScriptedAdNetwork> kept = New<ScriptedAdNetwork>();
  ScriptedAdNetwork& network = *kept;
  Lines heard;
};

TEST_F(AdsTest, LoadsFailWithTheirCodes) {
  const AdRequest good{"wall", InGameAdKind::Display3D, {{1, 1}}};
  EXPECT_THROW(loop.Run(network.InitializeInGameAds()), InvalidOperationException);
  EXPECT_FALSE(Load(good));
  network.supportsInGameAds = false;
  // Initialize succeeds here; it is the second step, for in-game adverts, that throws.
  EXPECT_THROW(Initialize(), NotSupportedException);
  network.supportsInGameAds = true;
  Initialize();

  EXPECT_FALSE(Load({"", good.kind, good.aspectRatios}));
  EXPECT_FALSE(Load({"wall", good.kind, {{1, 0}}}));
  network.failures.push_back({AdError::kNoFill, "No fill."});
  EXPECT_FALSE(Load(good));
  network.configuration.isChildDirected = true;
  EXPECT_TRUE(Load(good));
  Device::Get().reachability = NetworkReachability::None;
  EXPECT_FALSE(Load(good));
  AdNetwork::Set(nullptr);
  EXPECT_FALSE(Load(good));
  // In order: not initialized, an empty unit, a shape of no height, the scripted failure, no
  // connection, and no network set. The one load that succeeds adds nothing.
  EXPECT_EQ(heard, (Lines{"failed 0", "failed 1", "failed 1", "failed 3", "failed 2", "failed 0"}));
  // Seven loads were made, but the last found no network to ask. Request 3 is the scripted
  // failure, from before the configuration changed, and request 4 the success after it.
  ASSERT_EQ(network.requests.size(), 6u);
  EXPECT_FALSE(network.requests[3].configuration.isChildDirected);
  EXPECT_TRUE(network.requests[4].configuration.isChildDirected);
}

TEST_F(AdsTest, ABoardCountsOnceWhenItIsShownAndInView) {
  Initialize();
  const Ref<InGameAd> ad = Load({"wall", InGameAdKind::Display3D, {{6, 5}, {1, 1}}});
  SceneManager::KeepAcrossLoads(ad->GetSceneObject());
  const Ref<Camera> camera = AddCamera();
  camera->GetSceneObject()->AddComponent<PhysicsRaycaster>();
  ad->SetCamera(camera);
  ad->GetTransform()->SetPosition({0, 0, 3});
  EXPECT_EQ(MeasureAd(), (Vector2Int{0, 0}));
  // This tap on the hidden board must leave no trace in the list checked below.
  Tap({128, 128});

  ad->Show();
  // The first place is behind the camera; the second is in front but 5 units aside, where the view
  // reaches only 1.28.
  for (Vector3 unseen : {Vector3{0, 0, -3}, Vector3{5, 0, 3}}) {
    ad->GetTransform()->SetPosition(unseen);
    loop.Pass(0.1);
  }
  EXPECT_EQ(heard, Lines{});
  ad->GetTransform()->SetPosition({0, 0, 3});
  EXPECT_EQ(MeasureAd(), (Vector2Int{120, 100}));
  // The board is 120 pixels wide, so it ends 60 from the middle: a tap at 70 misses and one at 55
  // hits.
  Tap({128 + 70, 128});
  Tap({128 + 55, 128});
  EXPECT_EQ(heard, (Lines{"seen wall", "tapped wall"}));
  EXPECT_EQ(network.impressions, Lines{"wall"});
  EXPECT_EQ(network.clicks, Lines{"wall"});
}

TEST_F(AdsTest, AnElementCountsOnceItIsOnACanvas) {
  Initialize();
  AddCamera();
  canvas->GetSceneObject()->AddComponent<GraphicRaycaster>();
  const Ref<InGameAd> ad = Load({"menu", InGameAdKind::DisplayCanvas, {{6, 5}}});
  // Shown, but not yet under a canvas, so nothing may be reported.
  ad->Show();
  loop.Pass(0.1);
  EXPECT_EQ(heard, Lines{});
  ad->GetTransform()->SetParent(canvas->GetTransform(), false);
  EXPECT_EQ(MeasureAd(), (Vector2Int{120, 100}));
  // The element is 100 high and ends 50 from the middle, so 55 misses and 45 hits.
  Tap({128, 128 + 55});
  Tap({128, 128 + 45});
  EXPECT_EQ(heard, (Lines{"seen menu", "tapped menu"}));
}

}  // namespace
}  // namespace rt
