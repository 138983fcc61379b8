#pragma once
#include <optional>
#include <set>

#include "engine/core/Enum.h"
#include "engine/tasks/CancelToken.h"
#include "engine/tasks/Task.h"

namespace rt {
class SceneObject;
}

// Adverts that the host app shows. We only decide when one may be asked for: never while memory is short, and banners
// and interstitials neither in a preview nor while the master switch is off. Main thread only.
//
//   Ads::GetBannerAD()->Show();
//   Ads::GetRewardVideo()->ShowVideoAD("shop", {this, &Shop::OnReward}, {});
namespace Kestrum::Nimbo::Product {

// A text of the caller's for the analytics.
using AdInfo = std::optional<std::string>;

enum class ADPosition : int32_t { NONE, TOP_LEFT, TOP_CENTER, TOP_RIGHT, BOTTOM_LEFT, BOTTOM_CENTER, BOTTOM_RIGHT };
RT_ENUM(ADPosition, NONE, TOP_LEFT, TOP_CENTER, TOP_RIGHT, BOTTOM_LEFT, BOTTOM_CENTER, BOTTOM_RIGHT)

// The master switch, and the list of sub-apps that have no adverts.
class ADController : public rt::Object {
  RT_OBJECT(ADController)
  bool IsEnabled() const { return _isEnabled; }
  // Switching off hides the banner; switching on shows nothing by itself.
  void SetIsEnabled(bool value);
  void InitDisableAD(const std::vector<std::string>& ids) { _subAppIds = {ids.begin(), ids.end()}; }
  bool IsEnableAD(const std::string& appId) const { return !_subAppIds.contains(appId); }

 private:
  bool _isEnabled = true;
  std::set<std::string> _subAppIds;
};

// A banner comes in the next frame that has time to spare, and not at all when none has within a second and a half.
// It stays when one game leads to another, until somebody hides it or the engine is cleaned up.
class BannerAD : public rt::Object {
  RT_OBJECT(BannerAD)
  BannerAD();
  ~BannerAD() override;
  int32_t supressMemoryValue = 300;  // MB that must be exceeded by free memory
  bool IsShown = false;              // it is meant to be visible, be it suppressed or not
  bool IsSuppressed = false;

  // Ends a show that still waits. Without `changeFlag` it leaves IsShown as it is.
  rt::Task<> Show(ADPosition position, bool changeFlag, rt::CancelToken token = {}, AdInfo otherInfo = {});
  void Show(ADPosition position = ADPosition::TOP_CENTER) { Show(position, true).Forget(); }
  void Show(AdInfo otherInfo, ADPosition position = ADPosition::TOP_CENTER) {
    Show(position, true, {}, std::move(otherInfo)).Forget();
  }
  rt::Task<> ShowAsync(rt::CancelToken token, ADPosition position = ADPosition::TOP_CENTER) {
    return Show(position, true, std::move(token));
  }
  rt::Task<> ShowAsync(rt::CancelToken token, AdInfo otherInfo, ADPosition position = ADPosition::TOP_CENTER) {
    return Show(position, true, std::move(token), std::move(otherInfo));
  }
  void Hide(bool changeFlag = true);
  // Holds shows back, or lets the banner be what it was meant to be meanwhile.
  void SuppressADFromShowing(bool enable);

  // Builds for developers mark the banner's place on the screen.
  void ShowPlacholder();
  void HidePlacholder();
  void InitCanvas();
  // Takes the mark away for good, and ends a show that still waits.
  void Destory();

 private:
  ADPosition lastPosition = ADPosition::NONE;
  rt::Ref<rt::SceneObject> _canvas;
  rt::Ref<rt::CancelSource> _tokenSrc;
};

// An advert over the whole screen.
class InsertAD : public rt::Object {
  RT_OBJECT(InsertAD)
  static rt::Ref<InsertAD> GetInstance();
  int32_t supressMemoryValue = 300;

