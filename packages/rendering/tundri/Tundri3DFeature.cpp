/*
 * Finds the fur attachments that a camera can see and draws them. OnInitialized collects those
 * whose layer, state and material fit; OnExecute brings each up to date with Prepare and only then
 * reads its grouping of elements by mesh. A static attachment takes a single mesh draw; for the
 * others Cull sorts the visible elements into two cascades by distance, and DrawTundris sends each
 * cascade out in instanced batches. The cascades and batch arrays are members that are filled anew
 * for each attachment, so attachments have to be drawn one after another.
 */
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "rendering/corvane/core/Core.h"
#include "rendering/corvane/core/GraphicsInfo.h"
#include "rendering/corvane/core/ShapeExtensions.h"
#include "rendering/corvane/core/Volumes.h"
#include "rendering/corvane/rendering/graphics/CameraExtension.h"
#include "rendering/corvane/rendering/pipeline/CorvaneBaseRenderer.h"
#include "rendering/corvane/rendering/pipeline/CorvaneRenderFeature.h"
#include "rendering/tundri/Tundri3DAttachment.h"

namespace Kestrum::Tundri3D {
namespace {

using ::Corvane::BoundsExtension::IsOverlapVolume;
constexpr int kVectorsPerInstance = 4;
// A shader's block must not be longer than its buffer, so shaders are told when batches have more than 128 instances.
const rt::PropertyId kLargeBatches("TUNDRI3D_LARGE_BATCHES");
// Devices without constant buffers get the same vectors as an array of this name.
const rt::PropertyId kLegacyVectors("_TundriInstances");

bool IsVisible(const Tundri3DAttachment& attachment) {
  return attachment.GetElementCount() > 0 && attachment.GetDistance() != 0 && attachment.GetMaterial(0);
}

void WriteVectors(const Element& element, rt::Vector4* vectors) {
  const rt::Vector2 bend = element.bend + element.noise;
  // The dot product of the element's third axis and its position, so it grows along that axis: (0,
  // 0, 1) and (2, 0, 3) give 3.
  const float phase = Dot(element.objectToWorld.GetColumn(2).XYZ(), element.objectToWorld.GetPosition());
  vectors[0] = {bend.x, bend.y, 0, phase};
  vectors[1] = {element.color.x, element.color.y, element.color.z, 0};
  vectors[2] = {element.lightmap.x, element.lightmap.y, element.lightmap.z, 0};
  vectors[3] = std::bit_cast<rt::Vector4>(element.wind_rotation);
}

}  // namespace

// Draws the tufts that a camera sees, in batches of one strand mesh. A material's pass 0 gets the instances, with four
// vectors for each in the constant buffer "TUNDRI3D"; its pass 1 gets static meshes. "Tundri3D/Fur" is such a shader.
class Tundri3DRenderPass : public ::Corvane::Rendering::CorvaneBaseRenderPass {
  RT_OBJECT(Tundri3DRenderPass)
  using Context = ::Corvane::Rendering::CorvaneRenderContext;
  using Graphics = ::Corvane::Rendering::EngineGraphics;
  static inline const rt::PropertyId ID_TUNDRI3D{"TUNDRI3D"};

  explicit Tundri3DRenderPass(::Corvane::Rendering::CorvanePassEvent event) : CorvaneBaseRenderPass(event) {}

 protected:
  bool OnInitialized(Context& context) override {
    m_Attachments.clear();
    m_Maps.clear();
    const uint32_t layers = context.GetCurrentCamera()->GetCullingMask();
    for (auto attachment = Tundri3DAttachment::GetSingleton(); attachment; attachment = attachment->GetNext()) {
      // The order of the tests matters. Accept uses material 0, which IsVisible has found to be
      // set, and it enters the map in m_Maps, which an attachment hidden from this camera must not
      // do. For layer 3 and a mask of 8, 8 >> 3 & 1 is 1.
      if ((layers >> attachment->GetSceneObject()->GetLayer() & 1) && IsVisible(*attachment) && Accept(*attachment))
        m_Attachments.push_back(attachment);
    }
    UseCameraTargets(context);
    return !m_Attachments.empty();
  }

