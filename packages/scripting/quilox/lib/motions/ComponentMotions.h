#pragma once
#include "scene-tools/screen-adapter/ScreenAdapters.h"
#include "scripting/quilox/lib/motions/TransformMotions.h"

// Motions of one property of a component: of cameras, lights, sprites, and the elements of a user interface.
//
// Each line of this table is a class: the kind of its values, its field, the class of the component in that field, what
// a step does when there is no such component, and how the property of the component `it` is read and set to `value`.
// clang-format off
#define QUILLFOX_PROPERTY_MOTIONS(X)                                                                                   \
  X(IN_MotionCameraFieldOfView, Float, camera, Camera, Skip, it->GetFieldOfView(), it->SetFieldOfView(value))          \
  X(IN_MotionLightColor, Color, light, Light, Skip, it->color, it->color = value)                                      \
  X(IN_MotionLightIntensity, Float, light, Light, Skip, it->intensity, it->intensity = value)                          \
  X(IN_MotionSpriteRendererColor, Color, spriteRenderer, SpriteRenderer, Fail, it->color, it->color = value)           \
  X(IN_MotionSpriteRendererFade, Float, spriteRenderer, SpriteRenderer, Fail, it->color.a, it->color.a = value)        \
  X(IN_MotionCanvasGroupFade, Float, canvasGroup, CanvasGroup, Fail, it->alpha, it->alpha = value)                     \
  X(IN_MotionGraphicColor, Color, graphic, Graphic, Fail, it->GetColor(), it->SetColor(value))                         \
  X(IN_MotionGraphicFade, Float, graphic, Graphic, Fail, it->GetAlpha(), it->SetAlpha(value))                          \
  X(IN_MotionImageColor, Color, image, UIImage, Fail, it->GetColor(), it->SetColor(value))                             \
  X(IN_MotionImageFade, Float, image, UIImage, Fail, it->GetAlpha(), it->SetAlpha(value))                              \
  X(IN_MotionImageFillAmount, Float, image, UIImage, Fail, it->GetFillAmount(), it->SetFillAmount(value))              \
  X(IN_MotionTxtMeshColor, Color, currentTxtMesh, Text, Skip, it->GetColor(), it->SetColor(value))                     \
  X(IN_MotionTxtMeshFade, Float, currentTxtMesh, Text, Skip, it->GetAlpha(), it->SetAlpha(value))                      \
  X(IN_MotionTxtMeshFontSize, Float, currentTxtMesh, Text, Skip, it->GetFontSize(), it->SetFontSize(value))            \
  X(IN_MotionTxtMeshFaceColor, Color, currentTxtMesh, Text, Skip,                                                      \
    rt::Color::From32(it->GetFaceColor()), it->SetFaceColor(value.To32()))                                             \
  X(IN_MotionTxtMeshFaceFade, Float, currentTxtMesh, Text, Skip,                                                       \
    it->GetFaceColor().a / 255.0f, it->SetFaceColor(WithAlpha(it->GetFaceColor(), value)))                             \
  X(IN_MotionTxtMeshOutlineColor, Color, currentTxtMesh, Text, Skip,                                                   \
    rt::Color::From32(it->GetOutlineColor()), it->SetOutlineColor(value.To32()))                                       \
  X(IN_MotionTxtMeshGlowColor, Color, currentTxtMesh, Text, Skip,                                                      \
    it->GetFontMaterial()->GetColor(GlowColorId()), it->GetFontMaterial()->SetColor(GlowColorId(), value))             \
  X(IN_MotionTxtMeshMaxVisibleChars, Int, currentTxtMesh, Text, Skip,                                                  \
    int(rt::LengthInUnits(it->GetText())), it->SetMaxVisibleCharacters(value))
// clang-format on

// These move a two-component property, found by its name. A missing component is an error.
#define QUILLFOX_MEMBER_MOTIONS(X)                               \
  X(IN_MotionRectTransformAnchorMax, rectTransform, "anchorMax") \
  X(IN_MotionRectTransformAnchorMin, rectTransform, "anchorMin") \
  X(IN_MotionRectTransformPivot, rectTransform, "pivot")         \
  X(IN_MotionScrollRectNormalizedPos, scrollRect, "normalizedPosition")

#define PROPERTY_OF(field) \
  rt::Ref<rt::Object> GetOwner() const override { return field->GetValue(); }

namespace Quillfox::Lib {

#define QUILLFOX_PROPERTY_MOTION(Name, Kind, field, ...)   \
  class Name : public IN_PropertyMotion<IN_Motion##Kind> { \
    RT_OBJECT(Name)                                        \
    rt::Ref<ComponentRef> field;                           \
                                                           \
   private:                                                \
    PROPERTY_OF(field)                                     \
    std::optional<Value> Read() override;                  \
    void Apply(Value value) override;                      \
  };
QUILLFOX_PROPERTY_MOTIONS(QUILLFOX_PROPERTY_MOTION)
// Fails on a perspective camera, and does nothing without a camera.
QUILLFOX_PROPERTY_MOTION(IN_MotionCameraOrthoSize, Float, camera)
#undef QUILLFOX_PROPERTY_MOTION

#define QUILLFOX_MEMBER_MOTION(Name, field, member)        \
  class Name : public IN_ConvMotionVectorOf<rt::Vector2> { \
    RT_OBJECT(Name)                                        \
    rt::Ref<ComponentRef> field;                           \
                                                           \
   private:                                                \
    Variable GetResultRef() override;                      \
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
  PROPERTY_OF(rectTransform)
  int GetAxis() const override { return int(axis); }
  std::optional<rt::Vector3> ReadVector() override;
  void WriteVector(rt::Vector3 value) override;
};

class IN_MotionRectTransformPivotXY : public IN_AxisMotion {
  RT_OBJECT(IN_MotionRectTransformPivotXY)
  rt::Ref<ComponentRef> rectTransform;
  Axis2D axis = Axis2D::X;

 private:
  PROPERTY_OF(rectTransform)
  int GetAxis() const override { return int(axis); }
  std::optional<rt::Vector3> ReadVector() override;
  void WriteVector(rt::Vector3 value) override;
};

// Keeps the position between 0 and 1.
class IN_MotionScrollRectNormalizedPosHV : public IN_PropertyMotion<IN_MotionFloat> {
  RT_OBJECT(IN_MotionScrollRectNormalizedPosHV)
  using Axis2D = IN_AxisMotion::Axis2D;
  rt::Ref<ComponentRef> scrollRect;
  Axis2D axis2D = Axis2D::X;

 private:
  PROPERTY_OF(scrollRect)
  std::optional<float> Read() override;
  void Apply(float value) override;
};

// Shows a moving number as a text. By the method To it counts from 0.
class IN_MotionTxtMeshCounter : public IN_PropertyMotion<IN_MotionFloat> {
  RT_OBJECT(IN_MotionTxtMeshCounter)
  rt::Ref<ComponentRef> currentTxtMesh;
  rt::Ref<StringRef> prefix = VRef::Basic::String("");
  // Rounds the number up; otherwise it has two decimals.
  bool isInt = true;

 private:
  PROPERTY_OF(currentTxtMesh)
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
  PROPERTY_OF(camera)
  virtual float Adapt(float value, float designAspect) const = 0;
  void StartComposition() override;
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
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

#undef PROPERTY_OF
