/*
 * Draws a mirror lying on the ground through the render pipeline and reads the colours at world
 * points below it. The mirror is a very thin cube around height 0, so a thing at height 0.8 has
 * its image at -0.8. One test checks that unlit, lit and empty parts of the scene are reflected,
 * the other that an overlay camera gets a fresh reflection in every frame.
 */
#include "play/art/Mirror.h"
#include "rendering/marpin/tests/PipelineFixture.h"

namespace Kestrum::Nimbo::Art {
namespace {

using MirrorInPipeline = test::PipelineFixture;

TEST_F(MirrorInPipeline, ReflectsWhatTheAppsPipelineDraws) {
  constexpr rt::Color red{1, 0, 0, 1}, blue{0, 0, 1, 1};
  camera->SetBackgroundColor(blue);
  camera->GetTransform()->SetPosition({0, 1.5f, -4});
  camera->GetTransform()->LookAt(rt::Vector3());
  Add(rt::MakeCube(), {}, rt::New<rt::Material>(rt::Shader::Find("Kestrum/Art/Mirror")), {4, 0.001f, 4})
      ->GetSceneObject()
      ->AddComponent<Mirror>();
  Add(rt::MakeQuad(), {-0.7f, 0.8f, 1}, Unlit(red));
  auto lit = rt::New<rt::Material>(rt::Shader::Find("Corvane/Lit"));
  lit->SetColor({0, 1, 1, 1});
  Add(rt::MakeQuad(), {0.7f, 0.8f, 1}, lit);
  const auto sun = rt::New<rt::SceneObject>("sun")->AddComponent<rt::Light>();
  sun->type = rt::LightType::Directional;
  sun->color = {0, 1, 0, 1};
  const auto lamp = rt::New<rt::SceneObject>("lamp")->AddComponent<rt::Light>();
  lamp->GetTransform()->SetPosition({0.7f, 0.8f, -1});
  lamp->color = blue;

  const Picture picture = Draw();
  EXPECT_TRUE(test::IsNear(Seen(picture, {-0.7f, -0.7f, 1}), red));
  EXPECT_TRUE(test::IsNear(Seen(picture, {-0.7f, 0.8f, 1}), red));
  // The material is cyan, the sun green and the lamp blue, so losing either light would lose one
  // channel.
  EXPECT_TRUE(test::IsNear(Seen(picture, {0.7f, -0.7f, 1}), {0, 1, 1}, 0.1f)) << "in the light of the sun and the lamp";
  // The quads span -1.2 to -0.2 and 0.2 to 1.2, so x = 0 reflects the background.
  EXPECT_TRUE(test::IsNear(Seen(picture, {0, -0.7f, 1}), blue));
}

TEST_F(MirrorInPipeline, AnOverlayCameraSeesNoTrailOfWhatMoves) {
  // The base camera draws no objects, which leaves the mirror and its reflection to the overlay.
  camera->SetCullingMask(0);
  const auto overlay = AddCamera();
  ::Marpin::Rendering::MarpinRenderCamera::Of(*overlay)->SetRenderType(::Marpin::Rendering::RenderType::Overlay);
  marpin->GetOverlays() = {overlay};
  for (const auto& each : {camera, overlay}) {
    each->GetTransform()->SetPosition({0, 1.5f, -4});
    each->GetTransform()->LookAt(rt::Vector3());
  }
  Add(rt::MakeCube(), {}, rt::New<rt::Material>(rt::Shader::Find("Kestrum/Art/Mirror")), {4, 0.001f, 4})
      ->GetSceneObject()
      ->AddComponent<Mirror>();
  const auto thing = Add(rt::MakeQuad(), {-0.7f, 0.8f, 0}, Unlit({1, 0, 0, 1}))->GetTransform();
  EXPECT_GT(Seen(Draw(), {-0.7f, -0.8f, 0}).r, 0.9f);
  thing->SetPosition({0.7f, 0.8f, 0});
  const Picture picture = Draw();
  EXPECT_GT(Seen(picture, {0.7f, -0.8f, 0}).r, 0.9f);
  // The first frame put red here; it must be gone once the quad has moved to the other side.
  EXPECT_LT(Seen(picture, {-0.7f, -0.8f, 0}).r, 0.9f);
}

}  // namespace
}  // namespace Kestrum::Nimbo::Art
