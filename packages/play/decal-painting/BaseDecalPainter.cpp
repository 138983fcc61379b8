/*
 * Projects a stamp onto a mesh and merges it into a texture that the object's material shows.
 * Render draws the mesh from the projector's view into m_Result and m_UVMapping, and the setter
 * then writes the first into the layer with the help of the second. OnCreated chooses between
 * compute kernels and the fallback, and m_RandomRW carries that choice into the way textures are
 * made and copied. EnsureResult creates the textures at first use, so drawing, recording and
 * loading pass through it first. Layers are temporary textures; BeforeSave and OnCreated carry
 * their content over to a copy.
 */
#include "play/decal-painting/BaseDecalPainter.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/device/Device.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/graphics/Immediate.h"
#include "engine/render/Camera.h"

#define SETTING(x) RT_FIELD(x).Hidden().With(rt::Serialized)

namespace DecalPainting {

// m_SavedLayers and m_OwnTextures must stay in this list. Without them a copy would lose its
// painting and would take the original's layers, which its material shows, for the material's own
// textures.
RT_CLASS(BaseDecalPainter, RT_BASES(rt::Component, rt::ISaveCallbacks), SETTING(m_PropertyNames), SETTING(m_Filters),
         SETTING(m_ProjectionSize), SETTING(m_Width), SETTING(m_Height), SETTING(m_Painter), SETTING(m_Wiper),
         SETTING(m_TargetMesh), SETTING(m_BaseDefaultColor), SETTING(m_SavedLayers), SETTING(m_OwnTextures),
         RT_FIELD(m_SetterCore), RT_PROPERTY(ProjectionSize), RT_PROPERTY(Width), RT_PROPERTY(Height),
         RT_PROPERTY(Painter), RT_PROPERTY(Wiper), RT_PROPERTY(TargetMesh), RT_PROPERTY(BaseDefaultColor),
         RT_METHOD(Clear), RT_METHOD(Record), RT_METHOD(ClearRecording), RT_METHOD(Undo));

namespace {

using Texture = BaseDecalPainter::Texture;
using Format = rt::TextureFormat;

struct Constants {
  rt::PropertyId origin = "_TempOrigin", matrix = "_TempVPMatrix", resolution = "_TempResolution";
  rt::PropertyId copySource = "_CopySource", copyDestination = "_CopyDestination", copyResolution = "_CopyResolution";
  rt::PropertyId beneath = "_Beneath", bringsBack = "_BringsBack";
};
// The ids are made at the first call, not during the start-up of the program.
const Constants& Id() {
  static const Constants ids;
  return ids;
}

// Empties the holder as it hands the texture back, so no member keeps pointing to a released
// texture and a second call finds null.
void Release(Texture& texture) { rt::RenderTexture::ReleaseUnlessHeld(std::exchange(texture, nullptr)); }

// Keeps a texture that has the size, else takes a new one and returns true.
bool Renew(Texture& texture, const rt::RenderTextureDescriptor& kind) {
  // Only the size is compared. A new filter or format for a texture that exists takes effect when
  // its size changes.
  if (texture && texture->GetWidth() == kind.width && texture->GetHeight() == kind.height) return false;
  Release(texture);
  texture = rt::RenderTexture::GetTemporary(kind);
  return true;
}

void Initialize(const Texture& texture, rt::Color color) {
  auto commands = rt::New<rt::CommandBuffer>();
  commands->SetRenderTarget({{texture, rt::LoadAction::DontCare}}, {texture});
  commands->ClearRenderTarget(false, true, color);
  rt::GraphicsDevice::Get().Execute(*commands);
}

void PlainCopy(const rt::Ref<rt::Texture>& from, const Texture& to) {
  auto commands = rt::New<rt::CommandBuffer>();
  commands->Blit(from, to);
  rt::GraphicsDevice::Get().Execute(*commands);
}

}  // namespace

// The other constructors end here. The direction is stored as given, without being normalised.
Projection::Projection(const rt::Ray& ray, float distance, float clipDistance, Vector3 upwards, bool orthographic,
                       int index)
    : origin(ray.origin),
      direction(ray.direction),
      upwards(upwards),
      distance(distance),
      clipDistance(clipDistance),
      orthographic(orthographic),
      index(index) {}
// Uses the distance as the clip distance too, so the stamp ends at the point it is aimed at.
Projection::Projection(const rt::Ray& ray, float distance, Vector3 upwards, bool orthographic, int index)
    : Projection(ray, distance, distance, upwards, orthographic, index) {}
Projection::Projection(Vector3 origin, Vector3 point, float clipDistance, Vector3 upwards, bool isOrthographic,
                       int index)
    : Projection(rt::Ray{origin, (point - origin).Normalized()}, Distance(origin, point), clipDistance, upwards,
                 isOrthographic, index) {}
Projection::Projection(Vector3 origin, Vector3 point, Vector3 upwards, bool isOrthographic, int index)
    : Projection(origin, point, Distance(origin, point), upwards, isOrthographic, index) {}
// The origin is the tip of the normal, so the distance is the normal's length. With a unit normal
// and a clip distance of 2, the stamp starts one unit above the surface and reaches about one unit
// behind it. The type of a fifth argument matters: a bool selects the constructor with origin and
// point, an int is the layer of this one.
Projection::Projection(Vector3 point, Vector3 normal, float clipDistance, Vector3 upwards, int index)
    : Projection(point + normal, point, clipDistance, upwards, true, index) {}
Projection::Projection(Vector3 point, Vector3 normal, Vector3 upwards, int index)
    : Projection(point + normal, point, upwards, true, index) {}

void BaseDecalPainter::OnCreated() {
  m_Renderer = GetComponent<rt::Renderer>();
  if (m_Renderer) m_Material = m_Renderer->GetMaterial();
  // Has to be settled before the saved layers are restored below, because EnsureResult creates the
  // textures with this flag and Blit picks its way by it.
  m_RandomRW = m_SetterCore && rt::Device::Get().hasComputeShaders;
  if (m_RandomRW)
    m_Setter = rt::New<GraphicsDecalSetter>(m_SetterCore);
  else
    m_Setter = rt::New<LegacyDecalSetter>();
  m_MRT = rt::Device::Get().renderTargetCount > 1;
  const std::vector<Texture> saved = std::exchange(m_SavedLayers, {});
  // Null entries are layers that had not been used; they stay unmade until something needs them.
  for (int i = 0; i < std::ssize(saved); ++i)
    if (saved[i] && EnsureResult(i)) Blit(saved[i], m_BaseTextures[i]);
}

void BaseDecalPainter::BeforeSave() {
  if (m_BaseTextures.empty()) return;  // a copy that was not shown yet keeps what it has come with
  m_SavedLayers.clear();
  for (const Texture& layer : m_BaseTextures) {
    // The entry is added even for an unused layer, so that positions in m_SavedLayers match the
    // layer indices.
    Texture& saved = m_SavedLayers.emplace_back();
    if (!layer) continue;
    // A texture of its own, not a temporary one, because it has to outlast the layer, which
    // OnDestroyed gives back.
    saved = rt::New<rt::RenderTexture>(layer->GetDescriptor());
    Blit(layer, saved);
  }
}

void BaseDecalPainter::OnDestroyed() {
  for (auto* layers : {&m_BaseTextures, &m_PreviousTextures})
    for (Texture& layer : *layers) Release(layer);
  for (Texture* texture : {&m_Result, &m_UVMapping, &m_Depth, &m_Checker}) Release(*texture);
  m_Setter->Dispose();
}

bool BaseDecalPainter::HasLayer(int index) const {
  // Before the first use the property names count, afterwards the ids made from them. A name that
  // is added later therefore does not create a layer.
  return index >= 0 && index < (m_PropertyIds.empty() ? std::ssize(m_PropertyNames) : std::ssize(m_PropertyIds));
}

bool BaseDecalPainter::CheckLayer(int index, std::string_view operation) const {
  if (!HasLayer(index)) rt::LogError(fmt::format("Base Decal Painter::{}, index out of range.", operation));
  return HasLayer(index);
}

rt::FilterMode BaseDecalPainter::GetFilter(int index) const {
  // Layers beyond the end of the filter list are bilinear.
  return index < std::ssize(m_Filters) ? m_Filters[index] : rt::FilterMode::Bilinear;
}

bool BaseDecalPainter::EnsureResult(int index) {
  // Asks again in case the renderer had no material yet when the component was created.
  if (!m_Material && m_Renderer) m_Material = m_Renderer->GetMaterial();
  if (!m_Material) {
    rt::LogError(GetName() + "(BaseDecalPainter::EnsureResult)-> material is null.");
    return false;
  }
  // The material's own textures have to be read before SetTexture below replaces them with layers;
  // Clear and WipeAt need them later.
  if (m_PropertyIds.empty()) {
    m_PropertyIds = {m_PropertyNames.begin(), m_PropertyNames.end()};
    m_BaseTextures.resize(m_PropertyIds.size());
    m_PreviousTextures.resize(m_PropertyIds.size());
    // A copy knows them from its original, whose layers its material shows.
    for (size_t i = m_OwnTextures.size(); i < m_PropertyIds.size(); ++i)
      m_OwnTextures.push_back(m_Material->GetTexture(m_PropertyIds[i]));
  }
  // A new temporary texture has no defined content, so it is filled before the material shows it.
  // This also happens after a change of size: going from 64 to 128 pixels drops the painting and
  // starts the layer anew.
  if (Renew(m_BaseTextures[index],
            {.width = m_Width, .height = m_Height, .randomWrite = m_RandomRW, .filterMode = GetFilter(index)})) {
    Begin(index);
    m_Material->SetTexture(m_PropertyIds[index], m_BaseTextures[index]);
  }
  const bool isPair = !m_RandomRW && rt::Immediate::IsFormatSupported(Format::RG16F);
  // The working textures from here on are shared by all layers, since each stamp fills them
  // afresh.
  Renew(m_Result, {.width = m_Width, .height = m_Height, .randomWrite = m_RandomRW});
  Renew(m_UVMapping, {.width = m_Width,
                      .height = m_Height,
                      .color = isPair ? Format::RG16F : Format::RGBA16F,
                      .randomWrite = m_RandomRW});
  Renew(m_Depth, {.width = m_Width, .height = m_Height, .color = Format::None, .depth = Format::D24S8});
  return true;
}

void BaseDecalPainter::SetUpProjector(rt::CommandBuffer& commands, const Projection& p) const {
  // The sizes become floats before the division; as integers, 64 by 128 would give an aspect of 0
  // instead of 0.5.
  const float width = m_Width, height = m_Height, aspect = width / height, half = m_ProjectionSize / 2;
  const float near = 0.03f, far = p.clipDistance + near;
  rt::Matrix4x4 view =
      rt::Matrix4x4::TRS(p.origin, rt::Quaternion::LookRotation(p.direction, p.upwards), rt::Vector3::One()).Inverse();
  // LookRotation points the z axis along the direction, while the projection matrices look along
  // negative z. Without this flip the target would lie behind the lens.
  view.SetRow(2, view.GetRow(2) * -1.0f);
  // With a size of 0.5 and layers twice as wide as high, the orthographic stamp spans 1 by 0.5
  // units. The perspective angle is chosen to give the same height at `distance`: for a distance
  // of 1 it is 2 * atan(0.25), about 28 degrees. The factor turns radians into degrees.
  const rt::Matrix4x4 lens =
      p.orthographic ? rt::Matrix4x4::Ortho(-aspect * half, aspect * half, -half, half, near, far)
                     : rt::Matrix4x4::Perspective(2 * std::atan(half / p.distance) * 57.29578f, aspect, near, far);
  commands.SetGlobal(Id().origin, rt::Vector4{p.origin.x, p.origin.y, p.origin.z, 0});
  commands.SetGlobal(Id().matrix, rt::Camera::ToDeviceProjection(lens, true) * view);
  commands.SetGlobal(Id().resolution, rt::Vector4{1 / width, 1 / height, width, height});
}

// On a picture of the object's own, that picture comes back in the shape of the wiper.
void BaseDecalPainter::WipeAt(const Projection& projection) {
  // EnsureResult must run before GetBeginning, which reads the own textures that it collects. A
  // layer that does not exist is skipped without a log entry.
  if (!HasLayer(projection.index) || !EnsureResult(projection.index)) return;
  const rt::Ref<rt::Texture> beneath = GetBeginning(projection.index);
  // Without an own texture, or with a wiper that lacks the property, the single MINUS pass is the
  // whole wipe.
  const bool bringsBack = beneath && m_Wiper && m_Wiper->HasProperty(Id().beneath);
  if (bringsBack) m_Wiper->SetTexture(Id().beneath, beneath);
  Render(projection, m_Wiper, IDecalSetter::OP::MINUS);
  if (!bringsBack) return;
  // The second pass adds the picture beneath in the shape that the first has just taken off. The
  // flag is reset afterwards because the next wipe begins with a MINUS pass, which needs it at 0.
  m_Wiper->SetFloat(Id().bringsBack, 1);
  Render(projection, m_Wiper, IDecalSetter::OP::ADD);
  m_Wiper->SetFloat(Id().bringsBack, 0);
  m_Wiper->SetTexture(Id().beneath, nullptr);
}

void BaseDecalPainter::Render(const Projection& projection, const rt::Ref<rt::Material>& material,
                              IDecalSetter::OP operation) {
  if (!HasLayer(projection.index) || !EnsureResult(projection.index)) return;
  auto commands = rt::New<rt::CommandBuffer>();
  SetUpProjector(*commands, projection);
  // Draws the mesh into one or several targets at once. Old content need not be loaded, as
  // everything is cleared, and depth is not stored because it serves only to keep the surface
  // nearest to the projector within this draw.
  auto draw = [&](int pass, const auto&... targets) {
    commands->SetRenderTarget({{targets, rt::LoadAction::DontCare}...},
                              {m_Depth, rt::LoadAction::DontCare, rt::StoreAction::DontCare});
    commands->ClearRenderTarget(true, true, {});
    commands->DrawMesh(m_TargetMesh, GetTransform()->GetLocalToWorldMatrix(), material, 0, pass);
  };
  // Pass 2 writes both textures in one draw. Devices with a single render target draw the mesh
  // twice, with pass 0 for the colours and pass 1 for the coordinates.
  if (m_MRT) {
    draw(2, m_Result, m_UVMapping);
  } else {
    draw(0, m_Result);
    draw(1, m_UVMapping);
  }
  // The draws have to be submitted before the setter is given the two textures that they fill.
  rt::GraphicsDevice::Get().Execute(*commands);
  m_Setter->Apply(m_BaseTextures[projection.index], m_Result, m_UVMapping, {operation});
}

void BaseDecalPainter::Blit(const rt::Ref<rt::Texture>& from, const Texture& to) {
  // The kernel can write only to a texture made for random writes, so any other destination gets a
  // plain copy.
  if (!m_RandomRW || !to->GetDescriptor().randomWrite) return PlainCopy(from, to);
  auto commands = rt::New<rt::CommandBuffer>();
  commands->SetComputeParam(m_SetterCore, 1, Id().copySource, rt::TextureValue{from});
  commands->SetComputeParam(m_SetterCore, 1, Id().copyDestination, rt::TextureValue{to});
  commands->SetComputeParam(m_SetterCore, Id().copyResolution,
                            rt::Vector4{float(to->GetWidth()), float(to->GetHeight()), 0, 0});
  // Rounds up to whole blocks of 8, so that a remainder is copied too: a width of 100 gives 13
  // groups, where plain division would give 12 and leave out 4 columns.
  commands->DispatchCompute(m_SetterCore, 1, (to->GetWidth() + 7) / 8, (to->GetHeight() + 7) / 8);
  rt::GraphicsDevice::Get().Execute(*commands);
  m_SetterCore->kernelValues[1].Clear();
}

rt::Ref<rt::Texture> BaseDecalPainter::GetBeginning(int index) const {
  // A base colour other than (0, 0, 0, 0) takes precedence over the material's own texture.
  return m_BaseDefaultColor == rt::Color() && size_t(index) < m_OwnTextures.size() ? m_OwnTextures[index] : nullptr;
}

void BaseDecalPainter::Begin(int index) {
  if (const auto texture = GetBeginning(index)) return Blit(texture, m_BaseTextures[index]);
  // An opaque material without texture or base colour starts white, since the empty colour would
  // show as black on it. A transparent one starts with the empty colour.
  const bool isAuthored = m_BaseDefaultColor != rt::Color(),
             isOpaque = m_Material->GetRenderQueue() <= rt::RenderQueue::LastOpaque;
  Initialize(m_BaseTextures[index], isAuthored || !isOpaque ? m_BaseDefaultColor : rt::Color::White());
}

void BaseDecalPainter::Clear(int index) {
  // The snapshot is left alone, so a clear can be undone after Record.
  if (CheckLayer(index, "Clear(int)") && EnsureResult(index)) Begin(index);
}

void BaseDecalPainter::Record(int index) {
  if (!CheckLayer(index, "Record(int)") || !EnsureResult(index)) return;
  // Replaces the earlier snapshot, and takes a new texture if the layer's size has changed since.
  Renew(m_PreviousTextures[index], m_BaseTextures[index]->GetDescriptor());
  Blit(m_BaseTextures[index], m_PreviousTextures[index]);
}

void BaseDecalPainter::ClearRecording(int index) {
  // The list is empty until a layer is first used, so this is checked before indexing.
  if (CheckLayer(index, "ClearRecording(int)") && !m_PreviousTextures.empty()) Release(m_PreviousTextures[index]);
}

void BaseDecalPainter::Undo(int index) {
  // A snapshot comes from Record, which makes the layer first, so the layer needs no check of its
  // own here.
  if (CheckLayer(index, "Undo(int)") && !m_PreviousTextures.empty() && m_PreviousTextures[index])
    Blit(m_PreviousTextures[index], m_BaseTextures[index]);
}

void BaseDecalPainter::Load(const rt::Ref<rt::Texture>& texture, int index) {
  if (!CheckLayer(index, "Load(Texture, int)") || !texture || !EnsureResult(index)) return;
  if (!m_RandomRW) return PlainCopy(texture, m_BaseTextures[index]);
  // With kernels the picture goes first into a render texture of its own size, so that the kernel
  // reads the same kind of source whatever texture was passed.
  Texture plain = rt::RenderTexture::GetTemporary(
      {.width = texture->GetWidth(), .height = texture->GetHeight(), .filterMode = GetFilter(index)});
  PlainCopy(texture, plain);
  Blit(plain, m_BaseTextures[index]);
  Release(plain);
}

void BaseDecalPainter::Save(const rt::Ref<rt::Texture2D>& texture, int index) {
  // EnsureResult is not called, so after a change of Width or Height a layer that was not used
  // since is still read at its old size.
  if (!CheckLayer(index, "Save(Texture, int)") || m_BaseTextures.empty() || !m_BaseTextures[index]) return;
  const rt::Image layer = rt::GraphicsDevice::Get().ReadPixels(m_BaseTextures[index]);
  texture->SetPixels({0, 0, layer.width, layer.height}, layer.pixels);
}

void BaseDecalPainter::StartCheck() {
  // Both formats are needed for the test to mean anything. Without a compute shader no checker is
  // made, and EndCheck then reports success on the formats alone.
  m_IsValid = rt::Immediate::IsFormatSupported(Format::RGBA8) && rt::Immediate::IsFormatSupported(Format::D24S8);
  if (!m_IsValid || !m_SetterCore) return;
  Renew(m_Checker, {.width = 8, .height = 8, .randomWrite = true});
  Initialize(m_Checker, rt::Color::Black());
  // Reading the black makes the device finish it before a kernel writes over it.
  Texture reader = rt::RenderTexture::GetTemporary({.width = 8, .height = 8});
  Initialize(reader, {});
  PlainCopy(m_Checker, reader);
  // Turns the black checker white by the same route that the layers are copied. If the writes do
  // not arrive, it stays black.
  Blit(rt::Texture2D::White(), m_Checker);
  Release(reader);
}

bool BaseDecalPainter::EndCheck() {
  if (!m_IsValid) {
    rt::LogWarning("设备不支持R8G8B8A8_UNorm 或者 D24_UNorm_S8_UInt 格式的纹理.");
    return false;
  }
  // StartCheck must come first: until then m_IsValid is false and the call ends above with the
  // warning.
  if (!m_Checker) return true;
  Texture plain = rt::RenderTexture::GetTemporary({.width = 8, .height = 8});
  PlainCopy(m_Checker, plain);
  // One pixel from the middle decides: red is 1 if the white arrived and 0 if the black is still
  // there.
  const bool isWhite = rt::GraphicsDevice::Get().ReadColors(plain, {4, 4, 1, 1})[0].r > 0.5f;
  Release(plain);
  // Uses up the checker, so a new measurement needs another StartCheck.
  Release(m_Checker);
  return isWhite;
}

}  // namespace DecalPainting
