/*
 * Plays motions on freshly made components and compares the property they move, frame by frame,
 * with a written trace. Towards prepares a motion, PlayOn gives it a component, and Play from the
 * base fixture puts it into a new unit and steps the loop until the unit ends. Called without an
 * instruction, Play runs the unit that is there already, which is how the tests see what a motion
 * remembers from one run to the next and how it answers when its component is gone.
 */
#include "scripting/quilox/lib/motions/ComponentMotions.h"

#include "engine/device/Screen.h"
#include "engine/render/Light.h"
#include "engine/render/MeshRenderer.h"
#include "engine/render/SpriteRenderer.h"
#include "engine/ui/CanvasGroup.h"
#include "engine/ui/ScrollView.h"
#include "engine/ui/Text.h"
#include "engine/ui/UIImage.h"
#include "scripting/quilox/lib/motions/TweenedMotions.h"
#include "scripting/quilox/lib/motions/tests/MotionTest.h"
#include "scripting/quilox/value-sources/MaterialSources.h"

namespace Quillfox::Lib {
namespace {

class ComponentMotionTest : public MotionTest {
 protected:
  // Makes a linear motion that lasts two frames, towards `to`, or through a gradient from black to red.
  template <class T, class To = std::nullptr_t>
  static rt::Ref<T> Towards(To to = nullptr, rt::Ref<T> made = rt::New<T>()) {
    made->ease = NewEaseRef(Ease::Linear);
    made->duration->SetValue(0.5f);
    // A motion type without one of these fields compiles too, as the assignment is dropped for it.
    // Without an argument `to` becomes null, for motions that take their target from elsewhere.
    if constexpr (requires { made->to; }) made->to = to;
    if constexpr (requires { made->gradient; }) {
      auto gradient = rt::New<rt::Gradient>();
      gradient->colorKeys = {{{0, 0, 0, 1}, 0}, {{1, 0, 0, 1}, 1}};
      made->gradient = rt::New<GradientRef>(rt::New<BasicGradientRefType>(gradient));
    }
    return made;
  }

