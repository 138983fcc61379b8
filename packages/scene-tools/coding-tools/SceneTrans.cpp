#include "scene-tools/coding-tools/SceneTrans.h"

#include "engine/assets/Resources.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/device/Application.h"
#include "engine/scene/KeepForApp.h"
#include "engine/scene/content/Copy.h"
#include "engine/tasks/Time.h"
#include "engine/ui/ScreenPoint.h"
#include "foundation/ks-brio/Ease.h"

namespace Kestrum::Brio::Lib {

RT_CLASS(SceneTrans, RT_BASES(rt::Behaviour));

rt::Color SceneTrans::defaultMaskColor{0, 0, 0, 0};
rt::Ref<rt::Texture> SceneTrans::defaultMaskTex;
SceneTrans::EaseSetting SceneTrans::defaultShrinkEase = Ease::Linear, SceneTrans::defaultExpandEase = Ease::InExpo;
float SceneTrans::defaultInitialScale = 3;

namespace {
rt::Ref<SceneTrans> instance;

const rt::StateReset reset([] {
  SceneTrans::defaultMaskColor = {0, 0, 0, 0};
  SceneTrans::defaultMaskTex = nullptr;
  SceneTrans::defaultShrinkEase = Ease::Linear;
  SceneTrans::defaultExpandEase = Ease::InExpo;
  SceneTrans::defaultInitialScale = 3;
});
}  // namespace

rt::Ref<SceneTrans> SceneTrans::GetOrMake() {
  if (instance) return instance;
  rt::Resources::Load<rt::Shader>("SceneTrans/Hole");  // the template's material knows it by name
  rt::Copy(rt::Resources::Load<rt::SceneObject>("SceneTrans/SceneTransPrefab"))->SetName("(SceneTrans)");
  return instance;
}

rt::Ref<SceneTrans> SceneTrans::GetIns() {
  if (!rt::Application::Get().isPlaying) {
    rt::LogError("请勿在Editor模式下尝试访问LazyMonoSingleton!");
    return nullptr;
  }
  return instance ? instance : rt::New<rt::SceneObject>("SceneTrans(Singleton)")->AddComponent<SceneTrans>();
}

void SceneTrans::OnCreated() {
  if (instance) {
    rt::LogError(fmt::format("There's already an instance of Singleton \"{}\" present!", GetType().GetFullName()));
    return rt::Destroy(GetSceneObject());
  }
  instance = this;
  rt::KeepForApp(GetSceneObject());
  maskImg = GetComponentInChildren<rt::UIImage>(true);
  if (!maskImg) return;
  maskImg->SetEnabled(false);
  maskMat = maskImg->GetDrawnMaterial()->Clone();
  maskImg->SetMaterial(maskMat);
}

void SceneTrans::OnDestroyed() {
  if (instance.Get() == this) instance = nullptr;
  onShrinkComplete = onExpandComplete = {};
  options = std::make_shared<Options>();
  _isRunning = false;
}

bool SceneTrans::IsRuning() { return instance && instance->IsRunning(); }

void SceneTrans::Kill() {
  if (auto old = std::exchange(instance, nullptr)) old->GetSceneObject()->DestroyImmediate();
}

void SceneTrans::Shrink(rt::Action<> onShrinkComplete, bool overwriteAction, float transitionTime, bool autoExpand,
                        std::shared_ptr<Options> options) {
  rt::Ref<SceneTrans> self = GetOrMake();
  if (self->IsRunning() && !overwriteAction) return;
  self->onShrinkComplete = std::move(onShrinkComplete);
  self->autoExpand = autoExpand;
  self->options = options ? std::move(options) : std::make_shared<Options>();
  self->onExpandComplete = self->options->onExpandComplete;
  self->Dress(self->options->maskColor, self->options->maskTex);
  self->Begin(Mode::Shrink, transitionTime > 0 ? transitionTime : 0.5f);
}

void SceneTrans::Expand(bool overwriteAction, float transitionTime, rt::Action<> onComplete,
                        const std::optional<ExpandOptions>& options) {
  rt::Ref<SceneTrans> self = GetOrMake();
  if (self->IsRunning() && !overwriteAction) return;
  if (options) {
    self->Dress(options->maskColor, options->maskTex);
    if (!std::holds_alternative<std::monostate>(options->expandEase)) self->options->expandEase = options->expandEase;
    if (options->expandScreenPosition) self->options->expandScreenPosition = options->expandScreenPosition;
  }
  self->onExpandComplete = std::move(onComplete);
  self->Begin(Mode::Expand, transitionTime);
}

void SceneTrans::SetMaskCenter(rt::Vector2 screenPosition) {
  if (!IsRuning()) return;
  instance->GetPlace() = screenPosition;
  instance->Refresh(true);
}

void SceneTrans::Dress(rt::Color color, const rt::Ref<rt::Texture>& texture) {
  if (texture && maskMat) maskMat->SetTexture("_MaskTex", texture);
  if (color.a > 0 && maskImg) maskImg->SetColor(color);
}

void SceneTrans::Begin(Mode mode, float seconds) {
  float progress = targetTransitTime > 0 ? currentTransitTime / targetTransitTime : 0;
  if (targetTransitTime > 0 && currentTransitMode != mode) progress = 1 - progress;
  targetTransitTime = seconds;
  currentTransitTime = progress * seconds;
  currentTransitMode = mode;
  _isRunning = true;
  if (maskImg) maskImg->SetEnabled(true);
  if (GetPlace()) Refresh(true);
  if (progress < 1) Step();  // else it is over in the next frame, not within the caller's call
}

void SceneTrans::Step() {
  Refresh(false);
  if (!IsRunning()) return;
  const bool isClosing = currentTransitMode == Mode::Shrink;
  // A pause menu stops the game's time. But a long frame, as after the load of a scene, must not skip the transition.
  currentTransitTime += std::min(rt::Time::GetUnscaledDeltaTime(), rt::Time::GetMaximumDeltaTime());
  if (!(currentTransitTime < targetTransitTime)) {
    currentTransitTime = targetTransitTime;
    _isRunning = false;
    return isClosing ? EndShrink() : EndExpand();
  }
  const float progress = currentTransitTime / targetTransitTime;
  const float open = isClosing ? CodingTools::EvaluateEase(options->shrinkEase, 1, 0, progress)
                               : CodingTools::EvaluateEase(options->expandEase, 0, 1, progress);
  ShowScale(open * options->initialScale);
}

void SceneTrans::EndShrink() {
  ShowScale(0);
  if (autoExpand) {
    currentTransitMode = Mode::Expand;
    currentTransitTime = 0;
    targetTransitTime *= 0.8f;
    _isRunning = true;
    if (GetPlace()) Refresh(true);
  }
  if (rt::Action<> done = std::exchange(onShrinkComplete, {})) done();
}

void SceneTrans::EndExpand() {
  ShowScale(options->initialScale);
  rt::Ref self(this);
  std::exception_ptr error;
  try {
    if (rt::Action<> done = std::exchange(onExpandComplete, {})) done();
  } catch (...) {
    error = std::current_exception();
  }
  if (instance == self && !IsRunning()) Kill();
  if (error) std::rethrow_exception(error);
}

std::optional<rt::Vector2>& SceneTrans::GetPlace() {
  return currentTransitMode == Mode::Shrink ? options->shrinkScreenPosition : options->expandScreenPosition;
}

void SceneTrans::Refresh(bool force) {
  const rt::RectTransform* canvas = GetTransform()->AsRect();
  if (!canvas || !maskImg) return;
  const rt::Vector2 size = canvas->GetSize();
  if ((size - cachedCanvasSize).SqrMagnitude() < 1e-10f && !force) return;
  cachedCanvasSize = size;
  maskImg->GetRectTransform()->SetSizeDelta(rt::Vector2::One() * std::max(size.x, size.y));
  if (IsRunning()) ShowCenter(FindCenter(GetPlace()));
}

rt::Vector2 SceneTrans::FindCenter(const std::optional<rt::Vector2>& screenPosition) const {
  const rt::RectTransform& image = *maskImg->GetRectTransform();
  const float side = std::max(cachedCanvasSize.x, cachedCanvasSize.y);
  auto local = screenPosition ? rt::ScreenPointToLocalPoint(image, *screenPosition, nullptr) : std::nullopt;
  return local && side > 0 ? *local / side + image.GetPivot() : rt::Vector2{0.5f, 0.5f};
}

void SceneTrans::ShowScale(float scale) {
  if (maskMat) maskMat->SetFloat("_MaskScale", scale);
}

void SceneTrans::ShowCenter(rt::Vector2 center) {
  if (maskMat) maskMat->SetVector("_MaskCenter", {center.x, center.y, 0, 0});
}

}  // namespace Kestrum::Brio::Lib
