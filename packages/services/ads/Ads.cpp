#include "services/ads/Ads.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Format.h"
#include "engine/device/Application.h"
#include "engine/scene/KeepForApp.h"
#include "engine/scene/SceneManager.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/CanvasScaler.h"
#include "engine/ui/Text.h"
#include "engine/ui/UIImage.h"
#include "foundation/core3d/CoreToken.h"
#include "foundation/core3d/SubAppInfo.h"
#include "foundation/core3d/back-job-system/BackgroundJobs.h"
#include "foundation/core3d/extensions/CancellationTokenSourceExtensions.h"
#include "foundation/core3d/natives/NativeCallbackInterface.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/crash-report/CrashReportHelper.h"
#include "foundation/union/natives/RoutingProtocol.h"
#include "services/analytics/Analytics.h"

namespace Kestrum::Nimbo::Product {

using Zaziv::DidavUrezi;
using Zaziv::Core3D::BackgroundJobs;
using Zaziv::Core3D::NativeCallbackInterface;
using Zaziv::Core3D::SafeDispose;
using Zaziv::Core3D::SubAppInfo;
using Zaziv::Natives::RoutingProtocol;

namespace {

struct Instances {
  rt::Ref<ADController> controller;
  rt::Ref<BannerAD> banner;
  rt::Ref<RewardVideo> rewardVideo;
  rt::Ref<InsertAD> insert;
  rt::Ref<NativeAD> native;
} instances;

// The counter is static and outlives the RewardVideo object, so dropping the instances does not
// zero it.
const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  instances = {};
  RewardVideo::callBackNum = 0;
});

// Fills an empty slot and returns what it holds. After a slot is cleared the next call makes a
// fresh object, so settings put on the old one are gone.
template <class T>
rt::Ref<T> GetOrMake(rt::Ref<T>& instance) {
  if (!instance) instance = rt::New<T>();
  return instance;
}

bool IsEditor() { return rt::Application::Get().isEditor; }
bool AreAdsWanted() { return !DidavUrezi::IsPreview && Ads::GetController()->IsEnabled(); }

// The floor itself still counts as short: with 300, 300 MB free refuses and 301 passes. A refusal
// is logged here, so callers need no message of their own.
bool IsMemoryShort(int32_t floor, const char* refusal) {
  if (SubAppInfo::GetFreeMemoryMB() > floor) return false;
  rt::Log(refusal);
  return true;
}

// A route that fails counts as a no, just like a host that answers false.
bool AskHost(const std::string& route, const Zaziv::Natives::RouteArguments& arguments = {}) {
  bool answer = false;
  return RoutingProtocol::Route(route, answer, arguments) && answer;
}

template <class T>
rt::Ref<T> AddElement(const char* name, const rt::Ref<rt::Transform>& parent, rt::Vector2 min, rt::Vector2 max,
                      rt::Vector2 size) {
  auto object = rt::New<rt::SceneObject>(name);
  object->GetTransform()->SetParent(parent, false);
  rt::RectTransform& rect = rt::RectTransform::Of(*object);
  rect.SetAnchors(min, max);
  rect.SetPivot({0.5f, 1});
  rect.SetSizeDelta(size);
  rect.SetAnchoredPosition({});
  return object->AddComponent<T>();
}

}  // namespace

void ADController::SetIsEnabled(bool value) {
  // Acts only on the change from on to off. Hide(true) also clears IsShown, so releasing a
  // suppression later does not bring the banner back.
  if (std::exchange(_isEnabled, value) && !value) Ads::GetBannerAD()->Hide(true);
  rt::Log(rt::Format("[AD] 设置广告总开关：{0}", value));
}

BannerAD::BannerAD() = default;
BannerAD::~BannerAD() = default;

