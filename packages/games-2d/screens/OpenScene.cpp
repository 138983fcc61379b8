/*
 * Introduces a game by its title and then loads the scene that the game starts in. OpenScene
 * prepares the layer when it is created and plays it when the start message arrives. Within the
 * layer, each step hands on to the next through a delayed call, a finished tween or an awaited
 * request: first the lines, then the title, then its sound, and at last the callback that brings
 * control back to OpenScene. Init has to come before PlayOpenAnim, because the later steps read
 * from the scene objects which kind of title was prepared. A failed picture or sound is logged or
 * passed over, and the chain goes on.
 */
#include "engine/animation/Animator.h"
#include "engine/audio/AudioSource.h"
#include "engine/audio/DownloadAudioClip.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Text.h"
#include "engine/files/File.h"
#include "engine/fonts/TextSettings.h"
#include "engine/graphics/Texture2D.h"
#include "engine/math/Random.h"
#include "engine/net/WebRequest.h"
#include "engine/render/SpriteRenderer.h"
#include "engine/scene/Behaviour.h"
#include "engine/tasks/Delay.h"
#include "engine/tween/Tweens.h"
#include "engine/ui/Text.h"
#include "foundation/union/DidavUrezi.h"
#include "games-2d/boot/SubManager.h"
#include "games-2d/screens/UIUtil.h"
#include "games-2d/sub-app-layer/SubAppInfo.h"
#include "services-2d/app-data/AppConfig.h"
#include "services-2d/assets/AddressablesManager.h"

// The scene "ScienceOpen", which introduces a game by its title before the game's own scene is entered.
namespace Kestrum::Modules::Science {
namespace {

using rt::Ease;
using rt::Tweens;

constexpr const char* kFonts = "Assets/MainGame/Component/Core/Art/Font/";

// Hides it until it is scaled and faded in.
template <class T>
void Hide(const rt::Ref<T>& part) {
  part->GetTransform()->SetLocalScale({});
  part->GetSceneObject()->SetActive(true);
}

void PlayOnce(const rt::Ref<rt::AudioSource>& source, const rt::Ref<rt::AudioClip>& clip) {
  if (source && clip) source->PlayOneShot(clip);
}

// The scene's name is taken by value, because the coroutine still needs it for the message after
// the load has been awaited.
rt::Task<> EnterGame(std::string scene) {
  const auto gameExit = Zaziv::DidavUrezi::GetGameExitToken();
  // A load that fails while the game is being left is not reported as a failed switch.
  if (co_await SubAppSys::SubAppInfo::LoadScene(scene) || gameExit.IsCancelled()) co_return;
  SubAppSys::SubAppInfo::FailSwitch(
      std::make_exception_ptr(rt::InvalidOperationException("cannot enter the scene " + scene)));
}

}  // namespace

// Slides the lines in, which are its children.
class LineView : public rt::Behaviour {
  RT_OBJECT(LineView)
  void PlayStartAnim() {
    GetSceneObject()->SetActive(true);
    for (int i = 0; i < GetTransform()->GetChildCount(); ++i) {
      const auto& line = GetTransform()->GetChild(i);
      const rt::Vector3 start = line->GetLocalPosition();
      // The cast comes before the division, which would otherwise drop the fraction: 12 gives 1.2
      // seconds, not 1. Each line draws its own time, so they do not move in step.
      const float seconds = float(rt::Random::Range(10, 14)) / 10;
      // The goal is counted from where the line stands now, so a line at (100, 50) ends at (124,
      // 74). Its depth becomes 0.
      Tweens::LocalMove(line, {start.x + 24, start.y + 24, 0}, seconds)->SetEase(Ease::OutSine);
    }
  }
};
RT_CLASS(LineView, RT_BASES(rt::Behaviour));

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
  // OnFrame watches only audioSource, so an effect that is still sounding does not hold up the
  // end.
  rt::Ref<rt::AudioSource> audioSource, sourceEffect;  // for the title and for effects
  rt::Ref<rt::AudioClip> acShowTitle, acShowLine;
  rt::Ref<rt::SceneObject> objTitilEff;

