/*
 * Fits a rectangle of the user interface either to the safe area or to the whole canvas. The first
 * CheckScale chooses one of two strategies by the kind of game that is loaded, and later calls go
 * to the same one. Both look up the canvas scaler among the parents and do nothing until there is
 * one. The first strategy works in screen pixels, converts to canvas units and raises the change
 * event; the second computes the canvas size anew on each call and raises nothing.
 */
#include "games-2d/screens/SafeArea.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "engine/device/Screen.h"
#include "engine/ui/SafeArea.h"
#include "services-2d/app-data/Info.h"

namespace Kestrum::Modules::ScreenAdapter {

RT_CLASS(ISafeAreaContainer);
RT_CLASS(SafeAreaContainer, RT_BASES(BaseScreenAdapter), RT_FIELD(fitMode), RT_FIELD(testMode),
         RT_METHOD(OnHandleSafeAreaChange));

namespace {

using App::Info;

// Follows the safe area.
class SingleSafeAreaContainer : public rt::Object, public ISafeAreaContainer {
  RT_LOCAL_OBJECT(SingleSafeAreaContainer, ISafeAreaContainer)
  explicit SingleSafeAreaContainer(const rt::Ref<SafeAreaContainer>& owner) : _owner(owner), _fitMode(owner->fitMode) {}

  void MakeSafeArea(float width, float height) override {
    const auto owner = _owner.Lock();
    if (!_canvasScaler && owner) _canvasScaler = owner->GetComponentInParent<rt::CanvasScaler>();
    if (!_canvasScaler) return;
    if (_canvasScaler->GetScreenMatchMode() != rt::ScreenMatchMode::MatchWidthOrHeight)
      return rt::LogError("SafeAreaContainer仅支持MatchWidthOrHeight模式的Canvas", owner.Get());
    const bool isDefault = owner->testMode == SafeAreaContainer::EditorTestMode::框架默认;
    const rt::Rect safe = SafeAreaUtility::GetSafeArea(SafeAreaContainer::DISTANCE_TO_EDGE, isDefault);
    // The canvas may have got another scale since.
    const float scale = SafeAreaUtility::CalculateSale(_canvasScaler);
    if (rt::IsNear(safe, _lastSafeArea) && scale == _lastScale) return;
    rt::Rect area = safe;
    // Only the horizontal cut is kept here, and the height is the full one in whole pixels: a safe
    // area of {90, 40, 2100, 1000} with a height of 1080.6 becomes {90, 0, 2100, 1080}. The next
    // line does the same the other way round.
    if (_fitMode == SafeAreaContainer::FitMode::Width) area = {area.x, 0, area.width, std::trunc(height)};
    if (_fitMode == SafeAreaContainer::FitMode::Height) area = {0, area.y, std::trunc(width), area.height};
    area = SafeAreaUtility::ScaleSafeArea(area, _canvasScaler);
    rt::RectTransform& rect = rt::RectTransform::Of(*owner->GetSceneObject());
    // The position is that of the pivot, not of the corner: an area from 50 with a width of 1000
    // and a pivot of 0.5 gives 550.
    rt::PlaceInWholeUnits(rect, area.Min() + area.Size() * rect.GetPivot(), area.Size());
    // Both values are kept before the event is raised, so a handler that asks for the same layout
    // again returns early instead of raising it without end.
    _lastSafeArea = safe;
    _lastScale = scale;
    owner->OnHandleSafeAreaChange();
  }

 private:
  const rt::WeakRef<SafeAreaContainer> _owner;
  // This is copied when the strategy is made, so a later change of the owner's fitMode has no
  // effect, while its testMode is read on each call.
  const SafeAreaContainer::FitMode _fitMode;
  rt::Ref<rt::CanvasScaler> _canvasScaler;
  rt::Rect _lastSafeArea;
  float _lastScale = 0;
};

// Fills the canvas.
class ScienceSafeAreaContainer : public rt::Object, public ISafeAreaContainer {
  RT_LOCAL_OBJECT(ScienceSafeAreaContainer, ISafeAreaContainer)
  explicit ScienceSafeAreaContainer(const rt::Ref<SafeAreaContainer>& owner) : _owner(owner) {}