rt::Task<> BannerAD::Show(ADPosition position, bool changeFlag, rt::CancelToken token, AdInfo otherInfo) {
  if (!AreAdsWanted() || IsMemoryShort(supressMemoryValue, "[BannerAD]:ShouldSuppressAd True")) co_return;
  rt::Log("[BannerAD]:Show Start");
  // A newer call replaces one that still waits, so at most one show is pending. The new source is
  // made from the caller's token, so the caller as well as a later Show or Hide can end the wait.
  SafeDispose(std::exchange(_tokenSrc, nullptr));
  _tokenSrc = Zaziv::Core3D::CoreToken::Create({token});
  token = _tokenSrc->GetToken();
  try {
    // Without a steady frame in 1.5 seconds this ends in the timeout exception below, which drops
    // the show and leaves lastPosition and IsShown as they were.
    co_await BackgroundJobs::Wait(1.5f, true, token);
    // Catches a cancellation that came while the wait was finishing, so a hidden banner does not
    // reappear.
    token.ThrowIfCancelled();
  } catch (const Zaziv::Core3D::BackgroundJobTimeoutException&) {
    co_return rt::Log("[BannerAD]:短时间内未找到稳定帧，跳过banner广告。");
  } catch (const rt::OperationCanceledException&) {
    co_return rt::Log("[BannerAD]:Show Canceled");
  }
  lastPosition = position;
  // Must be noted before the suppression check: a show during suppression sends nothing to the
  // host, but leaves IsShown true, and the release then shows the banner at lastPosition.
  if (changeFlag) IsShown = true;
  if (IsSuppressed) co_return rt::Log("[BannerAD]:Show Suppressed");
  ShowPlacholder();
  RoutingProtocol::Invoke("kestrum://ad/showBanner");
  Ads::Analytics(Ads::AdType::Banner, otherInfo);
  rt::Log("[BannerAD]:Show Success");
}

void BannerAD::Hide(bool changeFlag) {
  // The pending show goes first, or it could put the banner back after the removal. The removal is
  // sent whether or not a banner is up.
  SafeDispose(std::exchange(_tokenSrc, nullptr));
  HidePlacholder();
  RoutingProtocol::Invoke("kestrum://ad/removeBanner");
  Zaziv::CrashReport::CrashReportHelper::PutUserData("BannerAD", "off");
  rt::Log("[BannerAD]:Hidden");
  if (changeFlag) IsShown = false;
}

void BannerAD::SuppressADFromShowing(bool enable) {
  // Setting the flag does not take down a banner that is already up; it stops shows that reach the
  // check in Show.
  IsSuppressed = enable;
  if (enable) return;
  rt::Log("[BannerAD]:Releasing suppress");
  // Both calls pass false, since the release only carries out the wish in IsShown. The show runs
  // through the switch, memory and frame checks again.
  if (IsShown)
    Show(lastPosition, false).Forget();
  else
    Hide(false);
}

void BannerAD::ShowPlacholder() {
  // In other builds the canvas is never made, and HidePlacholder then finds nothing to do.
  if (!DidavUrezi::IsDebugBuild() && !DidavUrezi::IsReleaseDebug()) return;
  InitCanvas();
  _canvas->SetActive(true);
}

void BannerAD::HidePlacholder() {
  if (_canvas) _canvas->SetActive(false);
}

void BannerAD::InitCanvas() {
  if (_canvas) return;
  _canvas = rt::New<rt::SceneObject>("__Bannder_AD_Placholder__");
  rt::KeepForApp(_canvas);
  _canvas->AddComponent<rt::Canvas>()->SetSortingOrder(960);
  auto scaler = _canvas->AddComponent<rt::CanvasScaler>();
  scaler->SetScaleMode(rt::ScaleMode::ScaleWithScreenSize);
  scaler->SetReferenceResolution({1920, 1080});
  scaler->SetMatchWidthOrHeight(1);
  // Both anchors are the same point, so the size delta is the full size, 800 by 125. The text's
  // anchors span its parent, and a zero delta makes it fill the image.
  auto image = AddElement<rt::UIImage>("Image", _canvas->GetTransform(), {0.5f, 1}, {0.5f, 1}, {800, 125});
  auto text = AddElement<rt::Text>("Text", image->GetTransform(), {0, 0}, {1, 1}, {});
  text->SetText("【假  广  告】【假  广  告】");
  text->SetFontStyle(rt::FontStyle::Bold);
  text->SetAlignment(rt::TextAnchor::MiddleCenter);
  text->SetFontSize(40);
  text->SetColor(rt::Color::Black());
  text->SetWrapsLines(false);
}

