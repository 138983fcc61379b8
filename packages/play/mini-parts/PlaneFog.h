#pragma once
#include "engine/graphics/CommandBuffer.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/content/Property.h"

// Fog over a level map, which clears around units. Shaders read it through "PlaneFog/Fog.glsl"; the shader
// "PlaneFog/Cover" draws it on any mesh that is laid over the map.
namespace App::Main::TinyModule::PlaneFog {

// Clears the fog around its object while it is enabled.
class PlaneFogUnit : public rt::Behaviour {
  RT_OBJECT(PlaneFogUnit)
  // There is no fog within the inner radius; it comes back over the fade radius beyond that.
  AUTHORED_SETTING(float, InnerRadius, 1, 0)
  AUTHORED_SETTING(float, FadeRadius, 2, 0)

 protected:
  void OnEnabled() override;
  void OnDisabled() override;
};

// Keeps the fog's texture for a square around its object. There is one at a time: a second is destroyed, unless the
// first one goes in the frame in which it comes.
class PlaneFogManager : public rt::Behaviour {
  RT_OBJECT(PlaneFogManager)
  struct Constants {
    static inline const rt::PropertyId Keyword{"_PLANE_FOG"}, Color{"_PlaneFogColor"}, Texture{"_PlaneFogTexture"},
        Centers{"_PFCenters"}, Radiuses{"_PFRadiuses"}, Params{"_PlaneFogParams"};
  };
  static rt::Ref<PlaneFogManager> GetInstance();

  void Show();
  void Hide();

  AUTHORED_SETTING(int, FogTextureWidth, 1024, 4)
  AUTHORED_SETTING(int, FogTextureHeight, 1024, 4)
  // Half the side of the square.
  AUTHORED_SETTING(int, MapSize, 32, 1)
  AUTHORED_PROPERTY(rt::Color, FogColor, 0.4675f, 0.626875f, 0.85f, 1)

 protected:
  void OnCreated() override;
  void OnEnabled() override;
  void OnFrame() override;
  void OnDisabled() override { Hide(); }
  void OnDestroyed() override;

 private:
  friend class PlaneFogUnit;
  rt::Routine GiveWay();
  static void Register(PlaneFogUnit* unit);
  static void Unregister(PlaneFogUnit* unit);
  rt::Ref<rt::RenderTexture> TakeTexture() const;
  void ReplaceTexture(rt::Ref<rt::RenderTexture> texture);
  void ClearAroundUnits(float scale, rt::Vector3 middle);
  void DrawBatch();
  void Execute();

  bool m_ShowOnEnable = true;
  rt::Ref<rt::Shader> m_FogShader;  // "PlaneFog/Clear" where none is authored

  rt::Ref<rt::RenderTexture> m_FogTexture;
  std::vector<rt::Vector4> m_Centers{4}, m_Radiuses{4};  // Each entry holds two units.
  bool m_IsShow = false;
  rt::Ref<rt::Material> m_FogMaterial;
  rt::TextureFormat m_FogTextureFormat = rt::TextureFormat::R8;
  rt::Ref<rt::CommandBuffer> _commands = rt::New<rt::CommandBuffer>();
};

}  // namespace App::Main::TinyModule::PlaneFog
