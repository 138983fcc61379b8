/*
 * Lets motions read and write properties of components such as cameras, images, texts and scroll
 * views. The motions in the two lists are expanded twice, once to describe the classes to
 * reflection and once to define their methods, so an entry changes both. Those written out by hand
 * add a condition, an axis, a clamp or a text format. Where a Read finds no fitting component it
 * returns nothing, while what Apply does then depends on the motion. The screen adapted motions
 * also convert their target for a reference aspect before they begin.
 */
#include "scripting/quilox/lib/motions/ComponentMotions.h"

#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"
#include "engine/render/Light.h"
#include "engine/render/SpriteRenderer.h"
#include "engine/ui/CanvasGroup.h"
#include "engine/ui/ScrollView.h"
#include "engine/ui/Text.h"
#include "engine/ui/UIImage.h"
#include "scripting/quilox/lib/motions/internal/MemberVariable.h"
#include "scripting/quilox/lib/motions/internal/MotionValues.h"

// Turns the class into text for the attribute, so COMPONENT(image, UIImage) is restricted to
// "rt.UIImage".
#define COMPONENT(field, Class) RT_FIELD(field).With(ComponentRefSpecifierAttribute, "rt." #Class)
// The variadic tail swallows what only DEFINE_PROPERTY_MOTION needs. So one list can feed both
// macros, and a motion outside the list, such as IN_MotionCameraOrthoSize, can be described with
// the first four arguments alone.
#define DESCRIBE_PROPERTY_MOTION(Name, Kind, field, Class, ...) \
  RT_CLASS(Name, RT_BASES(Self::IN_PropertyMotion), COMPONENT(field, Class));
#define DESCRIBE_MEMBER_MOTION(Name, field, member) \
  RT_CLASS(Name, RT_BASES(Self::IN_ConvMotionVectorOf), RT_FIELD(field));

