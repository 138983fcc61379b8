#pragma once
#include "scene-tools/screen-adapter/ScreenAdapters.h"
#include "scripting/quilox/lib/motions/TransformMotions.h"

// Motions of one property of a component: of cameras, lights, sprites, and the elements of a user interface.
//
// Each line of this table is a class: the kind of its values, its field, the class of the component in that field, what
// a step does when there is no such component, and how the property of the component `it` is read and set to `value`.
// clang-format off
#define QUILLFOX_PROPERTY_MOTIONS(X)                                                                                   \
  X(CameraFieldOfView, Float, camera, Camera, Skip, it->GetFieldOfView(), it->SetFieldOfView(value))                   \
  X(LightColor, Color, light, Light, Skip, it->color, it->color = value)                                               \
  X(LightIntensity, Float, light, Light, Skip, it->intensity, it->intensity = value)                                   \
  X(SpriteRendererColor, Color, spriteRenderer, SpriteRenderer, Fail, it->color, it->color = value)                    \
  X(SpriteRendererFade, Float, spriteRenderer, SpriteRenderer, Fail, it->color.a, it->color.a = value)                 \
  X(CanvasGroupFade, Float, canvasGroup, CanvasGroup, Fail, it->alpha, it->alpha = value)                              \
  X(GraphicColor, Color, graphic, Graphic, Fail, it->GetColor(), it->SetColor(value))                                  \
  X(GraphicFade, Float, graphic, Graphic, Fail, it->GetAlpha(), it->SetAlpha(value))                                   \
  X(ImageColor, Color, image, UIImage, Fail, it->GetColor(), it->SetColor(value))                                      \
  X(ImageFade, Float, image, UIImage, Fail, it->GetAlpha(), it->SetAlpha(value))                                       \
  X(ImageFillAmount, Float, image, UIImage, Fail, it->GetFillAmount(), it->SetFillAmount(value))                       \
  X(TxtMeshColor, Color, currentTxtMesh, Text, Skip, it->GetColor(), it->SetColor(value))                              \
  X(TxtMeshFade, Float, currentTxtMesh, Text, Skip, it->GetAlpha(), it->SetAlpha(value))                               \
  X(TxtMeshFontSize, Float, currentTxtMesh, Text, Skip, it->GetFontSize(), it->SetFontSize(value))                     \
  X(TxtMeshFaceColor, Color, currentTxtMesh, Text, Skip,                                                               \
    rt::Color::From32(it->GetFaceColor()), it->SetFaceColor(value.To32()))                                             \
  X(TxtMeshFaceFade, Float, currentTxtMesh, Text, Skip,                                                                \
    it->GetFaceColor().a / 255.0f, it->SetFaceColor(WithAlpha(it->GetFaceColor(), value)))                             \
  X(TxtMeshOutlineColor, Color, currentTxtMesh, Text, Skip,                                                            \
    rt::Color::From32(it->GetOutlineColor()), it->SetOutlineColor(value.To32()))                                       \
  X(TxtMeshGlowColor, Color, currentTxtMesh, Text, Skip,                                                               \
    it->GetFontMaterial()->GetColor(GlowColorId()), it->GetFontMaterial()->SetColor(GlowColorId(), value))             \
  X(TxtMeshMaxVisibleChars, Int, currentTxtMesh, Text, Skip,                                                           \
    int(rt::LengthInUnits(it->GetText())), it->SetMaxVisibleCharacters(value))
// clang-format on

// These move a two-component property, found by its name. A missing component is an error.
#define QUILLFOX_MEMBER_MOTIONS(X)                      \
  X(RectTransformAnchorMax, rectTransform, "anchorMax") \
  X(RectTransformAnchorMin, rectTransform, "anchorMin") \
  X(RectTransformPivot, rectTransform, "pivot")         \
  X(ScrollRectNormalizedPos, scrollRect, "normalizedPosition")

namespace Quillfox::Lib {

#define QUILLFOX_PROPERTY_MOTION(Name, Kind, field, ...)              \
  class IN_Motion##Name : public IN_PropertyMotion<IN_Motion##Kind> { \
    RT_OBJECT(IN_Motion##Name)                                        \
    rt::Ref<ComponentRef> field;                                      \
                                                                      \
   private:                                                           \
    std::optional<Value> Read() override;                             \
    void Apply(Value value) override;                                 \
  };
QUILLFOX_PROPERTY_MOTIONS(QUILLFOX_PROPERTY_MOTION)
// Fails on a perspective camera, and does nothing without a camera.
QUILLFOX_PROPERTY_MOTION(CameraOrthoSize, Float, camera)
#undef QUILLFOX_PROPERTY_MOTION

#define QUILLFOX_MEMBER_MOTION(Name, field, member)                   \
  class IN_Motion##Name : public IN_ConvMotionVectorOf<rt::Vector2> { \
    RT_OBJECT(IN_Motion##Name)                                        \
    rt::Ref<ComponentRef> field;                                      \
                                                                      \
   private:                                                           \
    Variable GetResultRef() override;                                 \
  };
QUILLFOX_MEMBER_MOTIONS(QUILLFOX_MEMBER_MOTION)
#undef QUILLFOX_MEMBER_MOTION

// The gradient motions do nothing without their component.
class IN_MotionImageGradient : public IN_ConvMotionGradient {
  RT_OBJECT(IN_MotionImageGradient)
  rt::Ref<ComponentRef> image;

