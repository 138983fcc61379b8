#pragma once
#include "engine/graphics/RenderTexture.h"
#include "engine/render/MeshRenderer.h"
#include "engine/render/SpriteRenderer.h"
#include "engine/scene/Behaviour.h"

namespace Kestrum::Modules::Effect {

// Shows a picture as if on water: touches raise ripples that bend it.
class EffectRipple : public rt::Behaviour {
  RT_OBJECT(EffectRipple)
  rt::Ref<rt::Texture> texture;
  float textureScale = 1;    // 1 shows 100 pixels as one unit
  float gridSize = 8;        // pixels between the points that move
  float rippleStrength = 8;  // the higher, the longer ripples last; 0 is for still water, and a scene's 1 counts as 8
  rt::Vector2 anchor{0.5f, 0.5f};

  // None is ignored once a picture is shown.
  void SetTexture(const rt::Ref<rt::Texture>& value);
  void SetAnchor(float x, float y);
  // From 1 down there are no ripples.
  void SetRippleStrength(float strength) { rippleStrength = strength > 1 ? strength : 0; }
  // Presses the water down around a point of the screen. The radius is in pixels of the picture.
  void DoTouch(rt::Vector2 screenPosition, float strength = 512, float radius = 10);
  // The same under the pointer.
  void DoTouch(float strength = 512, float radius = 10);

 protected:
  void OnCreated() override;
  void OnFrame() override;

 private:
  void BuildGrid();
  void Step();

  int col = 2, row = 2;  // points along x and y
  float width = -1, height = -1;
  std::vector<rt::Vector3> vertices;
  std::vector<rt::Vector2> uvs, org_uvs;
  std::vector<float> m_srcMat, m_dstMat;  // how high the water stands at each point, now and in the next step
  rt::Ref<rt::Mesh> mesh;
  rt::Ref<rt::Material> material;
  float m_gridSize = 0;  // in units
  float m_ratio = 0;     // units in a pixel
  float m_time = 0;
};

// A surface that is shown as a sprite, and onto which other sprites are stamped.
class DrawTexture : public rt::Component {
  RT_OBJECT(DrawTexture)
  rt::Vector2 size;  // in units, of 100 pixels each
  rt::Vector2 anchor{0.5f, 0.5f};

  // Stamps the object's sprite where it is.
  void Draw(const rt::Ref<rt::SceneObject>& object);
  void Clear();
  void SetAnchor(rt::Vector2 value);
  const rt::Ref<rt::RenderTexture>& GetRenderTexture() const { return _surface; }
  // Gives the surface's memory back. Nothing can be drawn from then on.
  void Release();

 protected:
  void OnCreated() override;
  void OnDestroyed() override { Release(); }

 private:
  rt::Vector2Int GetPixels() const;
  void MakeSurface();
  void RebuildSprite();

  rt::Ref<rt::RenderTexture> _surface;
  rt::Ref<rt::SpriteRenderer> spr;
};

}  // namespace Kestrum::Modules::Effect