  void OnExecute(Context& context) override {
    const auto volume = ::Corvane::CameraExtension::GetViewVolume(*context.GetCurrentCamera());
    // This size is the size of a batch and has to be above 0, as DrawTundris steps by it. At 256,
    // m_Vectors gets 1024 entries and the keyword for large batches is on.
    m_Transforms.resize(::Corvane::GraphicsInfo::Get().EngineInstancedArraySize);
    m_Vectors.resize(m_Transforms.size() * kVectorsPerInstance);
    Graphics& graphics = context.GetGraphics();
    SetRenderTarget(graphics);
    graphics.UploadCameraProperties();
    graphics.SetShaderKeyword(kLargeBatches, m_Transforms.size() > 128);
    for (const auto& attachment : m_Attachments) {
      // The passes before this one may have run code that changed it.
      attachment->Prepare();
      if (IsVisible(*attachment)) RenderTundri(graphics, *attachment, volume);
    }
  }

  void OnClearnup(Context& context) override { m_Attachments.clear(); }

 private:
  // The elements that one material draws. Those of each mesh start where they do in the attachment's own grouping.
  struct Cascade {
    rt::Ref<rt::Material> material;
    std::vector<int> counts, indexMap;
  };

  bool Accept(const Tundri3DAttachment& attachment) {
    const rt::Material& material = *attachment.GetMaterial(0);
    if (attachment.GetStaticMode()) {
      if (!material.GetShader() || material.GetShader()->GetPasses().size() < 2) return false;
    } else if (!material.enableInstancing) {
      rt::LogError("绒毛材质必须启用GPU Instancing");
      return false;
    }
    const rt::Ref<Tundri3DMap>& map = attachment.GetMap();
    // Only maps in world space are limited to one attachment. OnInitialized empties m_Maps, so the
    // limit counts anew each time it runs.
    if (!map || map->ElementSpace != rt::Space::World) return true;
    if (std::ranges::count(m_Maps, &*map)) {
      rt::LogError("同一个World模式的Tundri3DMap(" + map->GetName() + ")只能被引用一次");
      return false;
    }
    m_Maps.push_back(&*map);
    return true;
  }

  void RenderTundri(Graphics& graphics, const Tundri3DAttachment& attachment, const ::Corvane::Math::Volume& volume) {
    if (!IsOverlapVolume(attachment.GetBounds(), volume)) return;
    if (attachment.GetStaticMode()) {
      if (attachment.GetStaticMesh())
        graphics.DrawMesh(attachment.GetStaticMesh(), rt::Matrix4x4::Identity(), attachment.GetMaterial(0), 1);
      return;
    }
    // A cascade without a usable material gets null, and Cull then leaves its elements out. The
    // counts must start at 0, but old entries in indexMap do no harm: only the first counts[mesh]
    // places from a mesh's start are read.
    for (int i = 0; Cascade & cascade : m_Cascades) {
      const rt::Ref<rt::Material>& material = attachment.GetMaterial(i++);
      cascade.material = material && material->enableInstancing ? material : nullptr;
      cascade.counts.assign(attachment.GetMeshCount(), 0);
      cascade.indexMap.resize(attachment.GetElementCount());
    }
    Cull(attachment, volume, graphics.GetCurrentCamera()->GetPosition());
    for (Cascade& cascade : m_Cascades) {
      if (cascade.material) DrawTundris(graphics, attachment, cascade);
      cascade.material = nullptr;
    }
  }

