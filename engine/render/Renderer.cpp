/*
 * Keeps the enabled renderers, hands out their materials and follows from frame to frame which of
 * them cameras see. Visibility::See stamps a renderer with the frame counter, notes its place and
 * tells the listeners on its object. EndFrame takes out those without the current stamp, moves the
 * counter on and tells their listeners. All cameras share the counter and the list of visible
 * renderers, so EndFrame must come after the last camera of a frame, as in
 * RenderLoop::RenderFrame.
 */
#include "engine/render/Renderer.h"

#include "engine/core/TakeOut.h"
#include "engine/graphics/CommandBuffer.h"
#include "engine/render/Camera.h"
#include "engine/scene/content/AuthoredProperty.h"

namespace rt {
namespace {

std::vector<Renderer*> active;
std::vector<Ref<Renderer>> visible;
int64_t frame = 0;

template <class Call>
void Tell(Renderer& renderer, bool alsoDisabled, Call call) {
  if (!renderer.HasListeners()) return;
  // A copy: listeners may add and remove components.
  for (auto& listener : renderer.GetSceneObject()->GetComponents<IRendererListener>()) {
    Guarded(
        [&] {
          if (listener && (alsoDisabled || Cast<Component>(listener)->IsActiveAndEnabled())) call(*listener);
        },
        listener.GetObject());
  }
}

}  // namespace

void Renderer::Enter() { active.push_back(this); }
void Renderer::Leave() { std::erase(active, this); }
const std::vector<Renderer*>& Renderer::GetActive() { return active; }

void Renderer::SetSharedMaterials(std::vector<Ref<Material>> materials) {
  _materials = std::move(materials);
  // Whatever is set counts as shared, even a clone that this renderer made before, so GetMaterials
  // will clone it again.
  _isOwn.assign(_materials.size(), false);
}
void Renderer::SetSharedMaterial(const Ref<Material>& material) {
  if (_materials.empty()) return SetSharedMaterials({material});
  _materials[0] = material;
  if (!_isOwn.empty()) _isOwn[0] = false;
}
Ref<Material> Renderer::GetMaterial() { return GetMaterials().empty() ? nullptr : _materials[0]; }
const std::vector<Ref<Material>>& Renderer::GetMaterials() {
  _isOwn.resize(_materials.size());  // those from content are shared
  for (size_t i = 0; i < _materials.size(); ++i) {
    // Each slot is cloned once; later calls find the mark and return the same clone.
    if (_isOwn[i] || !_materials[i]) continue;
    _materials[i] = _materials[i]->Clone();
    _isOwn[i] = true;
  }
  return _materials;
}
void Renderer::AfterLoad() {
  // A copied renderer takes over marks and materials alike. Without clones of its own, a change to
  // its material would show on the source too. There can be fewer marks than materials until
  // GetMaterials has filled them up.
  for (size_t i = 0; i < std::min(_isOwn.size(), _materials.size()); ++i)
    if (_isOwn[i] && _materials[i]) _materials[i] = _materials[i]->Clone();
}

void Renderer::Record(CommandBuffer& commands, const Ref<Material>& material, int pass) {
  std::vector<RendererDraw> draws;
  CollectDraws(draws);
  for (auto& draw : draws)
    commands.DrawMesh(draw.mesh, draw.matrix, material ? material : draw.material, draw.subMesh, pass, draw.values);
}

Matrix4x4 Renderer::GetStepBack() const {
  // Undoes the present place, then applies the earlier one: from x = 3 to x = 5 gives a move by
  // -2.
  return _place == _previousPlace ? Matrix4x4::Identity() : _previousPlace * _place.Inverse();
}

// New components come last, each with a number of its own: count and last number together tell of every change.
bool Renderer::HasListeners() {
  if (!GetSceneObject()) return false;
  const auto components = GetSceneObject()->GetAllComponents();
  const auto count = uint16_t(components.size());
  // The renderer itself is among the components, so there is a last one. If 9 of 7, 8, 9 gives way
  // to 12, the count stays 3 but the last number differs.
  const int last = components.back()->GetInstanceID();
  if (_componentCount != count || _lastComponent != last) {
    _componentCount = count;
    _lastComponent = last;
    _hasListeners = bool(GetSceneObject()->GetComponent<IRendererListener>());
  }
  return _hasListeners;
}

void Visibility::See(Renderer& renderer, const Ref<Camera>& camera) {
  const Matrix4x4& place = renderer.GetTransform()->GetLocalToWorldMatrix();
  // Must come before _place is overwritten. Only the first camera of a frame shifts the places,
  // else a second one would make both equal and the motion would be lost. A renderer that was out
  // of sight starts without motion.
  if (renderer._seenInFrame != frame) renderer._previousPlace = renderer._visible ? renderer._place : place;
  renderer._place = place;
  renderer._seenInFrame = frame;
  if (!renderer._visible) {
    // Set before the listeners hear of it, so that a See from within one does not add the renderer
    // twice.
    renderer._visible = true;
    visible.push_back(&renderer);
    Tell(renderer, true, [](IRendererListener& listener) { listener.OnVisible(true); });
  }
  Tell(renderer, false, [&](IRendererListener& listener) {
    if (camera) listener.OnWillRender(camera);  // an earlier listener may have ended it
  });
}

void Visibility::EndFrame() {
  const std::vector<Ref<Renderer>> gone =
      TakeOut(visible, [](const Ref<Renderer>& renderer) { return !renderer || renderer->_seenInFrame != frame; });
  // Moved on before the listeners are told, so that a See from one of them counts for the next
  // frame.
  ++frame;
  for (const Ref<Renderer>& renderer : gone) {
    renderer->_visible = false;
    Tell(*renderer, true, [](IRendererListener& listener) { listener.OnVisible(false); });
  }
}
void Visibility::Tidy() {
  TakeOut(visible, [](const Ref<Renderer>& renderer) { return !renderer; });
}

RT_CLASS(IRendererListener);
RT_CLASS(Renderer, RT_BASES(Component, ISaveCallbacks), RT_STORED(materials), RT_STORED(isOwn),
         RT_AUTHORED(sortingLayerID, SortingLayerID), RT_AUTHORED(sortingOrder, SortingOrder),
         RT_FIELD(renderingLayerMask), RT_FIELD(castsShadows), RT_PROPERTY(SharedMaterials),
         RT_PROPERTY(SortingLayerID), RT_PROPERTY(SortingOrder),
         RT_GETTER(Bounds).As("bounds"), RT_PROPERTY(Material).As("material"), RT_METHOD(GetMaterial),
         RT_METHOD(SetMaterial));

}  // namespace rt
