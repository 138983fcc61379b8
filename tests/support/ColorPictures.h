#pragma once
#include <algorithm>

#include "engine/graphics/GraphicsDevice.h"
#include "engine/render/Camera.h"
#include "engine/render/MeshRenderer.h"
#include "engine/render/RenderPipeline.h"
#include "tests/support/KeepPicture.h"

// Small scenes in plain colours, and their pictures read as letters.
//
//   test::Show(rt::MakeQuad(), test::Flat({1, 0, 0, 1}));
//   EXPECT_EQ(test::Look(test::MakeCamera(1)).At(0.5f, 0.5f), 'r');
namespace test {

struct Picture : rt::Image {
  // The folder that KESTRUM_PICTURES names gets the picture too, if it has a name.
  explicit Picture(const rt::TargetId& target, const std::string& name = "")
      : Image(rt::GraphicsDevice::Get().ReadPixels(target)) {
    if (!name.empty()) KeepPicture(*this, name);
  }
  // The nearest of black (k), red, green, yellow, blue, magenta, cyan and white.
  static char Letter(rt::Color32 c) { return "krgybmcw"[c.r / 128 + c.g / 128 * 2 + c.b / 128 * 4]; }
  // Places run from 0 to 1, from the lower left corner.
  rt::Color32 ColorAt(float x, float y) const { return pixels.at(int(y * height) * width + int(x * width)); }
  char At(float x, float y) const { return Letter(ColorAt(x, y)); }
  int Count(char letter) const { return int(std::ranges::count(pixels, letter, Letter)); }
};

// An unlit material.
inline rt::Ref<rt::Material> Flat(rt::Color color) {
  auto material = rt::New<rt::Material>(rt::Shader::Find("Sprites/Default"));
  material->SetColor(color);
  return material;
}

inline rt::Ref<rt::SceneObject> Show(const rt::Ref<rt::Mesh>& mesh, const rt::Ref<rt::Material>& material,
                                     rt::Vector3 position = {}) {
  auto object = rt::New<rt::SceneObject>("thing");
  object->GetTransform()->SetPosition(position);
  object->AddComponent<rt::MeshFilter>()->mesh = mesh;
  object->AddComponent<rt::MeshRenderer>()->SetSharedMaterial(material);
  return object;
}

// An orthographic camera that looks at the origin from -z, over black, and draws into a texture.
inline rt::Ref<rt::Camera> MakeCamera(float halfHeight, int pixels = 128) {
  rt::GraphicsDevice::Get();
  auto camera = rt::New<rt::SceneObject>("camera")->AddComponent<rt::Camera>();
  camera->GetTransform()->SetPosition({0, 0, -5});
  camera->SetIsOrthographic(true);
  camera->SetOrthographicSize(halfHeight);
  camera->SetClearFlags(rt::CameraClear::SolidColor);
  camera->SetBackgroundColor({0, 0, 0, 1});
  camera->SetTargetTexture(rt::New<rt::RenderTexture>(pixels, pixels));
  return camera;
}

inline Picture Look(const rt::Ref<rt::Camera>& camera, const std::string& name = "") {
  rt::RenderLoop::Render(camera);
  return Picture(camera->GetTargetTexture(), name);
}

}  // namespace test