  // Plays the motion on a new component of class C, and once more when that is destroyed.
  template <class C, class T, class Read>
  std::string PlayOn(rt::Ref<T> made, rt::Ref<ComponentRef> T::*field, Read read) {
    rt::Ref<C> component;
    if constexpr (std::same_as<C, rt::RectTransform>)
      component = rt::Cast<C>(Add<rt::UIImage>()->GetTransform());
    else
      component = Add<C>();
    // The motion of the visible characters counts this text as 4, as its trace shows, which is
    // fewer than its bytes in UTF-8.
    if constexpr (std::same_as<C, rt::Text>) component->SetText("añ😀");
    (*made).*field = Basic::Component(component);
    std::string trace = Play(made, [&] { return std::invoke(read, *component); });
    EXPECT_EQ(Outcome(), "Success") << made->GetType().GetName();
    // The motion still refers to the destroyed component when its unit runs again. The reading is
    // a constant then, because the component can no longer be asked.
    rt::DestroyImmediate(component->GetSceneObject());
    Play([] { return 0.f; });
    return trace + " " + Outcome();
  }
};

TEST_F(ComponentMotionTest, EachMovesItsPropertyAndHasItsAnswerToAMissingComponent) {
// The names are pasted into the class and into the pointer to its member. The argument `to` may be
// empty, and then Towards uses its null default, as for the gradients.
#define CHECK(Name, field, Class, to, read, trace) \
  EXPECT_EQ(PlayOn<rt::Class>(Towards<IN_Motion##Name>(to), &IN_Motion##Name::field, read), trace)
  auto zero = Basic::Float(0);
  // The alpha of 0 tells a colour motion from a fade: halfway from white the one gives (1 0.5 0.5
  // 0.5) and the other (1 1 1 0.5).
  auto red = Basic::Color({1, 0, 0, 0});
  auto corner = Basic::Vector2({1, 0});
  // The face colour is kept in bytes: half of 255 is 127.5, stored as 128, and 128 / 255 reads as
  // 0.502.
  auto face = [](rt::Text& text) { return rt::Color::From32(text.GetFaceColor()); };
  auto outline = [](rt::Text& text) { return float(text.GetOutlineColor().r); };
  auto glow = [](rt::Text& text) { return text.GetFontMaterial()->GetColor("_GlowColor").r; };
  auto visible = [](rt::Text& text) { return float(text.GetMaxVisibleCharacters()); };
  // A gradient ignores the white that the component starts with and shows its black key at once.
  // `swept` and `moved` already end with the answer to the missing component, while the other two
  // get theirs in the row.
  const std::string faded = "(1 1 1 1) (1 1 1 0.5) (1 1 1 0) ", tinted = "(1 1 1 1) (1 0.5 0.5 0.5) (1 0 0 0) ",
                    swept = "(0 0 0 1) (0.5 0 0 1) (1 0 0 1) Success", moved = "(0.5 0.5) (0.75 0.25) (1 0) Error";
  CHECK(CameraFieldOfView, camera, Camera, zero, &rt::Camera::GetFieldOfView, "60 30 0 Success");
  CHECK(LightColor, light, Light, red, &rt::Light::color, tinted + "Success");
  CHECK(LightIntensity, light, Light, zero, &rt::Light::intensity, "1 0.5 0 Success");
  CHECK(SpriteRendererColor, spriteRenderer, SpriteRenderer, red, &rt::SpriteRenderer::color, tinted + "Failed");
  CHECK(SpriteRendererFade, spriteRenderer, SpriteRenderer, zero, &rt::SpriteRenderer::color, faded + "Failed");
  CHECK(SpriteRendererGradient, spriteRenderer, SpriteRenderer, , &rt::SpriteRenderer::color, swept);
  CHECK(CanvasGroupFade, canvasGroup, CanvasGroup, zero, &rt::CanvasGroup::alpha, "1 0.5 0 Failed");
  CHECK(GraphicColor, graphic, Text, red, &rt::Text::GetColor, tinted + "Failed");
  CHECK(GraphicFade, graphic, Text, zero, &rt::Text::GetColor, faded + "Failed");
  CHECK(ImageColor, image, UIImage, red, &rt::UIImage::GetColor, tinted + "Failed");
  CHECK(ImageFade, image, UIImage, zero, &rt::UIImage::GetColor, faded + "Failed");
  CHECK(ImageFillAmount, image, UIImage, zero, &rt::UIImage::GetFillAmount, "1 0.5 0 Failed");
  CHECK(ImageGradient, image, UIImage, , &rt::UIImage::GetColor, swept);
  CHECK(RectTransformAnchorMin, rectTransform, RectTransform, corner, &rt::RectTransform::GetAnchorMin, moved);
  CHECK(RectTransformAnchorMax, rectTransform, RectTransform, corner, &rt::RectTransform::GetAnchorMax, moved);
  CHECK(RectTransformPivot, rectTransform, RectTransform, corner, &rt::RectTransform::GetPivot, moved);
  CHECK(RectTransformPivotXY, rectTransform, RectTransform, zero, &rt::RectTransform::GetPivot,
        "(0.5 0.5) (0.25 0.5) (0 0.5) Success");
  CHECK(RectTransformAnchorPos, rectTransform, RectTransform, Basic::Vector3({2, 4, 6}),
        &rt::RectTransform::GetAnchoredPosition3D, "(0 0 0) (1 2 3) (2 4 6) Error");
  CHECK(RectTransformAnchorPosXYZ, rectTransform, RectTransform, Basic::Float(2),
        &rt::RectTransform::GetAnchoredPosition3D, "(0 0 0) (1 0 0) (2 0 0) Success");
  CHECK(TxtMeshColor, currentTxtMesh, Text, red, &rt::Text::GetColor, tinted + "Success");
  CHECK(TxtMeshFade, currentTxtMesh, Text, zero, &rt::Text::GetColor, faded + "Success");
  CHECK(TxtMeshFontSize, currentTxtMesh, Text, zero, &rt::Text::GetFontSize, "14 7 0 Success");
  CHECK(TxtMeshFaceColor, currentTxtMesh, Text, red, face, "(1 1 1 1) (1 0.502 0.502 0.502) (1 0 0 0) Success");
  CHECK(TxtMeshFaceFade, currentTxtMesh, Text, zero, face, "(1 1 1 1) (1 1 1 0.502) (1 1 1 0) Success");
  CHECK(TxtMeshOutlineColor, currentTxtMesh, Text, red, outline, "0 128 255 Success");
  CHECK(TxtMeshGlowColor, currentTxtMesh, Text, red, glow, "0 0.5 1 Success");
  CHECK(TxtMeshMaxVisibleChars, currentTxtMesh, Text, Basic::Int(0), visible, "4 2 0 Success");
  // Halfway the count is -2.5 and is shown as -2, so a negative number is not rounded down.
  CHECK(TxtMeshCounter, currentTxtMesh, Text, Basic::Float(-5), &rt::Text::GetText, "0 -2 -5 Success");
#undef CHECK
}

TEST_F(ComponentMotionTest, ARectangleGoesFromOneRectangleToAnother) {
  auto at = [](rt::Vector3 position) {
    auto made = rt::Cast<rt::RectTransform>(Add<rt::UIImage>()->GetTransform());
    made->SetAnchoredPosition3D(position);
    return made;
  };
  auto moved = at({9, 9, 9});
  // No `to` is given: with useTransform the ends are the places of two other rectangles. FromTo
  // starts at the first of them, so the (9 9 9) of the moved one does not appear.
  auto move = Towards<IN_MotionRectTransformAnchorPos>();
  move->method = Method::FromTo;
  move->useTransform = true;
  move->rectTransform = Basic::Component(moved);
  move->fromTransform = Basic::Component(at({2, 0, 0}));
  move->toTransform = Basic::Component(at({4, 2, 6}));
  EXPECT_EQ(Play(move, [&] { return moved->GetAnchoredPosition3D(); }), "(2 0 0) (3 1 3) (4 2 6)");
}

TEST_F(ComponentMotionTest, AScrollViewIsMovedWithinItsEdges) {
  auto rectangle = [](float side) {
    auto made = rt::Cast<rt::RectTransform>(Add<rt::UIImage>()->GetTransform());
    made->SetSizeDelta({side, side});
    return made;
  };
  auto view = rectangle(100)->GetSceneObject()->AddComponent<rt::ScrollView>();
  // The content has to be larger than the view: 300 - 100 leaves 200 units to scroll, and lying in
  // the middle reads as 0.5.
  view->content = rectangle(300);
  view->content->SetParent(view->GetTransform());
  auto position = [&] { return view->GetNormalizedPosition(); };
  auto up = Towards<IN_MotionScrollRectNormalizedPosHV>(Basic::Float(1.2f));
  auto across = Towards<IN_MotionScrollRectNormalizedPos>(Basic::Vector2({1, 0}));
  up->scrollRect = across->scrollRect = Basic::Component(view);
  up->axis2D = IN_AxisMotion::Axis2D::Y;
  // Halfway is (0.5 + 1.2) / 2 = 0.85, so the target is not cut to 1 beforehand; it is the
  // position that is held at the edge.
  EXPECT_EQ(Play(up, position), "(0.5 0.5) (0.5 0.85) (0.5 1)");
  EXPECT_EQ(Play(across, position), "(0.5 1) (0.75 0.5) (1 0)");
}

TEST_F(ComponentMotionTest, TextsCountAndAreTyped) {
  auto label = Add<rt::Text>();
  auto shown = [&] { return label->GetText(); };
  auto counter = Towards<IN_MotionTxtMeshCounter>(Basic::Float(5));
  counter->currentTxtMesh = Basic::Component(label);
  counter->prefix->SetValue("x");
  counter->isInt = false;
  EXPECT_EQ(Play(counter, shown), "x0.00 x2.50 x5.00");

  label->SetText("....");
  auto typing = Towards<IN_MotionTxtMeshText>();
  typing->currentTxtMesh = counter->currentTxtMesh;
  typing->outText->SetValue("frog");
  // The tween has an ease of its own, which is three quarters through at half time.
  EXPECT_EQ(Play(typing, shown), ".... fro. frog");
  // The second run starts from the dots again, although the label says "frog" by now: the first
  // text is remembered as long as updateInitValueEverytime is off.
  EXPECT_EQ(Play(shown), ".... fro. frog");
  typing->updateInitValueEverytime = true;
  typing->outText->SetValue("newt");
  EXPECT_EQ(Play(shown), "frog newg newt");

  typing->updateInitValueEverytime = false;
  auto second = Add<rt::Text>();
  // The variable stays and its value changes, so the hosted motion has to follow it to the second
  // label and leave the first one whole.
  typing->currentTxtMesh->SetValue(second);
  Play(shown);
  EXPECT_EQ(label->GetText() + " " + second->GetText(), "newt newt");
}

TEST_F(ComponentMotionTest, ABooleanFlipsOnlyNearTheEnds) {
  auto flip = Linear<IN_MotionBool>();
  flip->resultValue = Basic::Bool(false);
  flip->to = Basic::Float(1);
  auto isOn = [&] { return float(flip->resultValue->GetValue()); };
  // Frames of 0.24 s read the motion at 0.72 and 0.96 s. The first of these still has the old
  // value, and the second has the new one although a frame is still to come.
  EXPECT_EQ(Play(flip, isOn, 0.24), "0 0 0 0 1 1");
  flip->updateInitValueEverytime = true;
  flip->to->SetValue(0);
  unit->ReInitialize({});
  // Going down, the old value is kept just as long, so the two directions do not share a threshold
  // such as one half.
  EXPECT_EQ(Play(isOn, 0.24), "1 1 1 1 0 0");
}

TEST_F(ComponentMotionTest, CamerasZoomToWhatFitsTheScreen) {
  rt::Screen::Get().SetResolution(1024, 768);
  auto camera = Add<rt::Camera>();
  auto lens = [&] { return rt::Vector2{camera->GetFieldOfView(), camera->GetOrthographicSize()}; };
  auto plain = Towards<IN_MotionCameraOrthoSize>(Basic::Float(2));
  auto size = Towards<IN_MotionCameraOrthoSizeScreenAdapter>(Basic::Float(6));
  auto angle = Towards<IN_MotionCameraFieldOfViewScreenAdapter>(Basic::Float(90));
  plain->camera = size->camera = angle->camera = Basic::Component(camera);
  camera->SetOrthographicSize(4);
  // Neither motion runs on a perspective camera: a single reading means that the unit ended
  // without a frame.
  for (rt::Ref<Instruction> each : {rt::Ref<Instruction>(plain), rt::Ref<Instruction>(size)}) {
    EXPECT_EQ(Play(each, lens), "(60 4)");
    EXPECT_EQ(Outcome(), "Failed");
  }

  camera->SetIsOrthographic(true);
  // The unit still hosts `size`, the last one of the loop. It was initialised while the camera was
  // in perspective, and is made to do so again. On this 4:3 screen its target of 6 becomes 8.
  unit->ReInitialize({.Force = true});
  EXPECT_EQ(Play(lens), "(60 4) (60 6) (60 8)");
  // The new size does not show in the trace, as the run starts from the 4 that was remembered.
  camera->SetOrthographicSize(1);
  EXPECT_EQ(Play(lens), "(60 4) (60 6) (60 8)") << "the target is not converted twice";
  EXPECT_EQ(size->to->GetValue(), 6);
  EXPECT_EQ(Play(angle, lens), "(60 8) (60 8) (60 8)");

  camera->SetIsOrthographic(false);
  unit->ReInitialize({.Force = true});
  // The factor 4/3 works on the tangent of half the angle: 90 gives tan 45 = 1, the arctangent of
  // 4/3 is 53.13, and twice that is 106.26.
  EXPECT_EQ(Play(lens), "(60 8) (83.13 8) (106.26 8)");
}

TEST_F(ComponentMotionTest, MaterialsMoveInTheRenderersCopyOrInTheAsset) {
  for (bool isShared : {false, true}) {
    rt::Ref<rt::Material> asset;
    // Binds the motion both to a renderer and to the asset it uses, and lets isSharedMaterial
    // choose. V, which is what `read` returns, also has to be the value type of the motion's
    // sources, because the casts from raw addresses below rely on it.
    auto check = [&](auto made, const std::string& ending, auto read, const char* trace) {
      using V = decltype(read(*asset));
      auto field = [&](const std::string& name) {
        // The motion is known here by a base class, so its fields are found by name, and the
        // address is taken in the part of the object that declares the field.
        auto found = made->GetType().FindField(name);
        return found->AddressIn(rt::Type::Cast(made.Get(), *found.owner));
      };
      auto source = [&](const char* of) {
        return (*static_cast<rt::Ref<VariableRef<V>>*>(field(of + ending)))->GetRefType();
      };
      SCOPED_TRACE(made->GetType().GetName());
      asset = rt::New<rt::Material>();
      asset->SetColor("_P", {1, 1, 1, 1});
      auto renderer = Add<rt::MeshRenderer>();
      renderer->SetSharedMaterials({asset});
      auto ofRenderer = rt::Cast<RenderMaterialRefType<V>>(source("renderMat"));
      auto ofAsset = rt::Cast<SharedMaterialRefType<V>>(source("sharedMat"));
      ofRenderer->renderer = renderer;
      ofAsset->material = asset;
      // "_P" was set to white above, while "_Q" is left unset, so the traces of the other types
      // start from the defaults: 0, or (1 1) for the scale.
      ofRenderer->propertyName = ofAsset->propertyName = std::same_as<V, rt::Color> ? "_P" : "_Q";
      *static_cast<bool*>(field("isSharedMaterial")) = isShared;
      std::string before = Show(read(*asset));
      // Asks the renderer anew each time, because a motion on the renderer's copy puts another
      // material in the place of the asset.
      EXPECT_EQ(Play(made, [&] { return read(*renderer->GetSharedMaterials().at(0)); }), trace);
      EXPECT_EQ(Show(read(*asset)) != before, isShared);
      // Both bindings are cut, so that whichever one is in use is missing.
      ofRenderer->renderer = nullptr;
      ofAsset->material = nullptr;
      Play([] { return 0.f; });
      EXPECT_EQ(Outcome(), "Error");
    };
// The class is looked up by its name at run time and handled through Base, so the compiler does
// not check the name. `read` is pasted behind `material.` and has to be a member call with its
// arguments.
#define CHECK(Name, Base, Ending, to, read, trace)                                                        \
  check(                                                                                                  \
      Towards<Base>(to, rt::Cast<Base>(rt::Type::Find("Quillfox.Lib.IN_Motion" #Name)->Make())), #Ending, \
      [](rt::Material& material) { return material.read; }, trace)
    CHECK(MaterialColor, IN_PropertyMotion<IN_MotionColor>, Color, Basic::Color({}), GetColor("_P"),
          "(1 1 1 1) (0.5 0.5 0.5 0.5) (0 0 0 0)");
    // A fade moves a float but goes through a colour source, hence the ending Color: red, green
    // and blue stay as they are.
    CHECK(MaterialFade, IN_PropertyMotion<IN_MotionFloat>, Color, Basic::Float(0), GetColor("_P"),
          "(1 1 1 1) (1 1 1 0.5) (1 1 1 0)");
    CHECK(MaterialGradient, IN_ConvMotionGradient, Color, nullptr, GetColor("_P"), "(0 0 0 1) (0.5 0 0 1) (1 0 0 1)");
    CHECK(MaterialFloat, IN_PropertyMotion<IN_MotionFloat>, Float, Basic::Float(2), GetFloat("_Q"), "0 1 2");
    CHECK(MaterialOffset, IN_ConvMotionVectorOf<rt::Vector2>, Offset, Basic::Vector2({2, 4}), GetTextureOffset("_Q"),
          "(0 0) (1 2) (2 4)");
    CHECK(MaterialTilling, IN_ConvMotionVectorOf<rt::Vector2>, Tilling, Basic::Vector2({3, 5}), GetTextureScale("_Q"),
          "(1 1) (2 3) (3 5)");
    CHECK(MateriaVector, IN_ConvMotionVectorOf<rt::Vector4>, Vector, Basic::Vector4({2, 4, 6, 8}), GetVector("_Q"),
          "(0 0 0 0) (1 2 3 4) (2 4 6 8)");
#undef CHECK
  }
}

}  // namespace
}  // namespace Quillfox::Lib
