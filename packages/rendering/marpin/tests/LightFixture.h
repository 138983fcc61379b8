#pragma once
#include "engine/graphics/GraphicsCapabilities.h"
#include "engine/graphics/Texture2D.h"
#include "rendering/corvane/rendering/lighting/CorvaneLightingPass.h"
#include "rendering/marpin/tests/PipelineFixture.h"

namespace test {

// The pipeline's scene with lit surfaces, no ambient light, and atlases of 512 pixels.
class LightFixture : public PipelineFixture {
 protected:
  using Resolution = ::Corvane::Rendering::TextureResolution;

  LightFixture() {
    rt::RenderSettings::Get().ambientLight = rt::Color::Black();
    settings->SetShadowmapResolution(Resolution::_512);
    settings->SetLightCookiesResolution(Resolution::_512);
  }
  static rt::Ref<rt::Material> Lit(rt::Color color = rt::Color::White()) {
    auto material = rt::New<rt::Material>(rt::Shader::Find(color.a < 1 ? "Corvane/Lit Transparent" : "Corvane/Lit"));
    material->SetColor(color);
    return material;
  }
  static rt::Ref<rt::Light> AddLight(rt::LightType type, rt::Vector3 position, rt::Vector3 angles = {90, 0, 0}) {
    auto light = rt::New<rt::SceneObject>("lamp")->AddComponent<rt::Light>();
    light->type = type;
    light->GetTransform()->SetPositionAndRotation(position, rt::Quaternion::Euler(angles));
    return light;
  }
  static rt::Ref<rt::Texture2D> Plain(int side, rt::Color32 color) {
    auto texture = rt::New<rt::Texture2D>(side, side);
    texture->SetPixels(std::vector(side * side, color));
    return texture;
  }

  // These return what the last frame recorded.
  static bool WasEnabled(rt::PropertyId keyword) {
    return std::ranges::any_of(Recorded<rt::command::SetKeyword>(),
                               [&](auto* set) { return set->on && set->id == keyword.value; });
  }
  template <class T = rt::Vector4>
  static std::vector<T> Sent(rt::PropertyId name) {
    std::vector<T> values;
    for (auto* set : Recorded<rt::command::SetGlobal>()) {
      if (set->id == name.value) values.push_back(std::get<T>(set->value));
    }
    return values;
  }
  static std::optional<rt::RenderTextureDescriptor> Taken(rt::PropertyId name) {
    for (auto* taken : Recorded<rt::command::GetTemporary>()) {
      if (taken->id == name.value) return taken->descriptor;
    }
    return {};
  }
};

}  // namespace test