  // Prepares the title. The tip is shown in the game that the property "application.scienceTipSubApp" of the 2D
  // configuration names.
  void Init() {
    const auto game = App::SubManager::GetInstance();
    if (animatorCroakle) animatorCroakle->SetEnabled(false);
    // An empty image path chooses the text. Just one of the two objects is made active, and
    // ShowTitle later goes by that.
    const bool isText = game->titleImagePath.empty();
    if (rendererTitle) rendererTitle->GetSceneObject()->SetActive(!isText);
    if (textTitle) textTitle->GetSceneObject()->SetActive(isText);
    if (isText && textTitle) ShowText(game->title, game->language);
    if (!isText && rendererTitle) {
      Hide(rendererTitle);
      rendererTitle->color = {1, 1, 1, 0};
      LoadLocalImage(game->titleImagePath);
    }

    if (!transTip) return;
    const std::string tipped = App::AppConfig::GetApp()->GetString("scienceTipSubApp", "");
    // Without the test for an empty property, a game whose name is empty would match it.
    const bool hasTip = !tipped.empty() && tipped == game->curSubName;
    transTip->GetSceneObject()->SetActive(hasTip);
    // With both offsets at 0 the tip stands at (3.15, -1.5). Offsets of 1 each move it to (3.85,
    // -2.5), so it follows the edges of a larger view.
    if (hasTip) transTip->SetLocalPosition({UIUtil::GetXOffset() * 0.7f + 3.15f, -1.5f - UIUtil::GetYOffset(), 0});
  }

  // Calls back once, when the title was spoken.
  void PlayOpenAnim(PlayOpenAnimCallback callback) {
    cb = std::move(callback);
    if (lineView) lineView->PlayStartAnim();
    PlayOnce(sourceEffect, acShowLine);
    Tweens::DelayedCall(0.5f, {rt::WeakRef(this), &OpenLayer::ShowTitle}, false)->SetTarget(this);
  }

 private:
  void OnFrame() override {
    // Nothing is watched until CheckComplete sets the flag. From then on the first frame in which
    // the title's source is silent, or in which there is no source, ends the layer.
    if (!isChecking || (audioSource && audioSource->IsPlaying())) return;
    isChecking = false;
    rt::Log("PlayAudioComplete 111");
    Complete();
  }

  void OnDestroyed() override {
    // A layer that is destroyed early must not call back any more, or the game would be entered
    // from a scene that is gone.
    cb = nullptr;
    if (audioSource) audioSource->Stop();
    rt::Destroy(textureTitle);
  }

  // When the file is missing, cannot be decoded or throws, the sprite stays as it was and the
  // opening still runs.
  void LoadLocalImage(const std::string& path) {
    try {
      if (!rt::File::Exists(path)) return;
      const auto texture = rt::New<rt::Texture2D>(50, 50);
      texture->SetName(path);
      if (!texture->LoadImage(rt::File::ReadAllBytes(path))) return;
      // The layer owns the texture made here. It destroys the one before on a new load, and the
      // last one in OnDestroyed.
      rt::Destroy(std::exchange(textureTitle, texture));
      rendererTitle->sprite = rt::New<rt::Sprite>(texture, rt::Rect(), rt::Vector2{0.5f, 0.5f});
    } catch (const rt::Exception& error) {
      rt::Log("=== LoadLocalImage err:" + error.GetMessage());
    }
  }

  void ShowText(const std::string& title, const std::string& language) {
    Hide(textTitle);
    textTitle->SetAlpha(0);
    // No-break spaces keep the title on one line, so that ShowTitle can measure its whole width.
    // Arabic is shaped instead, and its spaces are not replaced here.
    textTitle->SetText(language == "ar" ? rt::ShapeArabic(title) : rt::Replace(title, " ", SPACE));
    const char* file = language == "th"   ? "TH/NotoSansThai-Regular.ttf"
                       : language == "ar" ? "AR/NotoSansArabic-Regular.ttf"
                                          : nullptr;
    // Other languages keep the font that the text already has, and so do these two if theirs
    // cannot be loaded.
    if (!file) return;
    const auto font = Addressable::AddressablesManager::LoadAsset(std::string(kFonts) + file, rt::Font::StaticType());
    if (font) textTitle->SetFont(rt::Cast<rt::Font>(font));
  }

  void ShowTitle() {
    const bool isPicture = rendererTitle && rendererTitle->GetSceneObject()->GetActiveSelf();
    PlayOnce(sourceEffect, acShowTitle);
    const rt::Ref<rt::Transform> title = isPicture   ? rendererTitle->GetTransform()
                                         : textTitle ? textTitle->GetTransform()
                                                     : nullptr;
    // With neither a picture nor a text there is nothing to animate, but the sound and the
    // callback must still follow.
    if (!title) return OnTitleShown();
    // One that is too long for a line is broken between its words.
    if (!isPicture && textTitle->GetPreferredWidth() > textTitle->GetTransform()->AsRect()->GetSize().x)
      textTitle->SetText(rt::Replace(textTitle->GetText(), SPACE, " "));
    // This is the scale at which the title comes to rest. It first overshoots by half: a picture
    // grows to 2.025 and settles at 1.35, a text grows to 0.75 and settles at 0.5.
    const float size = isPicture ? 1.35f : 0.5f;
    (isPicture ? Tweens::Fade(rendererTitle, 1, 0.3f) : Tweens::Fade(rt::Ref<rt::Graphic>(textTitle), 1, 0.3f))
        ->SetEase(Ease::OutSine);
    auto scale = [&](float to, float seconds) {
      const auto tween = Tweens::Scale(title, rt::Vector3::One() * to, seconds);
      tween->SetEase(Ease::OutSine);
      return tween;
    };
    // The two steps take 0.2 and 0.1 seconds, as long together as the fade that runs beside them,
    // so the title is fully visible when OnTitleShown is called.
    const auto steps = Tweens::Sequence();
    steps->Append(scale(1.5f * size, 0.2f))->Append(scale(size, 0.1f));
    steps->OnComplete({rt::WeakRef(this), &OpenLayer::OnTitleShown});
  }

