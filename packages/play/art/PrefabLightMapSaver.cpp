#include "play/art/PrefabLightMapSaver.h"

#include "engine/core/Describe.h"
#include "engine/render/SceneLighting.h"

namespace LightMap {

RT_CLASS(PrefabLightMapSaver::RendererInfo, RT_FIELD(renderer), RT_FIELD(lightmapIndex), RT_FIELD(lightmapOffsetScale));
RT_CLASS(PrefabLightMapSaver, RT_BASES(rt::Component), RT_FIELD(m_RendererInfo), RT_FIELD(m_Lightmaps),
         RT_FIELD(Add_Lightmaps).With(rt::NotSerialized), RT_METHOD(UpdateLightMap));

void PrefabLightMapSaver::OnCreated() {
  if (m_RendererInfo.empty()) return;
  if (auto parent = GetTransform()->GetParent(); parent && m_Lightmaps.empty()) {
    if (auto above = parent->GetComponent<PrefabLightMapSaver>()) m_Lightmaps = above->m_Lightmaps;
  }
  if (!m_Lightmaps.empty()) UpdateLightMap();
}

void PrefabLightMapSaver::UpdateLightMap() {
  if (m_RendererInfo.empty()) return;
  const rt::Ref<rt::SceneLighting> lighting = rt::SceneLighting::Of(GetSceneObject()->GetScene());
  lighting->lightmapsMode = rt::LightmapsMode::NonDirectional;
  std::vector<rt::LightmapData>& scene = lighting->lightmaps;

  std::vector<int> places;
  for (const auto& texture : m_Lightmaps) {
    const auto found = std::ranges::find(scene, texture, &rt::LightmapData::lightmapColor);
    places.push_back(int(found - scene.begin()));
    if (found != scene.end()) continue;
    scene.push_back({texture});
    Add_Lightmaps.push_back(texture);
  }
  for (const RendererInfo& info : m_RendererInfo) {
    if (!info.renderer) continue;
    const int baked = info.lightmapIndex;
    info.renderer->lightmapIndex = size_t(baked) < places.size() ? places[baked] : baked;
    info.renderer->lightmapScaleOffset = info.lightmapOffsetScale;
  }
}

}  // namespace LightMap
