#pragma once
#include "engine/graphics/Material.h"
#include "engine/graphics/Mesh.h"
#include "engine/scene/Component.h"

namespace rt {

class Camera;
class CommandBuffer;

// One mesh with one material at one place.
struct RendererDraw {
  Ref<Mesh> mesh;
  int subMesh = 0;
  Ref<Material> material;
  Matrix4x4 matrix;
  std::shared_ptr<const ShaderValues> values;  // of this draw alone; may be none
};

// Implemented by components that want to hear of the renderers on their object.
class IRendererListener : public Interface {
 public:
  RT_INTERFACE(IRendererListener)
  // Before each camera that sees the object; not for a disabled component.
  virtual void OnWillRender(const Ref<Camera>& camera) {}
  // Some camera sees it now, or none any more.
  virtual void OnVisible(bool visible) {}
};

// What cameras see of an object: base of everything that draws.
class Renderer : public Component, public ISaveCallbacks {
  RT_OBJECT(Renderer)
 public:
  // Returns the renderers that are active and enabled, in no particular order.
  static const std::vector<Renderer*>& GetActive();

  // The box in the world that cameras test.
  virtual Bounds GetBounds() const = 0;
  // What is to be drawn. Called for each camera that sees the renderer.
  virtual void CollectDraws(std::vector<RendererDraw>& draws) = 0;
  // From now on the draws tell how each vertex has moved, where it moves by itself; see PerObjectData.
  virtual void TrackMotion() {}
  // Some are there for one camera alone.
  virtual bool IsSeenBy(const Camera& camera) const { return true; }
  // Its draws stay in the order in which it gives them; else equal materials may come together.
  virtual bool KeepsOrder() const { return false; }

  // Shared materials belong to all who use them. Asking for a material of the renderer's own copies the shared one the
  // first time, so that changes stay with this object; a copy of the renderer gets copies of these.
  const std::vector<Ref<Material>>& GetSharedMaterials() const { return _materials; }
  void SetSharedMaterials(std::vector<Ref<Material>> materials);
  Ref<Material> GetSharedMaterial() const { return _materials.empty() ? nullptr : _materials[0]; }
  void SetSharedMaterial(const Ref<Material>& material);  // the first; the others stay
  Ref<Material> GetMaterial();
  const std::vector<Ref<Material>>& GetMaterials();
  void SetMaterial(const Ref<Material>& material) { SetSharedMaterial(material); }

  int GetSortingLayerID() const { return _sortingLayerID; }
  void SetSortingLayerID(int id) { _sortingLayerID = id; }
  int GetSortingOrder() const { return _sortingOrder; }
  void SetSortingOrder(int order) { _sortingOrder = order; }

  // Pipelines draw it, and light it, where their own mask has one of these bits.
  uint32_t renderingLayerMask = 1;
  bool castsShadows = true;

  // Returns what moves it from its place back to where cameras saw it in the frame before, if they did.
  Matrix4x4 GetStepBack() const;
  // A camera saw it in the last frame.
  bool GetIsVisible() const { return _visible; }
  // Returns whether its object has an IRendererListener. Looks again only where components have come or gone.
  bool HasListeners();
  // Records its draws, with the given material and pass in place of its own where there is one.
  void Record(CommandBuffer& commands, const Ref<Material>& material = nullptr, int pass = -1);

  void BeforeSave() override {}
  void AfterLoad() override;

 protected:
  void Enter() override;
  void Leave() override;

 private:
  friend class Visibility;
  std::vector<Ref<Material>> _materials;
  std::vector<uint8_t> _isOwn;  // the material was copied for this renderer
  int _sortingLayerID = 0, _sortingOrder = 0;
  int64_t _seenInFrame = -1;
  Matrix4x4 _place, _previousPlace;
  bool _visible = false;
  bool _hasListeners = false;
  uint16_t _componentCount = 0;  // when it last looked for listeners
  int _lastComponent = 0;        // the number of the last one then
};

// Keeps count of what cameras see, and tells the objects.
class Visibility {
 public:
  static void See(Renderer& renderer, const Ref<Camera>& camera);
  // What no camera has seen since the last call is out of sight.
  static void EndFrame();
  // Lets go of renderers that are destroyed.
  static void Tidy();
};

}  // namespace rt
