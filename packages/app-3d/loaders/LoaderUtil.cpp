#include "app-3d/loaders/LoaderUtil.h"

#include "engine/core/Describe.h"
#include "engine/scene/content/Copy.h"
#include "engine/ui/Fitters.h"
#include "engine/ui/RawImage.h"
#include "engine/ui/StackLayout.h"
#include "engine/ui/UIImage.h"
#include "engine/video/MediaDisplay.h"
#include "services/zqv/sys/Sys.h"

namespace App::Main {
namespace {

using rt::Ref;
using rt::SceneObject;
using rt::Vector2;
using FillMode = LoaderUtil::FillMode;
using LoadOptions = LoaderUtil::LoadOptions;

constexpr Vector2 kMiddle{0.5f, 0.5f};

void Place(const Ref<rt::Transform>& container, SceneObject& object, Vector2 size, const LoadOptions& options) {
  LoaderUtil::ApplyFillMode(container, rt::RectTransform::Of(object), options.fillMode, size * options.sizeScale,
                            options);
}

template <class Element>
Ref<Element> MakeImage(const Ref<rt::Transform>& container, const char* name, Vector2 size,
                       const LoadOptions& options) {
  const auto object = rt::New<SceneObject>(name);
  object->GetTransform()->SetParent(container, false);
  Place(container, *object, size, options);
  const auto image = object->AddComponent<Element>();
  image->SetMaskable(options.imageMaskable);
  image->SetRaycastTarget(options.imageRaycastTarget);
  return image;
}

void SizeVideo(const rt::MediaPlayer& player, SceneObject& object, const LoadOptions& options) {
  const Ref<rt::Transform> container = object.GetTransform()->GetParent();
  const rt::RectTransform* outer = container ? container->AsRect() : nullptr;
  const LoaderUtil::VideoOptions& video = options.videoOptions;
  Vector2 size{float(player.GetInfo().width), float(player.GetInfo().height)};
  if (video.predefinedSize != rt::Vector2Int())
    size = {float(video.predefinedSize.x), float(video.predefinedSize.y)};
  else if (video.useParentSize && outer)
    size = outer->GetSize();
  rt::RectTransform::Of(object).SetSizeDelta(size * options.sizeScale);
  Place(container, object, size, options);
}

bool IsFastEnoughForFilms() {
  const auto perf = ::ZQV::Sys::GetPerf();
  return perf && perf->GetOverall() > ::ZQV::Sys::PerfLevel::Poor;
}

// The size that its texts and layouts ask for, or else its own.
Vector2 GetNaturalSize(SceneObject& object) {
  // The picture behind a panel is stretched, and asks for nothing.
  const auto panel = object.GetComponent<rt::UIImage>();
  const bool isShown = panel && panel->GetEnabled();
  if (isShown) panel->SetEnabled(false);
  const rt::RectTransform& rect = rt::RectTransform::Of(object);
  const Vector2 preferred = rt::Layout::GetPreferredSize(rect);
  if (isShown) panel->SetEnabled(true);
  return preferred.x * preferred.x + preferred.y * preferred.y < 1e-10f ? rect.GetSizeDelta() : preferred;
}

}  // namespace

Ref<SceneObject> LoaderUtil::LoadIntoContainer(const Container& container, const Ref<rt::Texture>& tex,
                                               const Options& options) {
  if (!container) throw rt::ArgumentNullException("container");
  if (!tex) throw rt::ArgumentNullException("tex");
  const Vector2 size{float(tex->GetWidth()), float(tex->GetHeight())};
  const auto image = MakeImage<rt::RawImage>(container, "LoadedTexture", size, options.value_or(LoadOptions()));
  image->SetTexture(tex);
  return image->GetSceneObject();
}

Ref<SceneObject> LoaderUtil::LoadIntoContainer(const Container& container, const Ref<rt::Sprite>& sprite,
                                               const Options& options) {
  if (!container) throw rt::ArgumentNullException("container");
  if (!sprite) throw rt::ArgumentNullException("sprite");
  const auto image =
      MakeImage<rt::UIImage>(container, "LoadedSprite", sprite->GetRect().Size(), options.value_or(LoadOptions()));
  image->SetSprite(sprite);
  return image->GetSceneObject();
}

Ref<SceneObject> LoaderUtil::LoadIntoContainer(const Container& container, const Ref<SceneObject>& prefab, bool isUI,
                                               const Options& options) {
  if (!container) throw rt::ArgumentNullException("container");
  if (!prefab) throw rt::ArgumentNullException("prefab");
  const Ref<SceneObject> instance = rt::Copy(prefab, container);
  if (!isUI || !instance) return instance;
  Place(container, *instance, GetNaturalSize(*instance), options.value_or(LoadOptions()));
  return instance;
}

Ref<SceneObject> LoaderUtil::LoadIntoContainer(const Container& container, const Ref<rt::MediaDisplay>& display,
                                               const LoadOptions& options) {
  display->GetTransform()->SetParent(container, false);
  display->scaleMode = options.fillMode == FillMode::Fill  ? rt::MediaScaleMode::ScaleAndCrop
                       : options.fillMode == FillMode::Fit ? rt::MediaScaleMode::ScaleToFit
                                                           : rt::MediaScaleMode::StretchToFill;
  display->player->volume = options.videoOptions.volume;
  display->player->loop = options.videoOptions.loop;
  display->player->Events.Add(
      [shown = rt::WeakRef(display->GetSceneObject()), options](Ref<rt::MediaPlayer> player, rt::MediaEvent event) {
        const Ref<SceneObject> object = shown.Lock();
        if (event == rt::MediaEvent::MetaDataReady && object) SizeVideo(*player, *object, options);
        if (event == rt::MediaEvent::FirstFrameReady && IsFastEnoughForFilms()) player->Play();
      });
  return display->GetSceneObject();
}

void LoaderUtil::ApplyFillMode(const Container& container, rt::RectTransform& rect, FillMode mode, Vector2 size,
                               const Options& options) {
  if (!container || !container->AsRect()) return;
  auto set = [&](Vector2 anchorMin, Vector2 anchorMax, Vector2 pivot, Vector2 sizeDelta) {
    rect.SetAnchors(anchorMin, anchorMax);
    rect.SetPivot(pivot);
    rect.SetSizeDelta(sizeDelta);
  };
  const Vector2 align = options ? options->alignValue : kMiddle;
  // A panel that was made to stretch has no size of its own.
  if (!(size.x > 0 && size.y > 0)) mode = FillMode::Stretch;
  switch (mode) {
    case FillMode::Fill:
    case FillMode::Fit: {
      set(kMiddle, kMiddle, kMiddle, size);
      if (container->GetComponent<rt::StackLayout>()) return;  // which sizes its children itself
      const auto fitter = rect.GetSceneObject()->GetOrAddComponent<rt::AspectRatioFitter>();
      fitter->SetKeepsOffset(true);
      fitter->SetAspectRatio(size.x / size.y);
      fitter->SetAspectMode(mode == FillMode::Fill ? rt::AspectMode::EnvelopeParent : rt::AspectMode::FitInParent);
      return fitter->Arrange(rt::Axis::Horizontal);
    }
    case FillMode::Center:
      return set(kMiddle, kMiddle, kMiddle, size);
    case FillMode::Stretch:
      return set({0, 0}, {1, 1}, kMiddle, {0, 0});
    case FillMode::Align:
      set(align, align, align, size);
      return rect.SetAnchoredPosition({0, 0});
  }
}

RT_CLASS(LoaderUtil::VideoOptions, RT_FIELD(volume), RT_FIELD(loop), RT_FIELD(useParentSize), RT_FIELD(predefinedSize));
RT_CLASS(LoaderUtil::LoadOptions, RT_FIELD(offset), RT_FIELD(fillMode), RT_FIELD(imageRaycastTarget),
         RT_FIELD(imageMaskable), RT_FIELD(alignValue), RT_FIELD(videoOptions), RT_FIELD(sizeScale));

}  // namespace App::Main
