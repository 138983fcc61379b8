#pragma once
#include "engine/render/Camera.h"
#include "engine/render/MeshRenderer.h"
#include "engine/ui/CanvasGroup.h"
#include "engine/ui/LayoutElement.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/UIImage.h"
#include "scene-tools/qmrt-tween/QMRTTweenBase.h"
#include "scene-tools/screen-adapter/ScreenAdapters.h"

// The kinds of tweens. Those of a single number use x, those of two x and y. A tween changes the part that stands with
// it, or else the one that its author chose.
namespace QMRT::Tween {

// A tween of one property. While its target is missing it writes nothing, and still comes to its end.
class QMRTPropertyTween : public QMRTTweenBase {
  RT_OBJECT(QMRTPropertyTween)
  void UpdateTweener() override;

 protected:
  enum class Frames { Playing, PlayingOrBurst };
  explicit QMRTPropertyTween(Frames frames = Frames::PlayingOrBurst) : _frames(frames) {}
  void OnCreated() override {
    QMRTTweenBase::OnCreated();
    FindTarget();
  }
  // Looks for the part to change when the tween is created.
  virtual void FindTarget() {}
  template <class T>
  static void TakeOwn(rt::Ref<T>& target, const rt::Component& owner) {
    if (const auto own = owner.GetComponent<T>()) target = own;
  }
  virtual bool HasTarget() const { return bool(targetTransform); }
  // Puts the property into as many parts of `value` as it has.
  virtual void Read(rt::Vector3& value) {}
  virtual void Write() = 0;
  void PreStart() override;
  bool IsAdvancing() const override;

