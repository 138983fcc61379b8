#include "games-2d/screens/OpenScene.h"

#include "engine/audio/DownloadAudioClip.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Text.h"
#include "engine/device/Screen.h"
#include "engine/files/File.h"
#include "engine/fonts/TextSettings.h"
#include "engine/math/Random.h"
#include "engine/net/WebRequest.h"
#include "engine/render/Camera.h"
#include "engine/tasks/Delay.h"
#include "engine/tween/Tweens.h"
#include "engine/ui/Text.h"
#include "foundation/union/DidavUrezi.h"
#include "games-2d/boot/SubManager.h"
#include "games-2d/sub-app-layer/SubAppInfo.h"
#include "services-2d/app-data/AppConfig.h"
#include "services-2d/assets/AddressablesManager.h"

namespace Kestrum::Modules::Science {

RT_CLASS(LineView, RT_BASES(rt::Behaviour));
RT_CLASS(OpenLayer, RT_BASES(rt::Behaviour), RT_FIELD(transTip), RT_FIELD(animatorCroakle), RT_FIELD(lineView),
         RT_FIELD(rendererTitle), RT_FIELD(textTitle), RT_FIELD(audioSource), RT_FIELD(sourceEffect),
         RT_FIELD(acShowTitle), RT_FIELD(acShowLine), RT_FIELD(objTitilEff));
RT_CLASS(OpenScene, RT_BASES(rt::Behaviour), RT_FIELD(openLayer));

namespace {

using rt::Ease;
using rt::Tweens;

constexpr rt::Vector2 kDesign{1068, 600};
constexpr float kPixelsPerUnit = 100;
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

}  // namespace

// ---- UIUtil

float UIUtil::GetScreenHeight() {
  const auto camera = rt::Camera::GetMain();
  return camera ? 2 * camera->GetOrthographicSize() : kDesign.y / kPixelsPerUnit;
}

float UIUtil::getScreenWidth() {
  const rt::Screen& screen = rt::Screen::Get();
  return GetScreenHeight() * float(screen.width) / float(screen.height);
}

float UIUtil::GetRelativeAspect() {
  const rt::Screen& screen = rt::Screen::Get();
  return float(screen.width) / float(screen.height) * (kDesign.y / kDesign.x);
}

float UIUtil::GetXOffset() { return std::max(GetRelativeAspect() - 1, 0.0f) * kDesign.x * 0.5f / kPixelsPerUnit; }

float UIUtil::GetYOffset() { return std::max(1 / GetRelativeAspect() - 1, 0.0f) * kDesign.y * 0.5f / kPixelsPerUnit; }

// ---- LineView

void LineView::PlayStartAnim() {
  GetSceneObject()->SetActive(true);
  for (int i = 0; i < GetTransform()->GetChildCount(); ++i) {
    const auto& line = GetTransform()->GetChild(i);
    const rt::Vector3 start = line->GetLocalPosition();
    const float seconds = float(rt::Random::Range(10, 14)) / 10;
    Tweens::LocalMove(line, {start.x + 24, start.y + 24, 0}, seconds)->SetEase(Ease::OutSine);
  }
}

// ---- OpenLayer: the title

void OpenLayer::Init() {
  const auto game = App::SubManager::GetInstance();
  if (animatorCroakle) animatorCroakle->SetEnabled(false);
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
  const bool hasTip = !tipped.empty() && tipped == game->curSubName;
  transTip->GetSceneObject()->SetActive(hasTip);
  if (hasTip) transTip->SetLocalPosition({UIUtil::GetXOffset() * 0.7f + 3.15f, -1.5f - UIUtil::GetYOffset(), 0});
}

void OpenLayer::ShowText(const std::string& title, const std::string& language) {
  Hide(textTitle);
  textTitle->SetAlpha(0);
  textTitle->SetText(language == "ar" ? rt::ShapeArabic(title) : rt::Replace(title, " ", SPACE));
  const char* file = language == "th"   ? "TH/NotoSansThai-Regular.ttf"
                     : language == "ar" ? "AR/NotoSansArabic-Regular.ttf"
                                        : nullptr;
  if (!file) return;
  const auto font = Addressable::AddressablesManager::LoadAsset(std::string(kFonts) + file, rt::Font::StaticType());
  if (font) textTitle->SetFont(rt::Cast<rt::Font>(font));
}

void OpenLayer::LoadLocalImage(const std::string& path) {
  try {
    if (!rt::File::Exists(path)) return;
    const auto texture = rt::New<rt::Texture2D>(50, 50);
    texture->SetName(path);
    if (!texture->LoadImage(rt::File::ReadAllBytes(path))) return;
    rt::Destroy(std::exchange(textureTitle, texture));
    rendererTitle->sprite = rt::New<rt::Sprite>(texture, rt::Rect(), rt::Vector2{0.5f, 0.5f});
  } catch (const rt::Exception& error) {
    rt::Log("=== LoadLocalImage err:" + error.GetMessage());
  }
}

void OpenLayer::PlayOpenAnim(PlayOpenAnimCallback callback) {
  cb = std::move(callback);
  if (lineView) lineView->PlayStartAnim();
  PlayOnce(sourceEffect, acShowLine);
  Tweens::DelayedCall(0.5f, {rt::WeakRef(this), &OpenLayer::ShowTitle}, false)->SetTarget(this);
}

void OpenLayer::ShowTitle() {
  const bool isPicture = rendererTitle && rendererTitle->GetSceneObject()->GetActiveSelf();
  PlayOnce(sourceEffect, acShowTitle);
  const rt::Ref<rt::Transform> title = isPicture   ? rendererTitle->GetTransform()
                                       : textTitle ? textTitle->GetTransform()
                                                   : nullptr;
  if (!title) return OnTitleShown();
  const float size = isPicture ? 1.35f : 0.5f;
  (isPicture ? Tweens::Fade(rendererTitle, 1, 0.3f) : Tweens::Fade(rt::Ref<rt::Graphic>(textTitle), 1, 0.3f))
      ->SetEase(Ease::OutSine);
  auto scale = [&](float to, float seconds) {
    const auto tween = Tweens::Scale(title, rt::Vector3::One() * to, seconds);
    tween->SetEase(Ease::OutSine);
    return tween;
  };
  const auto steps = Tweens::Sequence();
  steps->Append(scale(1.5f * size, 0.2f))->Append(scale(size, 0.1f));
  steps->OnComplete({rt::WeakRef(this), &OpenLayer::OnTitleShown});
}

// ---- OpenLayer: its sound

void OpenLayer::OnTitleShown() {
  if (objTitilEff) objTitilEff->SetActive(true);
  if (animatorCroakle) animatorCroakle->SetEnabled(true);
  const std::string path = App::SubManager::titleAudioPath;
  if (!path.empty() && rt::File::Exists(path)) return PlayAudio(path).Forget();
  rt::Log("=== OpenLayer Enter: no file" + path);
  Tweens::DelayedCall(3, {rt::WeakRef(this), &OpenLayer::Complete}, false)->SetTarget(this);
}

rt::Task<> OpenLayer::PlayAudio(std::string path) {
  const auto handler = rt::New<rt::DownloadAudioClip>();
  const auto request = rt::New<rt::WebRequest>("file://" + path, "GET", handler);
  co_await request->Send();
  if (IsDestroyed()) co_return;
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
  Tweens::DelayedCall(seconds, {rt::WeakRef(this), &OpenLayer::CheckComplete}, false)->SetTarget(this);
}

void OpenLayer::CheckComplete() {
  rt::Log("OpenLayer CheckComplete");
  isChecking = true;
}

void OpenLayer::OnFrame() {
  if (!isChecking || (audioSource && audioSource->IsPlaying())) return;
  isChecking = false;
  rt::Log("PlayAudioComplete 111");
  Complete();
}

void OpenLayer::Complete() {
  if (const auto callback = std::exchange(cb, nullptr)) callback();
}

void OpenLayer::OnDestroyed() {
  cb = nullptr;
  if (audioSource) audioSource->Stop();
  rt::Destroy(textureTitle);
}

// ---- OpenScene

void OpenScene::OnCreated() { openLayer->Init(); }

void OpenScene::OnStarted() {
  const auto game = App::SubManager::GetInstance();
  game->setStartGameCallback({rt::WeakRef(this), &OpenScene::OnGameStarted});
  game->noticeStartGame();
}

void OpenScene::PlayOpenAnim() { openLayer->PlayOpenAnim({rt::WeakRef(this), &OpenScene::PlayComplete}); }

static rt::Task<> EnterGame(std::string scene) {
  const auto gameExit = Zaziv::DidavUrezi::GetGameExitToken();
  if (co_await SubAppSys::SubAppInfo::LoadScene(scene) || gameExit.IsCancelled()) co_return;
  SubAppSys::SubAppInfo::FailSwitch(
      std::make_exception_ptr(rt::InvalidOperationException("cannot enter the scene " + scene)));
}

void OpenScene::PlayComplete() {
  rt::Log("=== PlayComplete");
  EnterGame(SubAppSys::SubAppInfo::EntryScene).Forget();
}

}  // namespace Kestrum::Modules::Science
