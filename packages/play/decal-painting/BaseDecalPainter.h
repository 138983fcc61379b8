#pragma once
#include "engine/render/Renderer.h"
#include "engine/scene/content/Authored.h"
#include "engine/scene/content/Property.h"
#include "play/decal-painting/DecalSetter.h"

namespace DecalPainting {

// Where a stamp comes from, in world space, and the layer that it goes to. It reaches as far as `clipDistance`, or
// without one just to the point at `distance`.
struct Projection {
  using Vector3 = rt::Vector3;
  Projection(const rt::Ray& ray, float distance, float clipDistance, Vector3 upwards, bool orthographic, int index = 0);
  Projection(const rt::Ray& ray, float distance, Vector3 upwards, bool orthographic, int index = 0);
  Projection(Vector3 origin, Vector3 point, float clipDistance, Vector3 upwards, bool isOrthographic, int index = 0);
  Projection(Vector3 origin, Vector3 point, Vector3 upwards, bool isOrthographic, int index = 0);
  // Orthographic, from the tip of the normal down onto the point.
  Projection(Vector3 point, Vector3 normal, float clipDistance, Vector3 upwards, int index = 0);
  Projection(Vector3 point, Vector3 normal, Vector3 upwards, int index = 0);

  Vector3 origin, direction, upwards;
  float distance, clipDistance;
  bool orthographic;
  int index;
};

// Stamps pictures onto its object and rubs them off again. They are kept in layers: textures that the object's material
// shows, each with one snapshot to go back to.
//
//   painter->GetPainter()->SetMainTexture(sticker);
//   painter->Record();
//   painter->Draw(hit.point, hit.normal, 2.0f, rt::Vector3::Up());
//   painter->Undo();
//
// The shaders "DecalPainting/Painter" and "DecalPainting/Wiper" and the compute shader "DecalPainting/Setter" come with
// it. The device is asked and the way of merging is chosen when the component is created.
class BaseDecalPainter : public rt::Component, public rt::ISaveCallbacks {
  RT_OBJECT(BaseDecalPainter)
  using Texture = rt::Ref<rt::RenderTexture>;

  rt::Ref<rt::ComputeShader> m_SetterCore;  // without it the processor merges

  // The material's texture property and the filter of each layer. The number of layers is settled at the first use.
  std::vector<std::string>& GetPropertyNames() { return m_PropertyNames; }
  std::vector<rt::FilterMode>& GetFilters() { return m_Filters; }
  // The height of a stamp in the world. A picture that is wider in shape than the layers is made smaller, to fit in.
  AUTHORED_SETTING(float, ProjectionSize, 0.5f, 0.01f)
  // The size of the layers. After a change each one is empty at its next use.
  AUTHORED_SETTING(int, Width, 64, 16)
  AUTHORED_SETTING(int, Height, 64, 16)
  AUTHORED_PROPERTY(rt::Ref<rt::Material>, Painter)
  AUTHORED_PROPERTY(rt::Ref<rt::Material>, Wiper)
  AUTHORED_PROPERTY(rt::Ref<rt::Mesh>, TargetMesh)
  // What a new or cleared layer shows. While it is (0, 0, 0, 0), that is the texture which the material had before the
  // painter came, in the material's "_Color", which turns white: it would tint the stickers. One that is set later
  // tints the whole layer. Without a texture that colour alone is shown, but a white transparent material begins clear.
  // Soft edges mix with this colour even where it is transparent, so a clear layer in the stickers' own colour leaves
  // them no dark rim.
  AUTHORED_PROPERTY(rt::Color, BaseDefaultColor)
  // The last stamp as the projector saw it, and the mesh's texture coordinates under it.
  const Texture& GetResult() const { return m_Result; }
  const Texture& GetUVMapping() const { return m_UVMapping; }

  // Both take the arguments of any constructor of Projection, and do nothing for a layer that does not exist.
  void Draw(const auto&... where) { Render(Projection(where...), m_Painter, IDecalSetter::OP::ADD); }
  void Wipe(const auto&... where) { WipeAt(Projection(where...)); }

  // These log an error for a layer that does not exist.
  void Clear(int index = 0);
  void Record(int index = 0);
  void ClearRecording(int index = 0);
  // Goes back to the snapshot, which stays.
  void Undo(int index = 0);
  void Load(const rt::Ref<rt::Texture>& texture, int index = 0);
  // Reads the layer into the lower left corner of the texture; nothing happens for a layer that was never used.
  void Save(const rt::Ref<rt::Texture2D>& texture, int index = 0);

  // Find out whether the device has the formats, and whether the kernels really write on it.
  void StartCheck();
  bool EndCheck();

  void BeforeSave() override;
  void AfterLoad() override {}

 protected:
  void OnCreated() override;
  void OnDestroyed() override;

 private:
  void WipeAt(const Projection& projection);
  void Render(const Projection& projection, const rt::Ref<rt::Material>& material, IDecalSetter::OP operation);
  void SetUpProjector(rt::CommandBuffer& commands, const Projection& projection) const;
  bool HasLayer(int index) const;
  bool CheckLayer(int index, std::string_view operation) const;
  // Makes the textures that work on the layer needs. Returns false when there is no material to show it.
  bool EnsureResult(int index);
  rt::FilterMode GetFilter(int index) const;
  rt::Ref<rt::Texture> TakeOwnTexture(rt::PropertyId property);
  // Returns the texture that a new layer shows, or none where it shows a colour.
  rt::Ref<rt::Texture> GetBeginning(int index) const;
  void Begin(int index);
  void Blit(const rt::Ref<rt::Texture>& from, const Texture& to);

  std::vector<std::string> m_PropertyNames{"_MainTex"};
  std::vector<rt::FilterMode> m_Filters{rt::FilterMode::Bilinear};

  rt::Ref<rt::Renderer> m_Renderer;
  rt::Ref<rt::Material> m_Material;
  std::vector<rt::PropertyId> m_PropertyIds;
  std::vector<rt::Ref<rt::Texture>> m_OwnTextures;  // of the material, for each layer
  std::vector<Texture> m_BaseTextures, m_PreviousTextures;
  std::vector<Texture> m_SavedLayers;  // as they were at the last copy, which may need them only when it is shown
  Texture m_Result, m_UVMapping, m_Depth, m_Checker;
  rt::Ref<IDecalSetter> m_Setter;
  bool m_RandomRW = false;  // kernels merge and copy
  bool m_MRT = false;       // one draw fills the result and the UV map
  bool m_IsValid = false;
};

}  // namespace DecalPainting