  void Cull(const Tundri3DAttachment& attachment, const ::Corvane::Math::Volume& volume, rt::Vector3 eye) {
    const float first = attachment.GetDistance(), second = first + attachment.GetCascadeDistance();
    // Squares are compared, which saves a square root for each element. With a distance of 30 and
    // a cascade distance of 20 the limits are 900 and 2500: an element 40 away gives 1600 and goes
    // to the second cascade, while one exactly 30 away stays in the first. The braces choose the
    // form of minmax that returns values; the one with two arguments would return references to
    // temporaries that are gone by the next line.
    const auto [near, far] = std::minmax({first * first, second * second});
    const rt::NativeArray<Element> elements = attachment.GetElements();
    const rt::NativeArray<int> grouped = attachment.GetMeshElementsIndexMap(),
                               starts = attachment.GetMeshElementsIndex();
    auto CullingJob = [&, near = near, far = far](int i) {
      const Element& element = elements[grouped[i]];
      const float squared = (element.objectToWorld.GetPosition() - eye).SqrMagnitude();
      Cascade& cascade = m_Cascades[squared > near];
      if (squared > far || !cascade.material || !IsOverlapVolume(element.bounds, volume)) return;
      // Each mesh keeps the range it has in the attachment's grouping, which has room for all its
      // elements, so no range runs into the next. The atomic count gives each job a place of its
      // own; the order within a mesh can differ from frame to frame.
      cascade.indexMap[starts[element.meshId] + rt::AtomicAdd(cascade.counts[element.meshId], 1)] = grouped[i];
    };
    ::Corvane::Core::RunParallel(CullingJob, attachment.GetElementCount());
  }

  void DrawTundris(Graphics& graphics, const Tundri3DAttachment& attachment, const Cascade& cascade) {
    const int batchSize = int(m_Transforms.size());
    const auto buffer =
        graphics.GetTemporaryBuffer(rt::GraphicsBuffer::Target::Constant, int(m_Vectors.size()), sizeof(rt::Vector4));
    graphics.SetGlobalConstantBuffer(ID_TUNDRI3D, buffer);
    for (int mesh = 0; mesh < attachment.GetMeshCount(); ++mesh) {
      const int start = attachment.GetMeshElementsIndex()[mesh];
      for (int done = 0; done < cascade.counts[mesh]; done += batchSize) {
        // With batches of 256, 600 elements are drawn as 256, 256 and 88, and the last batch puts
        // only 88 * 4 = 352 vectors into the buffer.
        const int count = std::min(batchSize, cascade.counts[mesh] - done);
        for (int k = 0; k < count; ++k) {
          const Element& element = attachment.GetElements()[cascade.indexMap[start + done + k]];
          m_Transforms[k] = element.objectToWorld;
          WriteVectors(element, &m_Vectors[k * kVectorsPerInstance]);
        }
        if (Context::IsLegacy()) graphics.SetGlobalVectorArray(kLegacyVectors, m_Vectors);
        graphics.SetBufferData(buffer, m_Vectors, count * kVectorsPerInstance);
        graphics.DrawMeshInstanced(attachment.GetMesh(mesh), 0, cascade.material, 0, m_Transforms, count);
      }
    }
    graphics.ReleaseTemporaryBuffer(buffer);
  }

  std::vector<rt::Ref<Tundri3DAttachment>> m_Attachments;
  std::vector<const Tundri3DMap*> m_Maps;
  // Cull picks the entry with a comparison, so there are exactly two: the nearer elements in the
  // first, the farther ones in the second.
  std::array<Cascade, 2> m_Cascades;
  std::vector<rt::Matrix4x4> m_Transforms;
  std::vector<rt::Vector4> m_Vectors;
};
RT_CLASS(Tundri3DRenderPass, RT_BASES(Corvane::Rendering::CorvaneBaseRenderPass));

// Fur is drawn by pipelines whose asset lists this.
class Tundri3DFeature : public ::Corvane::Rendering::CorvaneRenderFeature {
  RT_OBJECT(Tundri3DFeature)
 protected:
  void OnEnabled() override {
    // By default this is one step after BeforeRenderingOpaques. The sum is handed over when the
    // pass is made, so a change to either field counts from the next OnEnabled.
    m_Passes = {::Corvane::Rendering::NewPass<Tundri3DRenderPass>("Tundri3D", m_PassEvent + m_PassEventOffset)};
  }

 private:
  ::Corvane::Rendering::CorvanePassEvent m_PassEvent = ::Corvane::Rendering::CorvanePassEvent::BeforeRenderingOpaques;
  int m_PassEventOffset = 1;
};
RT_CLASS(Tundri3DFeature, RT_BASES(Corvane::Rendering::CorvaneRenderFeature), RT_FIELD(m_PassEvent),
         RT_FIELD(m_PassEventOffset));

}  // namespace Kestrum::Tundri3D