namespace Quillfox::Lib {

QUILLFOX_PROPERTY_MOTIONS(DESCRIBE_PROPERTY_MOTION)
QUILLFOX_MEMBER_MOTIONS(DESCRIBE_MEMBER_MOTION)
DESCRIBE_PROPERTY_MOTION(IN_MotionCameraOrthoSize, Float, camera, Camera)

RT_CLASS(IN_MotionImageGradient, RT_BASES(IN_ConvMotionGradient), COMPONENT(image, UIImage));
RT_CLASS(IN_MotionSpriteRendererGradient, RT_BASES(IN_ConvMotionGradient), COMPONENT(spriteRenderer, SpriteRenderer));
RT_CLASS(IN_MotionRectTransformAnchorPos, RT_BASES(IN_ConvMotionVector3), COMPONENT(rectTransform, RectTransform),
         RT_FIELD(useTransform), COMPONENT(fromTransform, RectTransform).With(IgnoreCodeGenerationAttribute),
         COMPONENT(toTransform, RectTransform).With(IgnoreCodeGenerationAttribute));
RT_CLASS(IN_MotionRectTransformAnchorPosXYZ, RT_BASES(IN_AxisMotion), COMPONENT(rectTransform, RectTransform),
         RT_FIELD(axis));
RT_CLASS(IN_MotionRectTransformPivotXY, RT_BASES(IN_AxisMotion), COMPONENT(rectTransform, RectTransform),
         RT_FIELD(axis));
RT_CLASS(IN_MotionScrollRectNormalizedPosHV, RT_BASES(Self::IN_PropertyMotion), COMPONENT(scrollRect, ScrollView),
         RT_FIELD(axis2D));
RT_CLASS(IN_MotionTxtMeshCounter, RT_BASES(Self::IN_PropertyMotion), COMPONENT(currentTxtMesh, Text), RT_FIELD(prefix),
         RT_FIELD(isInt));
RT_CLASS(IN_ScreenAdaptedMotion, RT_BASES(Self::IN_PropertyMotion), COMPONENT(camera, Camera),
         RT_FIELD(screenAdapterType));
RT_CLASS(IN_MotionCameraOrthoSizeScreenAdapter, RT_BASES(IN_ScreenAdaptedMotion));
RT_CLASS(IN_MotionCameraFieldOfViewScreenAdapter, RT_BASES(IN_ScreenAdaptedMotion));

namespace {

namespace Adapters = ::Kestrum::Nimbo::ScreenAdapter;

// Tells what Apply of a listed motion does when its component is missing: Skip leaves the step
// without effect, Fail reports it through FailUnexpectedly.
enum WithoutComponent { Skip, Fail };

rt::PropertyId GlowColorId() {
  // Built at the first call and kept, so that a motion writing the color at each step does not
  // build the id from its name again.
  static const rt::PropertyId id("_GlowColor");
  return id;
}

rt::Color32 WithAlpha(rt::Color32 color, float alpha) {
  // The alpha takes the same conversion to a byte as a whole color would, while the other three
  // channels keep their exact bytes instead of going through floats and back.
  color.a = rt::Color{.a = alpha}.To32().a;
  return color;
}

std::optional<float> ReadOrthoSize(const rt::Ref<ComponentRef>& camera) {
  auto it = ComponentIn<rt::Camera>(camera);
  // A perspective camera counts as having no value, just like a missing one, because its
  // orthographic size has no effect on what it shows.
  return it && it->GetIsOrthographic() ? std::optional(it->GetOrthographicSize()) : std::nullopt;
}

// Treats the two misfits differently: a missing camera is passed over silently, while a
// perspective one fails the motion.
void ApplyOrthoSize(IN_MotionBaseComposite& motion, const rt::Ref<ComponentRef>& camera, float value) {
  if (auto it = ComponentIn<rt::Camera>(camera))
    it->GetIsOrthographic() ? it->SetOrthographicSize(value) : motion.FailUnexpectedly();
}

}  // namespace

// `read` and `write` are pasted in as code, so they may use `it`, and `write` also `value`. Keep
// `write` a single statement without an `if` of its own: the `else` that follows would not compile
// after two statements, and would bind to an inner `if`, so that a missing component would no
// longer fail.
#define DEFINE_PROPERTY_MOTION(Name, Kind, field, Class, without, read, write) \
  auto Name::Read()->std::optional<Value> {                                    \
    auto it = ComponentIn<rt::Class>(field);                                   \
    return it ? std::optional(read) : std::nullopt;                            \
  }                                                                            \
  void Name::Apply(Value value) {                                              \
    if (auto it = ComponentIn<rt::Class>(field))                               \
      write;                                                                   \
    else if (without == Fail)                                                  \
      FailUnexpectedly();                                                      \
  }
QUILLFOX_PROPERTY_MOTIONS(DEFINE_PROPERTY_MOTION)

#define DEFINE_MEMBER_MOTION(Name, field, member)                        \
  rt::Ref<VariableReferenceBase> Name::GetResultRef() {                  \
    return MemberVariable<VariablePropValVector2RefType>(field, member); \
  }
QUILLFOX_MEMBER_MOTIONS(DEFINE_MEMBER_MOTION)

std::optional<float> IN_MotionCameraOrthoSize::Read() { return ReadOrthoSize(camera); }

void IN_MotionCameraOrthoSize::Apply(float value) { ApplyOrthoSize(*this, camera, value); }

void IN_MotionImageGradient::Apply(rt::Color value) {
  if (auto it = ComponentIn<rt::UIImage>(image)) it->SetColor(value);
}

void IN_MotionSpriteRendererGradient::Apply(rt::Color value) {
  if (auto it = ComponentIn<rt::SpriteRenderer>(spriteRenderer)) it->color = value;
}

rt::Ref<Vector3Ref> IN_MotionRectTransformAnchorPos::PositionOf(const rt::Ref<ComponentRef>& owner) {
  return MemberVariable<VariablePropValVector3RefType>(owner, "anchoredPosition3D");
}

std::optional<rt::Vector3> IN_MotionRectTransformAnchorPosXYZ::ReadVector() {
  auto it = ComponentIn<rt::RectTransform>(rectTransform);
  return it ? std::optional(it->GetAnchoredPosition3D()) : std::nullopt;
}

void IN_MotionRectTransformAnchorPosXYZ::WriteVector(rt::Vector3 value) {
  ComponentIn<rt::RectTransform>(rectTransform)->SetAnchoredPosition3D(value);
}

std::optional<rt::Vector3> IN_MotionRectTransformPivotXY::ReadVector() {
  auto it = ComponentIn<rt::RectTransform>(rectTransform);
  // The pivot has two components, so z is filled with 0 to fit the vector that an axis motion
  // works on; WriteVector drops it again.
  return it ? std::optional(rt::Vector3{it->GetPivot().x, it->GetPivot().y}) : std::nullopt;
}

void IN_MotionRectTransformPivotXY::WriteVector(rt::Vector3 value) {
  ComponentIn<rt::RectTransform>(rectTransform)->SetPivot(value.XY());
}

std::optional<float> IN_MotionScrollRectNormalizedPosHV::Read() {
  auto it = ComponentIn<rt::ScrollView>(scrollRect);
  if (!it) return std::nullopt;
  // An axis other than X is taken as vertical, here and in Apply alike.
  return axis2D == Axis2D::X ? it->GetHorizontalNormalizedPosition() : it->GetVerticalNormalizedPosition();
}

void IN_MotionScrollRectNormalizedPosHV::Apply(float value) {
  auto it = ComponentIn<rt::ScrollView>(scrollRect);
  if (!it) return;
  // An ease may overshoot; a value of 1.1 is held at 1, so the content stops at its edge.
  value = rt::Clamp01(value);
  axis2D == Axis2D::X ? it->SetHorizontalNormalizedPosition(value) : it->SetVerticalNormalizedPosition(value);
}

void IN_MotionTxtMeshCounter::Apply(float value) {
  auto it = ComponentIn<rt::Text>(currentTxtMesh);
  if (!it) return;
  // Whole numbers are rounded up, so 2.1 shows as 3. A count down to 0 thus shows 1 until it has
  // arrived, and a count up from 0 shows 1 as soon as it has started.
  std::string number = isInt ? rt::ToText(rt::ToInt(std::ceil(value))) : rt::ToText(value, "F2");
  it->SetText(prefix->GetValue().value_or("") + number);
}

void IN_ScreenAdaptedMotion::StartComposition() {
  IN_PropertyMotion::StartComposition();
  // Comes after the base call so that this target is the one that stays. The inner motion gets the
  // reference, not a number, and so sees the value that BeforeBegin puts into it.
  _motion->to = _adaptedTo;
}

void IN_ScreenAdaptedMotion::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  InitializeAs("to", to, ctx, onlyEssentials);
}

