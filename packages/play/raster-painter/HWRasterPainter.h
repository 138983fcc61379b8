#pragma once
#include <map>

#include "engine/assets/TextAsset.h"
#include "engine/graphics/CommandBuffer.h"
#include "engine/graphics/Texture2D.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/content/Property.h"

namespace Kestrum::RasterPainter {

// Throws brushes onto its object's mesh as a slide projector would, and paints them into the mesh's texture on the
// graphics device. Brushes and targets are textures that it keeps by name.
//
//   painter->Initialize();
//   painter->Alloc("skin", painter->GetWidth(), painter->GetHeight(), true);
//   painter->ClearRenderTarget("skin", white);
//   painter->Alloc("dot", 32, 32, false);
//   painter->Write(dot, "dot");
//   painter->Draw("dot", "skin", false, eye, direction, 0.2f, 10, up, true);
//   material->SetMainTexture(painter->Peek("skin"));
//
// On an opaque object a wipe brings back what the target was last cleared to. Elsewhere it makes the target clear, such
// as the cover of a scratch card, or the mud that a shader lays over the main texture: a shader of such a layer reads
// its alpha. A skin that begins clear is best cleared to white with alpha 0: that colour shows in the edges of its
// paint. Its kernels are the resource "RasterPainter/Core", and Paint.glsl beside it says how colours are blended.
class HWRasterPainter : public rt::Behaviour {
  RT_OBJECT(HWRasterPainter)
  enum class States { NONE, INITIALIZING, COMMON };
  RT_NESTED_ENUM(States, NONE, INITIALIZING, COMMON)

  // The position of every texel on the mesh, worked out beforehand: x, y and z, row by row from the bottom, with NaN
  // where no triangle lies. They are 16-bit floats with m_LowPrecision, else 32-bit ones.
  rt::Ref<rt::TextAsset> m_Asset;
  bool m_LowPrecision = true;
  rt::Ref<rt::Mesh> m_Mesh;
  int m_Channel = 0;  // the set of texture coordinates that is painted in

  AUTHORED_PROPERTY(rt::Ref<rt::ComputeShader>, Core)
  bool GetLowPrecision() const { return m_LowPrecision; }
  const rt::Ref<rt::Mesh>& GetMesh() const { return m_Mesh; }
  int GetChannel() const { return m_Channel; }
  States GetState() const { return m_State; }
  // The size of every target. Setting it is an InvalidOperationException unless the state is NONE.
  int GetWidth() const { return m_Width; }
  void SetWidth(int width);
  int GetHeight() const { return m_Height; }
  void SetHeight(int height);
  // With UseDepth, what the mesh itself hides from the projector gets no paint. The bias is a share of its reach.
  AUTHORED_PROPERTY(bool, UseDepth, false)
  AUTHORED_PROPERTY(float, DepthBias, 0.001f)
  AUTHORED_PROPERTY(rt::Color, BaseColor, rt::Color::White())
  AUTHORED_PROPERTY(bool, SingleChannel, false)

  // Whether the device can run the painter. The first call compiles all kernels.
  bool IsSupported() const;
  bool IsBaked() const;

  // Find out where each texel lies on the mesh: at once; in level x level slices, one a frame; or in such slices as the
  // caller steps the routine. A later initialisation and Dispose end an earlier one without its callback. Missing
  // kernels, triangles or texture coordinates are an InvalidOperationException.
  void Initialize();
  void Initialize(int level, rt::Action<> callback);
  rt::Routine InitializeAsync(int level, rt::Action<> callback);
  void Dispose();

  // Makes a texture unless the name has one. Targets need `unorderAccess`, which lets kernels write them.
  void Alloc(const std::string& name, int width, int height, bool unorderAccess);
  // These do nothing for an unknown name. A texture that Peek returned stays with whoever holds it.
  void Free(const std::string& name);
  rt::Ref<rt::RenderTexture> Peek(const std::string& name) const;
  void ClearRenderTarget(const std::string& name, rt::Color color);
  void Write(const rt::Ref<rt::Texture2D>& source, const std::string& name);
  void Write(const rt::Ref<rt::RenderTexture>& source, const std::string& name);
  void Read(const std::string& name, const rt::Ref<rt::Texture2D>& buffer);
  void Read(const std::string& name, const rt::Ref<rt::RenderTexture>& buffer);

  // Paints or wipes one stamp; nothing happens before the state is COMMON. The projector is given in world space. Its
  // picture is `projectionSize` high: everywhere when it is orthographic, else at a distance of 1. A brush that is
  // wider in shape than the target is made smaller, to fit in.
  void Draw(const std::string& brushName, const std::string& targetName, bool isWipe, rt::Vector3 origin,
            rt::Vector3 direction, float projectionSize, float clipDistance, rt::Vector3 upwards, bool orthographic);

  // While the profiler is open, the device's work is marked with the names of the operations.
  static void OpenProfiler();
  static void CloseProfiler();

 protected:
  void OnFrame() override;
  void Rest(bool forGood) override;

 private:
  using Buffer = rt::Ref<rt::GraphicsBuffer>;
  using Texture = rt::Ref<rt::RenderTexture>;
  void UploadMesh();
  void LoadBaked();
  void PrecomputeSlice(int column, int row, int level);
  void ComputeBounds();
  void ReleaseGeometry();
  struct Named {
    Texture texture;
    rt::Color ground;  // what it was cleared to
    Texture depth;     // of the mesh, as a projector with this brush sees it
  };
  void DrawDepth(Named& brush, const rt::Matrix4x4& mvp);

  int m_Width = 64, m_Height = 64;

  States m_State = States::NONE;
  rt::Routine m_Initializer;
  int _generation = 0;  // counts initialisations and disposals, so that an outdated routine knows
  Buffer m_RawPositions, m_RawIndices, m_RawUVs;
  Texture m_Positions;
  Texture m_MinimumPositions, m_MaximumPositions;  // of each tile of 8 x 8 texels
  std::map<std::string, Named> m_Targets;
};

}  // namespace Kestrum::RasterPainter