  // ---- Its sound

  void OnTitleShown() {
    if (objTitilEff) objTitilEff->SetActive(true);
    if (animatorCroakle) animatorCroakle->SetEnabled(true);
    const std::string path = App::SubManager::titleAudioPath;
    if (!path.empty() && rt::File::Exists(path)) return PlayAudio(path).Forget();
    rt::Log("=== OpenLayer Enter: no file" + path);
    // Without a sound the title stays for three seconds. Complete is then called directly, as
    // there is no playback to watch.
    Tweens::DelayedCall(3, {rt::WeakRef(this), &OpenLayer::Complete}, false)->SetTarget(this);
  }

  rt::Task<> PlayAudio(std::string path) {
    const auto handler = rt::New<rt::DownloadAudioClip>();
    const auto request = rt::New<rt::WebRequest>("file://" + path, "GET", handler);
    co_await request->Send();
    // The layer may have been destroyed while the request was under way, so its members are not
    // touched before this test.
    if (IsDestroyed()) co_return;
    // This short wait holds when the request fails or the clip throws before its length is read.
    // CheckComplete is reached in those cases too, so the child is not left on the title.
    float seconds = 0.3f;
    if (request->GetResult() != rt::WebResult::Success) {
      rt::LogError("PlayAudio err:" + request->GetError(), this);
    } else {
      try {
        const auto clip = handler->GetClip();
        audioSource->SetClip(clip);
        audioSource->Play();
        rt::Log("play 333:" + rt::ToText(clip->GetLength(), ""));
        seconds = clip->GetLength();
      } catch (const rt::Exception& error) {
        rt::LogError("PlayAudio err2:" + error.GetMessage(), this);
      }
    }
    // The watch starts only after the clip's length, such as 2.4 seconds for a clip of 2.4, and
    // OnFrame then waits for whatever is left of the playback.
    Tweens::DelayedCall(seconds, {rt::WeakRef(this), &OpenLayer::CheckComplete}, false)->SetTarget(this);
  }

  void CheckComplete() {
    rt::Log("OpenLayer CheckComplete");
    isChecking = true;
  }

  void Complete() {
    // The callback is taken out before it is called, so a second Complete does nothing, and a
    // callback set during the call is not wiped.
    if (const auto callback = std::exchange(cb, nullptr)) callback();
  }

  rt::Ref<rt::Texture2D> textureTitle;
  PlayOpenAnimCallback cb;
  bool isChecking = false;  // completes when the title's sound has stopped
};
RT_CLASS(OpenLayer, RT_BASES(rt::Behaviour), RT_FIELD(transTip), RT_FIELD(animatorCroakle), RT_FIELD(lineView),
         RT_FIELD(rendererTitle), RT_FIELD(textTitle), RT_FIELD(audioSource), RT_FIELD(sourceEffect),
         RT_FIELD(acShowTitle), RT_FIELD(acShowLine), RT_FIELD(objTitilEff));

// Waits for the host's start message, plays the layer, and enters the game.
class OpenScene : public rt::Behaviour {
  RT_OBJECT(OpenScene)
  rt::Ref<OpenLayer> openLayer;

  void PlayOpenAnim() { openLayer->PlayOpenAnim({rt::WeakRef(this), &OpenScene::PlayComplete}); }

  void PlayComplete() {
    rt::Log("=== PlayComplete");
    EnterGame(SubAppSys::SubAppInfo::EntryScene).Forget();
  }

 private:
  // The title is prepared here, before OnStarted registers for the message that sets the animation
  // going.
  void OnCreated() override { openLayer->Init(); }

  void OnStarted() override {
    const auto game = App::SubManager::GetInstance();
    // The callback is set before the notice is given, so that an answer arriving during that call
    // would already find it.
    game->setStartGameCallback({rt::WeakRef(this), &OpenScene::OnGameStarted});
    game->noticeStartGame();
  }

  void OnGameStarted(const std::string&) { PlayOpenAnim(); }
};
RT_CLASS(OpenScene, RT_BASES(rt::Behaviour), RT_FIELD(openLayer));

}  // namespace Kestrum::Modules::Science
