/*
 * Turns the result of a culling and a set of draw settings into sorted draw commands. Reset takes
 * a description, and the first Record has Prepare do the work once: Select collects the draws of
 * each renderer and gives the wanted ones a key, the keys are sorted, and each draw is recorded
 * after the lights, baked light and motion that it needs. Entries refer to draws and renderers by
 * index, so neither list may be reordered before the recording ends. The same keys serve
 * DrawOrder, which places a single object.
 */
#include "engine/render/RendererList.h"

#include "engine/core/Describe.h"
#include "engine/graphics/GraphicsCapabilities.h"
#include "engine/render/DrawOrder.h"
#include "engine/render/MeshRenderer.h"
#include "engine/render/ObjectLights.h"
#include "engine/render/RenderContext.h"
#include "engine/render/Ribbon.h"
#include "engine/render/SceneLighting.h"
#include "engine/render/SortingLayers.h"
#include "engine/tasks/Pools.h"

namespace rt {

RT_CLASS(RenderQueueRange, RT_FIELD(first), RT_FIELD(last));
RT_CLASS(RendererList);

namespace {

// The layer outweighs every order within it, since an int cannot bridge 2^32. Layer position 1
// with order -5 gives 4294967291, still above position 0 with order 2147483647.
int64_t GetLayerKey(int layer, int order) { return SortingLayers::GetOrder(layer) * (int64_t{1} << 32) + order; }

// How far behind each other a camera sees things, by their middles.
float GetDistance(const Renderer& renderer, const Camera& camera, Vector3 eye, const Matrix4x4& view) {
  const Vector3 center = renderer.GetBounds().center;
  // View space looks along negative z, so the sign is turned to make things in front positive.
  // Without perspective only the depth counts; otherwise it is the straight distance to the eye.
  return camera.GetIsOrthographic() ? -view.MultiplyPoint3x4(center).z : Distance(center, eye);
}

// Rising keys, so that the one drawn first has the lowest.
std::array<int64_t, 5> KeyOf(const Renderer& renderer, const Material& material, float distance, int sorting,
                             size_t place) {
  // Compared from the first part to the last: layer, queue, distance, state, place. A part whose
  // flag is not set stays 0 and so decides nothing.
  std::array<int64_t, 5> key{};
  if (sorting & SortByLayer) key[0] = GetLayerKey(renderer.GetSortingLayerID(), renderer.GetSortingOrder());
  if (sorting & SortByQueue) key[1] = material.GetRenderQueue();
  // Keeps the casts below in range: 1e12 * 1024 is about 1e15, which fits into 64 bits, while
  // casting an infinite distance would be undefined.
  constexpr float farthest = 1e12f;
  distance = distance > -farthest ? std::min(distance, farthest) : -farthest;  // also what is no number
  // In steps of a tenth and more, so that equal materials can stay together.
  if (sorting & SortFrontToBack) key[2] = static_cast<int64_t>(std::log2(std::max(distance, 0.01f)) * 8);
  // Negative, so that the farthest comes first: 10 gives -10240 and 2 gives -2048. If both
  // directions are asked for, this one wins.
  if (sorting & SortBackToFront) key[2] = -static_cast<int64_t>(distance * 1024);
  // What keeps its order lies over the rest, as a text over the card that it stands on.
  if (sorting & SortByState) key[3] = renderer.KeepsOrder() ? INT64_MAX : material.GetInstanceID();
  // Makes the key of each entry in a list unique, so that draws equal in all else keep the order
  // in which they were collected.
  key[4] = static_cast<int64_t>(place);
  return key;
}

// Sorts entries that have come in the order of their places, the last part of the key. Few keys differ otherwise even
// among thousands of draws: each entry goes behind those of its kind, which is quicker than comparing all with each
// other. Returns false, and has changed nothing, when there are too many kinds.
template <class Entry>
bool SortByKind(std::vector<Entry>& entries) {
  // With four slots for each possible kind the table is at most a quarter full, so the search
  // below always ends at a free slot. The number of slots must be a power of two for the mask to
  // work.
  constexpr size_t kMostKinds = 256, kSlots = 4 * kMostKinds;
  struct Kind {
    std::array<int64_t, 5> key;  // of its first entry
    // How many entries the kind has, and later the index where its next one goes.
    size_t count, next;
  };
  PooledList<Kind> kinds;
  PooledList<uint16_t> kindOf, order;
  std::array<uint16_t, kSlots> slots{};  // a kind's number from 1 on, at its hash or behind it
  for (const Entry& entry : entries) {
    const auto& key = entry.key;
    // The place is left out here and in the comparison; with it, every entry would be a kind of
    // its own.
    uint64_t hash = 0;
    for (int i = 0; i < 4; ++i) hash = (hash ^ uint64_t(key[i])) * 0x9E3779B97F4A7C15;
    size_t slot = hash >> 32 & (kSlots - 1);
    while (slots[slot] && !std::equal(key.begin(), key.begin() + 4, (*kinds)[slots[slot] - 1].key.begin()))
      slot = (slot + 1) & (kSlots - 1);
    if (!slots[slot]) {
      // The entries are still untouched here, so the caller can sort them in the ordinary way.
      if (kinds->size() == kMostKinds) return false;
      kinds->push_back({key, 0, 0});
      slots[slot] = uint16_t(kinds->size());
    }
    kindOf->push_back(slots[slot] - 1);
    ++(*kinds)[kindOf->back()].count;
  }
  order->resize(kinds->size());
  std::iota(order->begin(), order->end(), 0);
  // Kinds differ in one of the first four parts, so the place of a first entry never decides.
  std::ranges::sort(*order, {}, [&](uint16_t kind) { return (*kinds)[kind].key; });
  // Gives each kind its own stretch of the result: counts of 3, 1 and 2 in sorted order start at
  // 0, 3 and 4.
  for (size_t start = 0; uint16_t kind : *order) {
    (*kinds)[kind].next = start;
    start += (*kinds)[kind].count;
  }
  PooledList<Entry> sorted;
  sorted->resize(entries.size());
  // Going through the entries as they came keeps rising places within a kind. That is why Select
  // must add them in that order.
  for (size_t i = 0; i < entries.size(); ++i) (*sorted)[(*kinds)[(*kindOf)[i]].next++] = entries[i];
  entries.swap(*sorted);
  return true;
}

bool IsSelected(const Material& material, const DrawSettings& settings) {
  auto isTagged = [&](const ShaderPass& pass) { return settings.passTags.Contains(pass.lightMode); };
  return material.GetShader() && settings.queues.Contains(material.GetRenderQueue()) &&
         std::ranges::any_of(material.GetShader()->GetPasses(), isTagged);
}

// The camera's planes belong to the list that draws ordinary transparent things as they are.
bool HasPlanes(const DrawSettings& settings) {
  static const PropertyId ordinary(kDefaultLightMode);
  return !settings.overrideMaterial && !settings.overrideShader && settings.passTags.Contains(ordinary) &&
         settings.queues.Contains(RenderQueue::Transparent);
}

}  // namespace

PassTags::PassTags(std::initializer_list<PropertyId> tags) {
  for (PropertyId tag : tags) Add(tag);
}
void PassTags::Add(PropertyId tag) {
  if (_count == _tags.size()) throw ArgumentOutOfRangeException("tag", "Up to eight tags can be drawn together");
  _tags[_count++] = tag.value;
}
// Looks only at the tags that were added, so the contents of unused slots can never match.
bool PassTags::Contains(PropertyId tag) const { return std::count(_tags.begin(), _tags.begin() + _count, tag.value); }

void RendererList::Reset(const RendererListDesc& description) {
  _description = description;
  _status = description.IsValid() ? RendererListStatus::Processing : RendererListStatus::Invalid;
  _commands->Clear();
  // The commands begin anew, so nothing may be taken as already set; a remembered value would let
  // the first draw go without its own.
  _lastLights.reset();
  _lastLightmap = {};
}

// Without a renderer the key is that of layer 0 and order 0. A renderer that is not active or has
// no material is placed by its layer and order alone.
DrawOrder::DrawOrder(const SceneObject& object, const Camera& camera) : _key{GetLayerKey(0, 0)} {
  const Ref<Renderer> renderer = object.GetComponent<Renderer>();
  if (!renderer) return;
  _key[0] = GetLayerKey(renderer->GetSortingLayerID(), renderer->GetSortingOrder());
  const std::vector<Renderer*>& active = Renderer::GetActive();
  const auto found = std::ranges::find(active, renderer.Get());
  // The shared one, because GetMaterial would clone it merely for being asked.
  const Ref<Material> material = renderer->GetSharedMaterial();
  if (found == active.end() || !material) return;
  const float distance =
      GetDistance(*renderer, camera, camera.GetTransform()->GetPosition(), camera.GetWorldToCameraMatrix());
  _key = KeyOf(*renderer, *material, distance, SortTransparent, size_t(found - active.begin()));
}

void RendererList::Prepare() {
  if (_status != RendererListStatus::Processing) return;
  // Stands until the end is reached: if something below throws, or asks for the list again, it is
  // not prepared a second time.
  _status = RendererListStatus::Invalid;
  if (!_description.IsValid()) return;
  const CullingResults& visible = *_description.visible;
  const DrawSettings& settings = _description.settings;
  const Matrix4x4 view = visible.camera->GetWorldToCameraMatrix();
  const Vector3 eye = visible.camera->GetTransform()->GetPosition();
  Ribbon::TurnTo(visible.camera);
  // One that fails costs its own picture alone.
  for (uint32_t i = 0; i < visible.renderers.size(); ++i)
    Guarded([&] { Select(i, eye, view); }, visible.renderers[i].Get());
  if (!SortByKind(_entries)) std::ranges::sort(_entries, {}, &Entry::key);

  const bool hasLightmaps = settings.perObjectData & PerObjectData::Lightmaps && SceneLighting::HasLightmaps();
  if (HasPlanes(settings)) RenderContext::DrawingPlane.Raise(*visible.camera, CameraPlane::Far, *_commands);
  for (const Entry& entry : _entries) {
    static const PropertyId previous("engine_PreviousObjectToWorld");
    const Renderer& renderer = *visible.renderers[entry.renderer];
    const RendererDraw& draw = _draws[entry.draw];
    // Code that has run since the selection, such as a listener of DrawingPlane, may have disabled
    // a renderer or ended a mesh or material.
    if (!renderer.IsActiveAndEnabled() || !draw.mesh || !draw.material) continue;
    if (settings.perObjectData & PerObjectData::LightIndices) RecordLights(renderer);
    if (hasLightmaps) RecordBakedLight(visible.renderers[entry.renderer]);
    // Puts a vertex where the draw has it now, then moves it back: a draw at x = 5 whose renderer
    // came from x = 3 gets a matrix at x = 3.
    if (settings.perObjectData & PerObjectData::MotionVectors)
      _commands->SetGlobal(previous, renderer.GetStepBack() * draw.matrix);
    RecordDraw(draw);
  }
  // Records nothing if no lightmap is set, so a list without draws can still end as Empty.
  RecordBakedLight(nullptr);  // What is drawn later has none.
  if (HasPlanes(settings)) RenderContext::DrawingPlane.Raise(*visible.camera, CameraPlane::Near, *_commands);
  _draws.clear();
  _entries.clear();
  // What listeners of DrawingPlane have recorded counts too, so a list without any renderer may be
  // Populated.
  _status = _commands->GetCommands().empty() ? RendererListStatus::Empty : RendererListStatus::Populated;
}

void RendererList::Select(uint32_t rendererIndex, Vector3 eye, const Matrix4x4& view) {
  const CullingResults& visible = *_description.visible;
  const DrawSettings& settings = _description.settings;
  const Ref<Renderer>& renderer = visible.renderers[rendererIndex];
  if (!renderer || !(settings.layerMask >> renderer->GetSceneObject()->GetLayer() & 1)) return;
  if (!(settings.renderingLayerMask & renderer->renderingLayerMask)) return;
  const size_t first = _draws.size();
  // Has to come before the draws are collected, since they are what tells of the motion.
  if (settings.perObjectData & PerObjectData::MotionVectors) renderer->TrackMotion();
  renderer->CollectDraws(_draws);
  // Worked out at the first wanted draw and shared by all of this renderer, which spares those
  // that have none.
  std::optional<float> distance;
  size_t kept = first;
  for (size_t i = first; i < _draws.size(); ++i) {
    if (!IsSelected(*_draws[i].material, settings)) continue;
    if (!distance) distance = GetDistance(*renderer, *visible.camera, eye, view);
    _entries.push_back(
        {KeyOf(*renderer, *_draws[i].material, *distance, settings.sorting, i), uint32_t(i), rendererIndex});
    kept = i + 1;
  }
  // Cuts off only the unwanted draws at the end, because entries hold indices. If draws 4 to 7
  // came and 4 and 6 are wanted, 5 stays unused and 7 goes.
  _draws.resize(kept);
}

void RendererList::RecordDraw(const RendererDraw& draw) {
  const DrawSettings& settings = _description.settings;
  // The tags have already chosen the draw by its own material. With an override it is drawn by one
  // command with the given pass, instead of once for each matching pass.
  if (settings.overrideMaterial || settings.overrideShader) {
    return _commands->DrawMesh(draw.mesh, draw.matrix,
                               settings.overrideMaterial ? settings.overrideMaterial : draw.material, draw.subMesh,
                               settings.overridePass, draw.values, settings.overrideShader);
  }
  auto& passes = draw.material->GetShader()->GetPasses();
  for (size_t pass = 0; pass < passes.size(); ++pass) {
    if (settings.passTags.Contains(passes[pass].lightMode))
      _commands->DrawMesh(draw.mesh, draw.matrix, draw.material, draw.subMesh, static_cast<int>(pass), draw.values);
  }
}

void RendererList::RecordLights(const Renderer& renderer) {
  const ObjectLights lights = FindLights(*_description.visible, renderer);
  // The qualified name is needed, as the method hides the free function of the same name.
  rt::RecordLights(*_commands, lights, _lastLights ? &*_lastLights : nullptr);
  _lastLights = lights;
}

void RendererList::RecordBakedLight(const Ref<Renderer>& renderer) {
  static const PropertyId map("engine_Lightmap"), place("engine_LightmapST"), decode("engine_LightmapDecode");
  std::pair<Ref<Texture>, Vector4> lightmap;
  if (auto mesh = Cast<MeshRenderer>(renderer); mesh && mesh->lightmapIndex >= 0) {
    auto lighting = SceneLighting::FindActive(mesh->GetSceneObject()->GetScene());
    if (lighting && mesh->lightmapIndex < std::ssize(lighting->lightmaps))
      lightmap = {lighting->lightmaps[mesh->lightmapIndex].lightmapColor, mesh->lightmapScaleOffset};
    // An entry without a texture counts as none. Its scale and offset go too, so that all
    // renderers without a lightmap compare equal.
    if (!lightmap.first) lightmap = {};
  }
  if (lightmap == _lastLightmap) return;
  _commands->SetGlobal(place, lightmap.second);
  // Renderers that share a texture but have different parts of it only need a new place. After one
  // without a lightmap the texture is set again.
  if (lightmap.first && lightmap.first != _lastLightmap.first) {
    const Vector2 values = GraphicsCapabilities::Get().GetLightmapDecodeValues();
    _commands->SetGlobalTexture(map, lightmap.first);
    _commands->SetGlobal(decode, Vector4{values.x, values.y, 0, 0});
  }
  _lastLightmap = std::move(lightmap);
}

void RendererList::Record(CommandBuffer& commands) {
  Prepare();
  // Once prepared, the list can be recorded again and repeats the same commands.
  if (_status != RendererListStatus::Populated) return;
  const DrawSettings& settings = _description.settings;
  const bool overrides = settings.depthState || settings.stencilState;
  if (overrides) commands.OverrideState(settings.depthState, settings.stencilState);
  commands.Append(*_commands);
  // Lifts the override, else it would also hold for whatever is recorded into these commands next.
  if (overrides) commands.OverrideState({}, {});
}

}  // namespace rt