void IN_ScreenAdaptedMotion::BeforeBegin() {
  // Along a curve there is no target to adapt, and `to` may then be left unset.
  if (method == IN_MotionBase::Method::AlongCurve) return;
  float target = Require(to, "to");
  // A camera that stands exactly at the plain target keeps it: with a target of 5, a current size
  // of 5 stays 5, while from 4 the motion heads for the adapted value of 5. A Read without a value
  // equals no number, so it leads to the adapted target too.
  _adaptedTo->SetValue(Read() == target ? target : Adapt(target, Adapters::GetReferenceAspect(screenAdapterType)));
}

// Works on the target only; the start of the motion is not converted here.
float IN_MotionCameraOrthoSizeScreenAdapter::Adapt(float value, float designAspect) const {
  return Adapters::CameraScreenAdapterV2::CalOrthographicSize(value, designAspect);
}

std::optional<float> IN_MotionCameraOrthoSizeScreenAdapter::Read() { return ReadOrthoSize(camera); }

void IN_MotionCameraOrthoSizeScreenAdapter::Apply(float value) { ApplyOrthoSize(*this, camera, value); }

float IN_MotionCameraFieldOfViewScreenAdapter::Adapt(float value, float designAspect) const {
  return Adapters::CameraScreenAdapterV2::CalFOV(value, designAspect);
}

std::optional<float> IN_MotionCameraFieldOfViewScreenAdapter::Read() {
  auto it = ComponentIn<rt::Camera>(camera);
  // The mirror of ReadOrthoSize: here an orthographic camera is the one without a value, as its
  // field of view does not shape the picture.
  return it && !it->GetIsOrthographic() ? std::optional(it->GetFieldOfView()) : std::nullopt;
}

void IN_MotionCameraFieldOfViewScreenAdapter::Apply(float value) {
  // Unlike ApplyOrthoSize, this passes over a camera of the wrong kind without failing the motion.
  if (auto it = ComponentIn<rt::Camera>(camera); it && !it->GetIsOrthographic()) it->SetFieldOfView(value);
}

}  // namespace Quillfox::Lib
