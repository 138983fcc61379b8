/*
 * Runs the app against a scripted host and a scripted advert network and checks when banners,
 * interstitials, reward videos, in-game adverts and the parent gate appear. A test sets the host's
 * answers, enters the app, acts, and then counts the calls to a route such as "ad/showBanner";
 * Tell() plays the messages that the host sends back. Time moves through the loop, so delays and
 * limits are tested by passing seconds. Settings and counts carry over from step to step within a
 * test, so the order of its steps matters.
 */
#include <filesystem>

#include "app-3d/app-services/AutoAdverts.h"
#include "app-3d/ingame-ad/ImmersiveAdManager.h"
#include "engine/files/File.h"
#include "engine/render/Camera.h"
#include "foundation/core3d/back-job-system/BackgroundJobs.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/DizerUzevudu.h"
#include "services/ads/Ads.h"
#include "services/product/ParentVerification.h"
#include "services/zqv/cast/Cast.h"
#include "stand-ins/ScriptedAdNetwork.h"
#include "sub-apps/sub-app-system/super-download/SubAppSuperDownloadMan.h"
#include "tests/platform/RunningApp.h"

namespace test {
namespace {

using Kestrum::Engine::IngameAd::ImmersiveAdManager;
using Kestrum::Nimbo::Product::Ads;
using Kestrum::Nimbo::Product::InsertADAutoShow;
using Kestrum::Nimbo::Product::ParentVerification;

class AdvertsTest : public RunningApp {
 protected:
  // These answers stand before Enter(), so a test that needs another one replaces it before it
  // enters, as AtHomeNoneComesByItself does.
  AdvertsTest() {
    stage.GetHost().Answer("base/isInternationalApp", "true");
    stage.GetHost().Answer("ad/isInterstitialLoad", "true");
    stage.GetHost().Answer("base/getAppConfig",
                           R"({"channel":"A005","language":"en","ram":4096,"versionName":"1.0.0"})");
  }
  static void Tell(const char* callback, const std::string& payload = "") {
    rt::ScriptedHost::Send(Kestrum::Zaziv::DizerUzevudu::OBJECT_NAME, callback, payload);
  }
  // The host answers in bytes: 300 becomes 300 << 20 = 314572800. The call also moves time on by
  // 5.1 seconds, which counts for whatever is running.
  void SetFreeMegabytes(int64_t megabytes) {
    stage.GetHost().Answer("util/getAvailMemory", std::to_string(megabytes << 20));
    loop.Pass(5.1);
  }
  // Whether a switch to the hall's scene has shown an interstitial.
  bool SwitchShowsOne() {
    // Compares with the count before the switch, so earlier interstitials do not matter.
    const size_t before = Count("ad/showInterstitial");
    loop.Run(ZQV::Scene::DirectSwitchAsync("hall", "scenes/hall.scene"));
    return Count("ad/showInterstitial") > before;
  }
};

TEST_F(AdvertsTest, ABannerWaitsForASpareFrameAndOnlyTheLastShowCounts) {
  Enter();
  const auto banner = Ads::GetBannerAD();
  banner->Show();
  banner->Show("second");
  // Show() reaches the host only in a later frame, which gives the second call time to replace the
  // first. The one call that follows carries "second".
  EXPECT_EQ(Count("ad/showBanner"), 0u);
  loop.Pass(0.2);
  EXPECT_EQ(Count("ad/showBanner"), 1u);
  EXPECT_TRUE(log.Contains("[BannerAD]:Show Canceled"));
  EXPECT_PRED2(Holds, GetRecords("NIMBO_AD_INFO"), R"("otherInfo":"second")");

  // IsShown tells what the game wants, not what the host was asked for: it is true while the
  // banner is suppressed and the count stays at 1. Lifting the suppression shows the banner
  // without another Show().
  banner->Show();
  banner->Hide();
  banner->SuppressADFromShowing(true);
  banner->Show();
  loop.Pass(0.2);
  EXPECT_TRUE(banner->IsShown && Count("ad/showBanner") == 1);
  banner->SuppressADFromShowing(false);
  loop.Pass(0.2);
  EXPECT_EQ(Count("ad/showBanner"), 2u);

  // Disabling the controller also takes back the wish to show, and a ShowAsync() made meanwhile
  // must end without a call to the host.
  Ads::GetController()->SetIsEnabled(false);
  EXPECT_FALSE(banner->IsShown);
  loop.Run(banner->ShowAsync({}));
  Ads::GetController()->SetIsEnabled(true);
  // Uses up 0.1 seconds of the manual clock in each update, so that no frame has time to spare.
  // ShowAsync() must then give up rather than wait for ever, or loop.Run() would not return.
  rt::MainLoop::AddLast(rt::MainLoop::kUpdate, {"Busy", [] { rt::Time::MoveManualClock(0.1); }});
  loop.Pass(1);
  loop.Run(banner->ShowAsync({}));
  rt::MainLoop::Remove(rt::MainLoop::kUpdate, "Busy");
  EXPECT_EQ(Count("ad/showBanner"), 2u);
  EXPECT_TRUE(log.Contains("跳过banner广告"));
}

TEST_F(AdvertsTest, ARewardIsGivenOnceAndNothingIsShownShortOfMemory) {
  Enter();
  stage.GetHost().Answer("business/showInspireVideo", std::nullopt);  // and no word of its end
  stage.GetHost().ClearCalls();
  std::string heard;
  // Writes the course of a video as text: "+" for earned, "-" for not earned, "." for closed.
  auto show = [&] {
    Ads::GetRewardVideo()->ShowVideoAD(
        "shop", [&](bool earned) { heard += earned ? "+" : "-"; }, [&] { heard += "."; });
  };
  // Each message comes twice, but only the first may count: "1" adds "+.", "0" adds "-.", and the
  // repeats add nothing.
  for (const char* result : {"1", "0"}) {
    show();
    for (int twice = 0; twice < 2; ++twice) {
      Tell("REWARD_INCENTIVE_VIDEO_BACK", result);
      Tell("REWARD_CALLBACK_CLOSE_NAME");
    }
  }
  EXPECT_EQ(heard, "+.-.");
  // The video is still open when the game changes, so its late reward must not reach the callbacks
  // of the game that was left.
  show();
  Launch("pond");
  Tell("REWARD_INCENTIVE_VIDEO_BACK", "1");
  EXPECT_EQ(heard, "+.-.");

  // 300 is still too little and 301 is enough, so the expected count of each route is megabytes -
  // 300, that is 0 and then 1. Only the refused video reports "-"; the one at 301 gets no answer
  // and adds nothing.
  for (int64_t megabytes : {300, 301}) {
    SetFreeMegabytes(megabytes);
    stage.GetHost().ClearCalls();
    show();
    Ads::GetNativeAD()->Show();
    loop.Run(Ads::GetBannerAD()->ShowAsync({}));
    for (const char* route : {"ad/showBanner", "ad/showInterstitial", "business/showInspireVideo"})
      EXPECT_EQ(Count(route), size_t(megabytes - 300)) << route;
  }
  EXPECT_EQ(heard, "+.-.-");
  // A host that fails the call counts as not earned, at once and without a ".".
  stage.GetHost().Fail("business/showInspireVideo", 0);
  show();
  EXPECT_EQ(heard, "+.-.--");
}

TEST_F(AdvertsTest, TheRulesHoldOverARowOfSwitches) {
  Enter();
  const auto rules = InsertADAutoShow::Settings;
  EXPECT_TRUE(SwitchShowsOne());
  // A later 0 does not cancel the 2 that stand. The braces evaluate their calls from left to
  // right, so the three results are in the order of the switches.
  rules->DisableForCounts(2);
  rules->DisableForCounts(0);
  EXPECT_EQ((std::vector{SwitchShowsOne(), SwitchShowsOne(), SwitchShowsOne()}), (std::vector{false, false, true}));

  // The second call comes at 5 seconds and moves the end to 15: still disabled at 14.8, free at
  // 15.2. The periods neither add up to 20 nor end with the first at 10.
  rules->DisableForSeconds(10);
  loop.Pass(5);
  rules->DisableForSeconds(10);
  loop.Pass(9.8);
  EXPECT_TRUE(rules->GetDisabled());
  loop.Pass(0.4);
  EXPECT_FALSE(rules->GetDisabled());

  rules->dontShowAtFirstEntry = true;
  EXPECT_FALSE(SwitchShowsOne());
  rules->dontShowAtFirstEntry = false;
  auto& options = *SubAppSystem::GetCurrentSubApp()->GetLaunchArgs()->Options;
  // The entry that is no string is passed over, and the scene matches although its letters differ
  // in case.
  options["insertAdAutoExcludeScenes"] = Kestrum::Brio::KSJson::Deserialize(R"([{},"Scenes/HALL.scene"])");
  EXPECT_FALSE(SwitchShowsOne());
  // A bare string in place of a list excludes nothing, so the switch below shows an interstitial
  // again.
  options["insertAdAutoExcludeScenes"] = Kestrum::Brio::KSJson::Deserialize(R"("scenes/hall.scene")");
  rules->interruptSubAppDownloads = true;
  const auto queue = Kestrum::Nimbo::SubAppSys::SuperDownload::SubAppSuperDownloadMan::GetCurrent();
  bool wasPaused = false;
  // Notes the state of the queue at the moment the host is asked. Downloads must be paused then
  // and running again once the switch is over.
  stage.GetHost().AnswerWith("ad/showInterstitial", [&](auto&) { return wasPaused = queue->IsPaused(), std::nullopt; });
  EXPECT_TRUE(SwitchShowsOne() && wasPaused && !queue->IsPaused());

  size_t shown = Count("ad/showInterstitial");
  // Adverts go off on entering the pond and come back on in the hall. There the rule set in
  // between keeps the count unchanged, since enabled adverts alone would not explain it.
  Ads::GetController()->InitDisableAD({"pond"});
  Launch("pond");
  EXPECT_TRUE(!Ads::GetController()->IsEnabled() && Count("ad/showInterstitial") == shown);
  rules->dontShowWhenSwitchToSubApp = true;
  Launch("hall");
  EXPECT_TRUE(Ads::GetController()->IsEnabled() && Count("ad/showInterstitial") == shown);
}

TEST_F(AdvertsTest, TheMainSubAppGetsItsOwnSettingBackAndHasItsOwnRule) {
  // The pond's content under an id that makes it a main sub-app.
  const std::string main = "eworld.main", folder = stage.GetInstalledGames() + "/" + main;
  std::filesystem::copy(stage.GetInstalledGames() + "/pond", folder, std::filesystem::copy_options::recursive);
  const std::string catalog = folder + "/catalog.json";
  // The id in the catalog must match the new folder, and both must be in place before the app is
  // entered.
  rt::File::WriteAllText(
      catalog, rt::Replace(rt::File::ReadAllText(catalog), R"("appId": "pond")", R"("appId": ")" + main + '"'));
  Enter();
  // Launches the game, waits until it runs and tells whether an interstitial came on the way.
  auto visit = [&](const std::string& game) {
    const size_t before = Count("ad/showInterstitial");
    SubAppSystem::LaunchCustom(game, stage.GetInstalledGames(), {{game, stage.GetInstalledGames() + "/" + game}});
    loop.Step();
    WaitFor(game);
    return Count("ad/showInterstitial") > before;
  };
  const auto controller = Ads::GetController();
  InsertADAutoShow::Settings->dontShowWhenSwitchToSubApp = true;
  // The rule against adverts on the way to a sub-app does not hold for the main one.
  EXPECT_TRUE(visit(main));
  // The main sub-app turns adverts off for itself only: they are on in the games visited next, and
  // its own setting is back on return.
  controller->SetIsEnabled(false);
  EXPECT_FALSE(visit("pond") || visit("hall"));
  EXPECT_TRUE(controller->IsEnabled());
  visit(main);
  EXPECT_FALSE(controller->IsEnabled());

  controller->SetIsEnabled(true);
  InsertADAutoShow::Settings->dontShowWhenSwitchToSubApp = false;
  InsertADAutoShow::Settings->dontShowWhenSwitchBackSubApp = true;
  // This rule concerns only the way back: leaving for the pond shows an interstitial, returning to
  // the main sub-app does not.
  EXPECT_TRUE(visit("pond"));
  EXPECT_FALSE(visit(main));
}

TEST_F(AdvertsTest, AtHomeNoneComesByItself) {
  // Replaces the constructor's "true" and must come before Enter().
  stage.GetHost().Answer("base/isInternationalApp", "false");
  Enter();
  InsertADAutoShow::Settings->tempDisable = false;  // a game's own matter
  EXPECT_FALSE(SwitchShowsOne());
  // Even after Init() the query answers false and no advert is handed out.
  ImmersiveAdManager::Init("unit");
  EXPECT_FALSE(ZQV::Cast::Get("Daemon")->Query(ImmersiveAdManager::IMMERSIVE_AD_CAN_SHOW)->GetResult()->AsBool());
  EXPECT_FALSE(ImmersiveAdManager::GetImmersiveAd());
}

TEST_F(AdvertsTest, AnInGameAdvertIsSeenAndGoesWithItsScene) {
  // The answer is JSON within a JSON string, hence the escaped quotes. Its admob_id wins over the
  // unit given to Init(), so the request below asks for "remote" and not "local".
  stage.GetHost().Answer("business/getConfig", R"("{\"switch\":true,\"admob_id\":\"remote\"}")");
  Enter();
  InsertADAutoShow::Disable = true;
  const auto network = rt::Cast<rt::ScriptedAdNetwork>(rt::AdNetwork::Get());
  ImmersiveAdManager::Init("local");
  // A second Init() changes nothing: there is still one request, with the first settings.
  ImmersiveAdManager::Init("again", rt::InGameAdKind::DisplayCanvas, 5);
  loop.Pass(2);
  ASSERT_EQ(network->requests.size(), 1u);
  EXPECT_TRUE(network->requests[0].request.unitId == "remote" && network->requests[0].configuration.isChildDirected);

  ImmersiveAdManager::TestLoadAdvertising();
  const auto holder = rt::SceneObject::Find("测试广告");
  ASSERT_TRUE(holder);
  const auto advert = holder->GetComponentInChildren<rt::InGameAd>();
  const auto eye = rt::Camera::GetMain()->GetTransform();
  // Three units ahead of the camera and turned like it, so that the advert is in view and an
  // impression can be counted.
  holder->GetTransform()->SetPositionAndRotation(eye->GetPosition() + eye->GetForward() * 3, eye->GetRotation());
  ImmersiveAdManager::ShowAd(advert);
  loop.Pass(1);
  EXPECT_EQ(network->impressions, Lines{"remote"});
  const std::string records = GetRecords(ImmersiveAdManager::NIMBO_IN_GAME_AD_INFO);
  for (const char* step : {R"("loadAd":"suceess")", R"("showAd":"true")", R"("showAd":"false")", "adImpression"})
    EXPECT_TRUE(Holds(records, step)) << step;

  // The one that was loaded meanwhile waits through the switch. After "no fill" switches ask for no other.
  network->failures.push_back({rt::AdError::kNoFill, "No fill."});
  const auto waiting = ImmersiveAdManager::GetImmersiveAd();
  loop.Pass(1);
  SwitchShowsOne();
  // The shown advert went with its scene, so its reference is empty, while the waiting one lives
  // on. The three requests are the first, the one now waiting and the one that got "no fill".
  EXPECT_TRUE(!advert && waiting && network->requests.size() == 3);
  // An advert that was never shown is kept: the next GetImmersiveAd() returns the same one. Once
  // shown, it is really destroyed further down.
  ImmersiveAdManager::DestroyAd(waiting);
  EXPECT_TRUE(ImmersiveAdManager::GetImmersiveAd() == waiting);

  // Asked for anew because the scene has changed since eye was taken.
  const auto camera = rt::Camera::GetMain()->GetTransform();
  waiting->GetTransform()->SetPositionAndRotation(camera->GetPosition() + camera->GetForward() * 3,
                                                  camera->GetRotation());
  loop.Pass(1);
  // Drawn with the advert already in its place but not shown, so that the difference in the middle
  // of the picture comes from ShowAd() alone.
  const rt::Image without = Draw("no-advert");
  ImmersiveAdManager::ShowAd(waiting);
  EXPECT_GT(Difference(without, Draw("advert"), {0.45f, 0.45f, 0.1f, 0.1f}), 0.6f);
  ImmersiveAdManager::DestroyAd(waiting);
  loop.Step();
  EXPECT_FALSE(waiting);
}

TEST_F(AdvertsTest, AnAdvertThatComesAfterItsOrderWasDroppedCanBeGivenBack) {
  Enter();
  const auto network = rt::Cast<rt::ScriptedAdNetwork>(rt::AdNetwork::Get());
  ImmersiveAdManager::Init("unit");
  ASSERT_TRUE(loop.RunUntil([&] { return !network->requests.empty(); }));
  loop.Step();
  // Drops the order while the request is already out, then prepares for the next scene. An advert
  // that arrives after this must still be handed out, shown and destroyed like any other.
  ImmersiveAdManager::ChangeSceneUnload();
  ImmersiveAdManager::ChangeScenePreload();
  loop.Pass(1);
  const auto advert = ImmersiveAdManager::GetImmersiveAd();
  ASSERT_TRUE(advert);
  ImmersiveAdManager::ShowAd(advert);
  ImmersiveAdManager::DestroyAd(advert);
  loop.Step();
  EXPECT_FALSE(advert);
}

TEST_F(AdvertsTest, AGateThatTheHostDoesNotAnswerLetsNothingThrough) {
  Enter();
  std::string heard;
  auto show = [&] {
    ParentVerification::Show(
        ParentVerification::Type::ParentVerify, [&] { heard += "+"; }, [&] { heard += "-"; });
  };
  // A failed call refuses with the first "-". The second request gets no answer and must be
  // refused too, at the latest when the third is opened.
  stage.GetHost().Fail("business/showVerify", 0);
  show();
  stage.GetHost().Answer("business/showVerify", std::nullopt);
  show();
  loop.Pass(10);
  show();
  EXPECT_EQ(heard, "--");
  // The third gate is still open when the game changes, so the host's late "1" must reach neither
  // callback.
  Launch("pond");
  Tell("VERIFY_CALLBACK", "1");
  EXPECT_EQ(heard, "--");
}

}  // namespace
}  // namespace test