 private:
  Frames _frames;
};

#define QMRT_TRANSFORM_TWEEN(Name, Property)                                             \
  class Name : public QMRTPropertyTween {                                                \
    RT_OBJECT(Name)                                                                      \
   protected:                                                                            \
    void Read(rt::Vector3& value) override { value = targetTransform->Get##Property(); } \
    void Write() override { targetTransform->Set##Property(currentValue); }              \
  }
QMRT_TRANSFORM_TWEEN(QMRTTweenPosition, LocalPosition);
QMRT_TRANSFORM_TWEEN(QMRTTweenWorldPosition, Position);
QMRT_TRANSFORM_TWEEN(QMRTTweenRotation, LocalEulerAngles);
QMRT_TRANSFORM_TWEEN(QMRTTweenWorldRotation, EulerAngles);
QMRT_TRANSFORM_TWEEN(QMRTTweenScale, LocalScale);
#undef QMRT_TRANSFORM_TWEEN

class QMRTTweenUIAnchoredPosition : public QMRTPropertyTween {
  RT_OBJECT(QMRTTweenUIAnchoredPosition)
  QMRTTweenUIAnchoredPosition() : QMRTPropertyTween(Frames::Playing) {}
  rt::Ref<rt::RectTransform> uiTargetTransform;

 protected:
  void FindTarget() override { TakeOwn(uiTargetTransform, *targetTransform); }
  bool HasTarget() const override { return bool(uiTargetTransform); }
  void Read(rt::Vector3& value) override;
  void Write() override { uiTargetTransform->SetAnchoredPosition(currentValue.XY()); }
};

class QMRTTweenUIImageFilledRate : public QMRTPropertyTween {
  RT_OBJECT(QMRTTweenUIImageFilledRate)
  QMRTTweenUIImageFilledRate() : QMRTPropertyTween(Frames::Playing) {}
  rt::Ref<rt::RectTransform> uiTargetTransform;
  rt::Ref<rt::UIImage> targetImage;

 protected:
  void FindTarget() override {
    TakeOwn(uiTargetTransform, *targetTransform);
    TakeOwn(targetImage, *targetTransform);
  }
  bool HasTarget() const override { return bool(targetImage); }
  void Read(rt::Vector3& value) override { value.x = targetImage->GetFillAmount(); }
  void Write() override { targetImage->SetFillAmount(currentValue.x); }
};

// Fades a canvas group. It takes no starting value.
class QMRTTweenUICanvasGroup : public QMRTPropertyTween {
  RT_OBJECT(QMRTTweenUICanvasGroup)
  QMRTTweenUICanvasGroup() : QMRTPropertyTween(Frames::Playing) {}
  rt::Ref<rt::CanvasGroup> target;
  rt::Ref<rt::AuthoredEvent<>> callBack = rt::New<rt::AuthoredEvent<>>();  // never raised

 protected:
  void FindTarget() override {
    if (!target) target = GetComponent<rt::CanvasGroup>();
  }
  bool HasTarget() const override { return bool(target); }
  void PreStart() override;
  void Write() override { target->alpha = currentValue.x; }
};

class QMRTTweenLayoutElement : public QMRTPropertyTween {
  RT_OBJECT(QMRTTweenLayoutElement)
  enum class LayoutElementTweenTarget {
    MinWidth,
    MinHeight,
    PreferredWidth,
    PreferredHeight,
    FlexibleWidth,
    FlexibleHeight
  };
  RT_NESTED_ENUM(LayoutElementTweenTarget, MinWidth, MinHeight, PreferredWidth, PreferredHeight, FlexibleWidth,
                 FlexibleHeight)
  rt::Ref<rt::LayoutElement> target;
  LayoutElementTweenTarget layoutTweenTarget = LayoutElementTweenTarget::MinWidth;

 protected:
  void FindTarget() override {
    if (!target) target = GetComponent<rt::LayoutElement>();
  }
  bool HasTarget() const override { return bool(target); }
  void Read(rt::Vector3& value) override;
  void Write() override;
};

// A tween of the camera on its own object. It stands still while that is missing.
class QMRTCameraTween : public QMRTPropertyTween {
  RT_OBJECT(QMRTCameraTween)
  QMRTCameraTween() : QMRTPropertyTween(Frames::Playing) {}
  rt::Ref<rt::Camera> targetCamera;

 protected:
  void FindTarget() override { TakeOwn(targetCamera, *this); }
  bool HasTarget() const override { return bool(targetCamera); }
  bool IsAdvancing() const override { return QMRTPropertyTween::IsAdvancing() && targetCamera; }
};

class QMRTTweenCameraFieldOfView : public QMRTCameraTween {
  RT_OBJECT(QMRTTweenCameraFieldOfView)
 protected:
  void Read(rt::Vector3& value) override;
  void Write() override;
};

class QMRTTweenCameraSize : public QMRTCameraTween {
  RT_OBJECT(QMRTTweenCameraSize)
 protected:
  void Read(rt::Vector3& value) override;
  void Write() override;
};

class QMRTTweenMaterialFloat : public QMRTPropertyTween {
  RT_OBJECT(QMRTTweenMaterialFloat)
  rt::Ref<rt::Renderer> rendererTarget;
  std::string shaderFloatKey;

  using QMRTTweenBase::Init, QMRTTweenBase::InitAutoDestroyGO, QMRTTweenBase::InitAutoDestroyComponent;
  Handle Init(rt::Vector3 start, rt::Vector3 end, float time, float delay, std::string floatKey, bool autoPlay) {
    shaderFloatKey = std::move(floatKey);
    return Init(start, end, time, delay, autoPlay);
  }
  Handle InitAutoDestroyGO(rt::Vector3 start, rt::Vector3 end, float time, float delay, std::string floatKey,
                           bool autoPlay) {
    shaderFloatKey = std::move(floatKey);
    return InitAutoDestroyGO(start, end, time, delay, autoPlay);
  }
  Handle InitAutoDestroyComponent(rt::Vector3 start, rt::Vector3 end, float time, float delay, std::string floatKey,
                                  bool autoPlay) {
    shaderFloatKey = std::move(floatKey);
    return InitAutoDestroyComponent(start, end, time, delay, autoPlay);
  }

 protected:
  void FindTarget() override { TakeOwn(rendererTarget, *targetTransform); }
  bool HasTarget() const override { return rendererTarget && rendererTarget->GetSharedMaterial(); }
  void Read(rt::Vector3& value) override { value.x = rendererTarget->GetSharedMaterial()->GetFloat(shaderFloatKey); }
  void Write() override { rendererTarget->GetMaterial()->SetFloat(shaderFloatKey, currentValue.x); }
};

// Fades the material's colour; alphas go from 0 to 1. Its own two count at the start, whatever an Init has said before,
// unless both are 0.
class QMRTTweenMaterialColorAlpha : public QMRTPropertyTween {
  RT_OBJECT(QMRTTweenMaterialColorAlpha)
  QMRTTweenMaterialColorAlpha() : QMRTPropertyTween(Frames::Playing) {}
  rt::Ref<rt::MeshRenderer> meshRenderer;
  float alphaFromValue = 0, alphaToValue = 0;
  rt::Color materialColor;

 protected:
  void FindTarget() override { TakeOwn(meshRenderer, *targetTransform); }
  bool HasTarget() const override { return meshRenderer && meshRenderer->GetSharedMaterial(); }
  void PreStart() override;
  void Write() override;
};

// Zooms the main texture about its centre. It is never relative after its start.
class QMRTTweenUV : public QMRTPropertyTween {
  RT_OBJECT(QMRTTweenUV)
  QMRTTweenUV() : QMRTPropertyTween(Frames::Playing) {}
  rt::Ref<rt::Material> material;
  bool useSameXValueToWidthAndHeight = false;

 protected:
  void FindTarget() override;
  void OnStarted() override;
  bool HasTarget() const override { return bool(material); }
  void PreStart() override;
  void Write() override;
};

// Colours a graphic or a material. All four parts go from 0 to 255. Where neither end says an alpha, it stays; but from
// the present colour it fades to `alphaToValue`, so say that. A sprite's own colour is multiplied.
class QMRTTweenColor : public QMRTPropertyTween {
  RT_OBJECT(QMRTTweenColor)
  rt::Ref<rt::Graphic> uiImageTarget;
  rt::Ref<rt::Renderer> rendererTarget;
  bool useUIImage = false, useRenderer = false;
  // Writes the material's property `shaderColorKey` in place of its main colour.
  bool useShader = false;
  std::string shaderColorKey;
  float alphaFromValue = 0, alphaToValue = 0;
  rt::AnimationCurve animationAlphaCurve = Ramp();
  float alphaCurrentValue = 0, alphaDiffValue = 0;
  rt::Color currentColorVector;

  using QMRTTweenBase::Init, QMRTTweenBase::InitAutoDestroyGO;
  Handle Init(rt::Vector4 start, rt::Vector4 end, float time, float delay, bool autoPlay);
  Handle InitAutoDestroyGO(rt::Vector4 start, rt::Vector4 end, float time, float delay, bool autoPlay);
  void SwitchFromAndTo() override;

 protected:
  void FindTarget() override;
  bool HasTarget() const override;
  void PreStart() override;
  void PostCurrentValueCalculation() override;
  void Write() override;

 private:
  void SetAlphas(float from, float to);
};

struct QMRTTweenEmptyEvent {
  float targetPercentage = 0;  // from 0 to 1
  rt::Action<> eventAction;
};

// Calls each action once, when the progress has passed its percentage or has come to its end. An action that throws is
// called again in the next frame.
class QMRTTweenEmpty : public QMRTTweenBase {
  RT_OBJECT(QMRTTweenEmpty)
  std::vector<QMRTTweenEmptyEvent> targetEventList;  // those still to come

  using QMRTTweenBase::Init;
  Handle Init(float time, float delay, std::vector<QMRTTweenEmptyEvent> eventList, bool autoPlay);
  void SetTargetEventList(std::vector<QMRTTweenEmptyEvent> eventList);
  void UpdateTweener() override;

 protected:
  void PreStart() override;
  void Rest(bool forGood) override {
    QMRTTweenBase::Rest(forGood);
    if (forGood) std::exchange(targetEventList, {});
  }
};

}  // namespace QMRT::Tween
