#pragma once
#include "engine/scene/Behaviour.h"
#include "engine/ui/UIImage.h"
#include "scene-tools/coding-tools/EaseSetting.h"

namespace Kestrum::Brio::Lib {

// Closes the screen with a shrinking hole, and opens it with a growing one. Its one object is made when it is needed,
// survives scene loads, and goes when an opening ends. A callback is called once its phase is over, and may begin the
// next.
//
//   SceneTrans::Shrink([] { ShowNextPage();  SceneTrans::Expand(); });
class SceneTrans : public rt::Behaviour {
  RT_OBJECT(SceneTrans)
  using EaseSetting = CodingTools::EaseSetting;

  // What new options begin with.
  static rt::Color defaultMaskColor;
  static rt::Ref<rt::Texture> defaultMaskTex;
  static EaseSetting defaultShrinkEase, defaultExpandEase;
  static float defaultInitialScale;

  // A colour without alpha and a missing texture leave the mask as it is. Positions are pixels of the screen; without
  // one the hole is in the middle.
  struct Options {
    rt::Color maskColor = defaultMaskColor;
    rt::Ref<rt::Texture> maskTex = defaultMaskTex;
    float initialScale = defaultInitialScale;  // of the open hole
    rt::Action<> onExpandComplete;
    EaseSetting shrinkEase = defaultShrinkEase, expandEase = defaultExpandEase;
    std::optional<rt::Vector2> shrinkScreenPosition, expandScreenPosition;
  };
  struct ExpandOptions {
    rt::Color maskColor{0, 0, 0, 0};
    rt::Ref<rt::Texture> maskTex = defaultMaskTex;
    EaseSetting expandEase = defaultExpandEase;
    std::optional<rt::Vector2> expandScreenPosition;
  };

  // While a phase runs these two do nothing, unless they overwrite it. The hole goes on from where it stands.
  // A close of no time takes half a second; an automatic opening takes 0.8 of the close's time. The transition keeps
  // the caller's options, not a copy.
  static void Shrink(rt::Action<> onShrinkComplete = {}, bool overwriteAction = false, float transitionTime = 0.5f,
                     bool autoExpand = false, std::shared_ptr<Options> options = nullptr);
  static void Expand(bool overwriteAction = false, float transitionTime = 0.5f, rt::Action<> onComplete = {},
                     const std::optional<ExpandOptions>& options = std::nullopt);
  // Moves the hole of the running phase.
  static void SetMaskCenter(rt::Vector2 screenPosition);
  // Takes the transition away at once, without callbacks.
  static void Kill();
  static bool IsRuning();

  // Returns the instance; one that has to be made for this has no mask to show.
  static rt::Ref<SceneTrans> GetIns();
  bool IsRunning() const { return _isRunning; }

 protected:
  void OnCreated() override;
  void OnStarted() override { Refresh(false); }
  void OnFrame() override { Step(); }
  void OnDestroyed() override;

 private:
  enum class Mode { Shrink, Expand };
  static rt::Ref<SceneTrans> GetOrMake();
  void Dress(rt::Color color, const rt::Ref<rt::Texture>& texture);
  void Begin(Mode mode, float seconds);
  void Step();
  void EndShrink();
  void EndExpand();
  // Returns the screen position that the options have for the hole of this phase.
  std::optional<rt::Vector2>& GetPlace();
  void Refresh(bool force);
  rt::Vector2 FindCenter(const std::optional<rt::Vector2>& screenPosition) const;
  void ShowScale(float scale);
  void ShowCenter(rt::Vector2 center);

  rt::Ref<rt::UIImage> maskImg;
  rt::Ref<rt::Material> maskMat;
  float currentTransitTime = 0, targetTransitTime = 0;
  Mode currentTransitMode = Mode::Shrink;  // the latest one; it has come so far
  bool _isRunning = false;
  std::shared_ptr<Options> options = std::make_shared<Options>();
  bool autoExpand = false;
  rt::Action<> onShrinkComplete, onExpandComplete;
  rt::Vector2 cachedCanvasSize;
};

}  // namespace Kestrum::Brio::Lib