  // Tells whether the host app has one ready.
  bool IsAbleToShow() const;
  void Show(bool withLoading = false, const AdInfo& otherInfo = {}) const;
  // These show it in the next frame that has time to spare, after `waitTime` seconds at the latest.
  void ShowAsync(bool withLoading, rt::CancelToken token, float waitTime = 1.5f) {
    ShowAsync(withLoading, std::move(token), std::nullopt, waitTime);
  }
  void ShowAsync(bool withLoading, rt::CancelToken token, AdInfo otherInfo, float waitTime = 1.5f);
  void ShowOld(const AdInfo& otherInfo) const;

 private:
  rt::Task<> WaitAndShow(bool withLoading, rt::CancelToken token, AdInfo otherInfo, float waitTime);
};

// The older name for an interstitial.
class NativeAD : public rt::Object {
  RT_OBJECT(NativeAD)
  static rt::Ref<NativeAD> GetInstance();
  void Show() const { InsertAD::GetInstance()->Show(); }
};

// A video that earns the child something when it is watched to its end.
class RewardVideo : public rt::Object {
  RT_OBJECT(RewardVideo)
  static constexpr const char* SUCCESS = "1";
  static inline int32_t callBackNum = 0;  // results that were delivered
  RewardVideo();
  int32_t supressMemoryValue = 300;

  bool IsEnabled() const;
  bool IsVideoADLoaded(const std::string& sceneId) const;
  // Each callback is called once at most. Short of memory, the first gets false at once; in a preview neither is
  // called.
  void ShowVideoAD(const std::string& sceneId, rt::Action<bool> rewardCallback, rt::Action<> onCloseCallback,
                   bool openNetworkValidation = true, bool openTrafficValidation = true) {
    ShowVideoAD(sceneId, std::move(rewardCallback), std::move(onCloseCallback), AdInfo(), openNetworkValidation,
                openTrafficValidation);
  }
  void ShowVideoAD(const std::string& sceneId, rt::Action<bool> rewardCallback, rt::Action<> onCloseCallback,
                   const AdInfo& otherInfo, bool openNetworkValidation = true, bool openTrafficValidation = true);
  // Keeps a literal text from being taken for the truth value above.
  void ShowVideoAD(const std::string& sceneId, rt::Action<bool> rewardCallback, rt::Action<> onCloseCallback,
                   const char* otherInfo, bool openNetworkValidation = true, bool openTrafficValidation = true) {
    ShowVideoAD(sceneId, std::move(rewardCallback), std::move(onCloseCallback), AdInfo(otherInfo),
                openNetworkValidation, openTrafficValidation);
  }
  void ReportAdAllow(const std::string& sceneId) const;
  void ReportAdRejected(const std::string& sceneId) const;
  // Takes the host app's word: "callback" when the video was closed, else its result.
  void NativeCallback(const std::string& payload);
  void OnRewardIncentiveVideoBack(const std::string& payload) { NativeCallback(payload); }
  void OnRewardCallbackCloseName(const std::string&) { NativeCallback("callback"); }
  // Drops both callbacks.
  void Clear();

 private:
  rt::Action<bool> OnRewardCallback;
  rt::Action<> OnCloseCallback;
};

class Ads {
 public:
  enum class AdType : int32_t { Banner = 0, Insert = 1, Reward = 2 };
  RT_NESTED_ENUM(AdType, Banner, Insert, Reward)

  static rt::Ref<ADController> GetController();
  static rt::Ref<BannerAD> GetBannerAD();
  static rt::Ref<RewardVideo> GetRewardVideo();
  static rt::Ref<InsertAD> GetInsertAD() { return InsertAD::GetInstance(); }
  static rt::Ref<NativeAD> GetNativeAD() { return NativeAD::GetInstance(); }
  // Records that the host app was asked for an advert.
  static void Analytics(AdType type, const AdInfo& otherInfo);
  // Part of the engine's cleaning: no banner is left over for the next start.
  static void ClearEverything();
};

}  // namespace Kestrum::Nimbo::Product
