#pragma once
#include "engine/graphics/Material.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/EditorHooks.h"

namespace Marpin::Rendering {

// Throws a picture along its forward axis onto what lies inside its box. It takes a DecalFeature in the pipeline asset,
// a camera with a depth texture, and a material of a shader such as "Marpin/Decal".
class DecalProjector : public rt::Behaviour, public rt::IEditorHooks {
  RT_OBJECT(DecalProjector)
  // Returns the enabled ones in the order in which they were enabled.
  static const std::vector<rt::Ref<DecalProjector>>& GetProjectors();

  float GetWidth() const { return m_Width; }
  void SetWidth(float width) { m_Width = std::max(width, 0.0f); }
  float GetHeight() const { return m_Height; }
  void SetHeight(float height) { m_Height = std::max(height, 0.0f); }
  float GetDistance() const { return m_Distance; }
  void SetDistance(float distance) { m_Distance = std::max(distance, 0.0f); }
  // The middle of the box lies here, in shares of its size.
  rt::Vector3 GetPivot() const { return m_Pivot; }
  void SetPivot(rt::Vector3 pivot) { m_Pivot = pivot; }
  const rt::Ref<rt::Material>& GetMaterial() const { return m_Material; }
  void SetMaterial(const rt::Ref<rt::Material>& material) { m_Material = material; }

  // The picture fades over this share of the distance towards both ends of the box.
  float GetFadeOff() const { return m_FadeOff; }
  void SetFadeOff(float share) { m_FadeOff = ToShare(share); }
  // Where the camera pre-renders normals, a surface shows nothing while the cosine with which it faces the projector is
  // below the cut-off, and all from the fade-off above that.
  bool GetNormalFade() const { return m_NormalFade; }
  void SetNormalFade(bool fades) { m_NormalFade = fades; }
  float GetNormalCutOff() const { return m_NormalCutOff; }
  void SetNormalCutOff(float cosine) { m_NormalCutOff = ToShare(cosine); }
  float GetNormalFadeOff() const { return m_NormalFadeOff; }
  void SetNormalFadeOff(float range) { m_NormalFadeOff = ToShare(range); }

  // These follow the box once a frame. The matrix places a cube of size 1.
  const rt::Matrix4x4& GetLocalToWorld() const { return m_LocalToWorld; }
  const rt::Bounds& GetBounds() const { return m_Bounds; }

  void OnDrawGizmosSelected() override;

 protected:
  void OnEnabled() override;
  void OnLateFrame() override { UpdateLocation(); }
  void OnDisabled() override;

 private:
  static float ToShare(float value) { return std::clamp(value, 0.001f, 1.0f); }
  rt::Bounds GetLocalBox() const;
  void UpdateLocation();

  float m_Width = 1, m_Height = 1, m_Distance = 1, m_FadeOff = 0.1f;
  bool m_NormalFade = false;
  float m_NormalCutOff = 0.02f, m_NormalFadeOff = 0.05f;
  rt::Vector3 m_Pivot{0, 0, 0.5f};
  rt::Ref<rt::Material> m_Material;
  rt::Matrix4x4 m_LocalToWorld;
  rt::Bounds m_Bounds;
};

}  // namespace Marpin::Rendering