// Sends no route; ClearEverything tells the host itself. The canvas is kept for the app, so it has
// to be destroyed explicitly.
void BannerAD::Destory() {
  SafeDispose(std::exchange(_tokenSrc, nullptr));
  if (auto canvas = std::exchange(_canvas, nullptr)) canvas->DestroyImmediate();
}

rt::Ref<InsertAD> InsertAD::GetInstance() { return GetOrMake(instances.insert); }
rt::Ref<NativeAD> NativeAD::GetInstance() { return GetOrMake(instances.native); }

// Memory is tested first, so the host is not asked when the advert would be refused anyway. The
// preview and the master switch are left to Show.
bool InsertAD::IsAbleToShow() const {
  return !IsMemoryShort(supressMemoryValue, "InsertAD.IsAbleToShow Suppressed") &&
         AskHost("kestrum://ad/isInterstitialLoad");
}

void InsertAD::Show(bool withLoading, const AdInfo& otherInfo) const {
  if (!AreAdsWanted() || IsMemoryShort(supressMemoryValue, "InsertAD.ShouldSuppressAd True")) return;
  // Elsewhere `withLoading` has no effect: ShowOld sends false.
  if (!rt::BuildConstants::Get().isAndroid) return ShowOld(otherInfo);
  RoutingProtocol::Invoke("kestrum://ad/showInterstitial", {{"isLoading", withLoading}});
  Ads::Analytics(Ads::AdType::Insert, otherInfo);
  rt::Log("InsertAD.ShowWithLoading");
}

// Relies on Show for the preview, switch and memory checks. The editor skips the route but still
// records the event.
void InsertAD::ShowOld(const AdInfo& otherInfo) const {
  if (!IsEditor()) RoutingProtocol::Invoke("kestrum://ad/showInterstitial", {{"isLoading", false}});
  Ads::Analytics(Ads::AdType::Insert, otherInfo);
  rt::Log("InsertAD.Show");
}

void InsertAD::ShowAsync(bool withLoading, rt::CancelToken token, AdInfo otherInfo, float waitTime) {
  WaitAndShow(withLoading, std::move(token), std::move(otherInfo), waitTime).Forget();
}

// The parameters are taken by value because the coroutine goes on after ShowAsync has returned.
rt::Task<> InsertAD::WaitAndShow(bool withLoading, rt::CancelToken token, AdInfo otherInfo, float waitTime) {
  try {
    co_await BackgroundJobs::Wait(waitTime, token);
  } catch (const rt::OperationCanceledException&) {
    co_return;
  }
  // Show makes its checks now, so the switch and free memory count as they are after the wait, not
  // when it was requested.
  if (!token.IsCancelled()) Show(withLoading, otherInfo);
}

// Both host messages end in NativeCallback. The handlers hold weak references, so registering them
// does not keep this object alive.
RewardVideo::RewardVideo() {
  NativeCallbackInterface::SetNativeHandler("REWARD_INCENTIVE_VIDEO_BACK",
                                            {rt::WeakRef(this), &RewardVideo::OnRewardIncentiveVideoBack});
  NativeCallbackInterface::SetNativeHandler("REWARD_CALLBACK_CLOSE_NAME",
                                            {rt::WeakRef(this), &RewardVideo::OnRewardCallbackCloseName});
}

// The host alone decides outside preview and editor; ADController's switch is not consulted.
bool RewardVideo::IsEnabled() const {
  return !DidavUrezi::IsPreview && !IsEditor() && AskHost("kestrum://business/isInspireOpen");
}

bool RewardVideo::IsVideoADLoaded(const std::string& sceneId) const {
  return !IsEditor() && !IsMemoryShort(supressMemoryValue, "RewardVideo.ShouldSuppressAd True") &&
         AskHost("kestrum://business/isPlayInspireVideo", {{"sceneid", sceneId}});
}

