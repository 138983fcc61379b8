#pragma once
#include "engine/animation/Animator.h"
#include "engine/audio/AudioSource.h"
#include "engine/graphics/Texture2D.h"
#include "engine/render/SpriteRenderer.h"
#include "engine/scene/Behaviour.h"

namespace rt {
class Text;
}

// The scene "ScienceOpen", which introduces a game by its title before the game's own scene is entered.
namespace Kestrum::Modules::Science {

// How far the screen reaches beyond the design of 1068 x 600 pixels, in units.
struct UIUtil {
  // These two return the size of the main camera's view.
  static float GetScreenHeight();
  static float getScreenWidth();
  // Returns what a wider screen has more on each side, or 0.
  static float GetXOffset();
  // Returns what a higher screen has more above and below, or 0.
  static float GetYOffset();
  // Returns the screen's width over its height, as a share of the design's.
  static float GetRelativeAspect();
};

// Slides the lines in, which are its children.
class LineView : public rt::Behaviour {
  RT_OBJECT(LineView)
  void PlayStartAnim();
};

// Shows the title as a picture or a text, and speaks it.
class OpenLayer : public rt::Behaviour {
  RT_OBJECT(OpenLayer)
  using PlayOpenAnimCallback = rt::Action<>;
  static constexpr const char* SPACE = "\u00A0";  // where lines of the title are not broken

  rt::Ref<rt::Transform> transTip;  // for one game alone, see Init
  rt::Ref<rt::Animator> animatorCroakle;
  rt::Ref<LineView> lineView;
  rt::Ref<rt::SpriteRenderer> rendererTitle;
  rt::Ref<rt::Text> textTitle;
  rt::Ref<rt::AudioSource> audioSource, sourceEffect;  // for the title and for effects
  rt::Ref<rt::AudioClip> acShowTitle, acShowLine;
  rt::Ref<rt::SceneObject> objTitilEff;

  // Prepares the title. The tip is shown in the game that the property "application.scienceTipSubApp" of the 2D
  // configuration names.
  void Init();
  // Calls back once, when the title was spoken.
  void PlayOpenAnim(PlayOpenAnimCallback callback);

 protected:
  void OnFrame() override;
  void OnDestroyed() override;

 private:
  void LoadLocalImage(const std::string& path);
  void ShowText(const std::string& title, const std::string& language);
  void ShowTitle();
  void OnTitleShown();
  rt::Task<> PlayAudio(std::string path);
  void CheckComplete();
  void Complete();

  rt::Ref<rt::Texture2D> textureTitle;
  PlayOpenAnimCallback cb;
  bool isChecking = false;  // completes when the title's sound has stopped
};

// Waits for the host's start message, plays the layer, and enters the game.
class OpenScene : public rt::Behaviour {
  RT_OBJECT(OpenScene)
  rt::Ref<OpenLayer> openLayer;

  void PlayOpenAnim();
  void PlayComplete();

 protected:
  void OnCreated() override;
  void OnStarted() override;

 private:
  void OnGameStarted(const std::string&) { PlayOpenAnim(); }
};

}  // namespace Kestrum::Modules::Science