  void MakeSafeArea(float, float) override {
    const auto owner = _owner.Lock();
    if (!_canvasScaler && owner) _canvasScaler = owner->GetComponentInParent<rt::CanvasScaler>();
    if (!_canvasScaler) return;
    rt::Vector2 size = _canvasScaler->GetReferenceResolution();
    const float width = float(rt::Screen::Get().width), height = float(rt::Screen::Get().height);
    // Any value other than exactly 1 counts as matching the width.
    const bool isHeightMatched = _canvasScaler->GetMatchWidthOrHeight() == 1;
    rt::Log(std::string("===SafeAreaContainer MakeSafeAreaLikeCocos:适配") + (isHeightMatched ? "高" : "宽"));
    // The matched side keeps its reference length and the other follows the screen. With a
    // reference of 1068 x 600 on a screen of 2400 x 1200, matching the height gives 1200 x 600,
    // and matching the width gives 1068 x 534.
    if (isHeightMatched)
      size.x = width / (height / size.y);
    else
      size.y = height / (width / size.x);
    rt::RectTransform& rect = rt::RectTransform::Of(*owner->GetSceneObject());
    rt::PlaceInWholeUnits(rect, size * 0.5f, size);
    rt::Log(rt::Format("===SafeAreaContainer MakeSafeAreaLikeCocos 999 :{0} = {1} = 0", rect.GetAnchoredPosition(),
                       rect.GetSizeDelta()));
  }

 private:
  const rt::WeakRef<SafeAreaContainer> _owner;
  rt::Ref<rt::CanvasScaler> _canvasScaler;
};

}  // namespace

rt::Rect SafeAreaUtility::GetSafeArea(float distanceToEdge, bool isDefaultMode) {
  return isDefaultMode ? rt::CutSides(Info::GetScreenSize(), {1068, 600}, distanceToEdge)
                       : rt::Screen::Get().GetSafeArea();
}

rt::Rect SafeAreaUtility::ScaleSafeArea(rt::Rect safeArea, const rt::Ref<rt::CanvasScaler>& canvasScaler) {
  const float scale = CalculateSale(canvasScaler);
  // Dividing by the scale turns screen pixels into canvas units: at a scale of 2, a width of 2100
  // becomes 1050.
  return {safeArea.x / scale, safeArea.y / scale, safeArea.width / scale, safeArea.height / scale};
}

float SafeAreaUtility::CalculateSale(const rt::Ref<rt::CanvasScaler>& canvasScaler) {
  return canvasScaler->CalculateScale(Info::GetScreenSize());
}

void SafeAreaContainer::Initialize() {
  // The choice is made once, so the game's data must be there before the first CheckScale. Without
  // data the safe area is followed, and data that comes later does not change that.
  if (_safeAreaContainer) return;
  const auto& game = Info::LoadGameData;
  const std::string vyr = App::EGraftTypeExtensions::ToStringFast(App::EGraftType::Vyr);
  if (game && game->graftType == vyr)
    _safeAreaContainer = rt::New<ScienceSafeAreaContainer>(this);
  else
    _safeAreaContainer = rt::New<SingleSafeAreaContainer>(this);
}

void SafeAreaContainer::CheckScale(float width, float height) {
  Initialize();
  _safeAreaContainer->MakeSafeArea(width, height);
}

void SafeAreaContainer::OnHandleSafeAreaChange() {
  // A handler may let go of the last other reference to this container, so one is held until all
  // handlers have run.
  const rt::Ref self(this);
  OnSafeAreaChange.Raise();
}

}  // namespace Kestrum::Modules::ScreenAdapter