void RewardVideo::ShowVideoAD(const std::string&, rt::Action<bool> rewardCallback, rt::Action<> onCloseCallback,
                              const AdInfo& otherInfo, bool openNetworkValidation, bool openTrafficValidation) {
  if (DidavUrezi::IsPreview || IsEditor()) return;
  if (IsMemoryShort(supressMemoryValue, "RewardVideo.ShowVideoAD Suppressed")) {
    // Callbacks stored for an earlier video stay untouched here, and onCloseCallback is not
    // called.
    if (rewardCallback) rewardCallback(false);
    return;
  }
  // Stored before the host is asked, so that a result finds them however early it comes. They
  // replace those of an earlier video.
  OnRewardCallback = std::move(rewardCallback);
  OnCloseCallback = std::move(onCloseCallback);
  const auto answer = RoutingProtocol::Invoke(
      "kestrum://business/showInspireVideo",
      {{"isOpenNetworkValidation", openNetworkValidation}, {"isOpenTrafficValidation", openTrafficValidation}});
  if (answer.success) return Ads::Analytics(Ads::AdType::Reward, otherInfo);
  // The host is not going to tell of its end.
  OnCloseCallback = nullptr;
  // This refusal is not counted in callBackNum, which counts results from the host.
  if (auto onReward = std::exchange(OnRewardCallback, nullptr)) onReward(false);
}

void RewardVideo::ReportAdAllow(const std::string&) const {
  if (!DidavUrezi::IsPreview && !IsEditor()) RoutingProtocol::Invoke("kestrum://business/allowInspireVideo");
}

void RewardVideo::ReportAdRejected(const std::string&) const {
  if (!DidavUrezi::IsPreview && !IsEditor()) RoutingProtocol::Invoke("kestrum://business/rejectedInspireVideo");
}

// A callback is dropped before it is called, since it may start the next video.
void RewardVideo::NativeCallback(const std::string& payload) {
  rt::Log("激励视频回调：" + payload);
  // Asks the host anew on each message, so the record tells whether a video is ready now, not
  // whether the last one was.
  Analytics::GetZephraV2()->Record("NIMBOAdInfo001", "", "触发激励广告播放后", "",
                                   IsVideoADLoaded("") ? "准备好" : "未准备好");
  // Close and result use separate callbacks, so they may come in either order. "1" gives true and
  // any other result false; a repeated result finds no callback and is neither delivered nor
  // counted.
  if (payload == "callback") {
    if (auto onClose = std::exchange(OnCloseCallback, nullptr)) onClose();
  } else if (auto onReward = std::exchange(OnRewardCallback, nullptr)) {
    ++callBackNum;
    onReward(payload == SUCCESS);
  }
}

// Messages that arrive afterwards are still logged and recorded, but call nothing.
void RewardVideo::Clear() {
  OnRewardCallback = nullptr;
  OnCloseCallback = nullptr;
}

rt::Ref<ADController> Ads::GetController() { return GetOrMake(instances.controller); }
rt::Ref<BannerAD> Ads::GetBannerAD() { return GetOrMake(instances.banner); }
rt::Ref<RewardVideo> Ads::GetRewardVideo() { return GetOrMake(instances.rewardVideo); }

// Without an active scene the name is sent empty, and a missing otherInfo becomes an empty box, so
// the record has the same keys each time.
void Ads::Analytics(AdType type, const AdInfo& otherInfo) {
  const auto scene = rt::SceneManager::GetActiveScene();
  const rt::OrderedMap<std::string, rt::Box> record = {
      {"adType", std::string(rt::EnumName(type))}, {"scene", scene ? scene->GetName() : ""},
      {"subAppId", SubAppInfo::CurrentSubAppId},   {"subAppVer", SubAppInfo::CurrentSubAppVersion},
      {"ver", rt::Application::Get().version},     {"lang", SubAppInfo::Language},
      {"region", SubAppInfo::GetRegion()},         {"otherInfo", otherInfo ? rt::Box(*otherInfo) : rt::Box()}};
  Product::Analytics::GetQastel()->Record("NIMBO_AD_INFO", record);
}

// A new controller starts switched on with an empty sub-app list. The interstitial objects stay,
// and with them their memory floor.
void Ads::ClearEverything() {
  instances.controller = nullptr;
  instances.rewardVideo = nullptr;
  if (auto banner = std::exchange(instances.banner, nullptr)) banner->Destory();
  // Sent even when no banner object existed, so the host's side is cleared too.
  RoutingProtocol::Invoke("kestrum://ad/removeBanner");
}

RT_CLASS(ADController);
RT_CLASS(BannerAD);
RT_CLASS(InsertAD);
RT_CLASS(NativeAD);
RT_CLASS(RewardVideo);

}  // namespace Kestrum::Nimbo::Product