 private:
  void Apply(rt::Color value) override;
};

class IN_MotionSpriteRendererGradient : public IN_ConvMotionGradient {
  RT_OBJECT(IN_MotionSpriteRendererGradient)
  rt::Ref<ComponentRef> spriteRenderer;

 private:
  void Apply(rt::Color value) override;
};

// Moves the anchored position with its z. A missing rectangle is an error.
class IN_MotionRectTransformAnchorPos : public IN_ConvMotionVector3 {
  RT_OBJECT(IN_MotionRectTransformAnchorPos)
  rt::Ref<ComponentRef> rectTransform;
  // Takes the ends from the anchored positions of the two rectangles below.
  bool useTransform = false;
  rt::Ref<ComponentRef> fromTransform, toTransform;

 private:
  Variable GetFromRef() override { return useTransform ? PositionOf(fromTransform) : from; }
  Variable GetToRef() override { return useTransform ? PositionOf(toTransform) : to; }
  Variable GetResultRef() override { return PositionOf(rectTransform); }
  static rt::Ref<Vector3Ref> PositionOf(const rt::Ref<ComponentRef>& owner);
};

// The motions of one axis do nothing without their component.
class IN_MotionRectTransformAnchorPosXYZ : public IN_AxisMotion {
  RT_OBJECT(IN_MotionRectTransformAnchorPosXYZ)
  rt::Ref<ComponentRef> rectTransform;
  Axis axis = Axis::X;

 private:
  int GetAxis() const override { return int(axis); }
  std::optional<rt::Vector3> ReadVector() override;
  void WriteVector(rt::Vector3 value) override;
};

class IN_MotionRectTransformPivotXY : public IN_AxisMotion {
  RT_OBJECT(IN_MotionRectTransformPivotXY)
  rt::Ref<ComponentRef> rectTransform;
  Axis2D axis = Axis2D::X;

 private:
  int GetAxis() const override { return int(axis); }
  std::optional<rt::Vector3> ReadVector() override;
  void WriteVector(rt::Vector3 value) override;
};

// Shows a moving number as a text. By the method To it counts from 0.
class IN_MotionTxtMeshCounter : public IN_PropertyMotion<IN_MotionFloat> {
  RT_OBJECT(IN_MotionTxtMeshCounter)
  rt::Ref<ComponentRef> currentTxtMesh;
  rt::Ref<StringRef> prefix = VRef::Basic::String("");
  // Rounds the number up; otherwise it has two decimals.
  bool isInt = true;

 private:
  std::optional<float> Read() override { return std::nullopt; }
  void Apply(float value) override;
};

// Zooms a camera to a value that was made for another shape of screen. At each begin `to` is converted so that the
// same width is in view, unless the camera stands at `to` already; the author's variable stays as it is.
class IN_ScreenAdaptedMotion : public IN_PropertyMotion<IN_MotionFloat> {
  RT_OBJECT(IN_ScreenAdaptedMotion)
  rt::Ref<ComponentRef> camera;
  ::Kestrum::Nimbo::ScreenAdapter::ScreenAdapterType screenAdapterType = {};

 protected:
  virtual float Adapt(float value, float designAspect) const = 0;
  void StartComposition() override;
  void BeforeBegin() override;

 private:
  rt::Ref<FloatRef> _adaptedTo = VRef::Basic::Float(0);
};

// Fails on a perspective camera.
class IN_MotionCameraOrthoSizeScreenAdapter : public IN_ScreenAdaptedMotion {
  RT_OBJECT(IN_MotionCameraOrthoSizeScreenAdapter)
 private:
  float Adapt(float value, float designAspect) const override;
  std::optional<float> Read() override;
  void Apply(float value) override;
};

// Does nothing on an orthographic camera.
class IN_MotionCameraFieldOfViewScreenAdapter : public IN_ScreenAdaptedMotion {
  RT_OBJECT(IN_MotionCameraFieldOfViewScreenAdapter)
 private:
  float Adapt(float value, float designAspect) const override;
  std::optional<float> Read() override;
  void Apply(float value) override;
};

}  // namespace Quillfox::Lib
