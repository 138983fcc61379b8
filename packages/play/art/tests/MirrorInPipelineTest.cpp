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
  lit->SetColor({0, 1, 0, 1});
  Add(rt::MakeQuad(), {0.7f, 0.8f, 1}, lit);
  rt::New<rt::SceneObject>("sun")->AddComponent<rt::Light>()->type = rt::LightType::Directional;

  EXPECT_TRUE(test::IsNear(Seen(Draw(), {-0.7f, -0.7f, 1}), red));
  const Picture picture = Draw();
  EXPECT_TRUE(test::IsNear(Seen(picture, {-0.7f, 0.8f, 1}), red));
  EXPECT_TRUE(test::IsNear(Seen(picture, {0.7f, -0.7f, 1}), {0, 1, 0}, 0.1f)) << "in the lights of the frame before";
  EXPECT_TRUE(test::IsNear(Seen(picture, {0, -0.7f, 1}), blue));
}

}  // namespace
}  // namespace Kestrum::Nimbo::Art
