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
  const rt::Ref<rt::SceneLighting> lighting = rt::SceneLighting::OfActiveScene();
  lighting->lightmapsMode = rt::LightmapsMode::NonDirectional;
  std::vector<rt::LightmapData>& scene = lighting->lightmaps;

  const std::vector<RendererInfo> baked = m_RendererInfo;
  for (int own = 0; !scene.empty() && own < std::ssize(m_Lightmaps); ++own) {
    int place = std::ranges::find(scene, m_Lightmaps[own], &rt::LightmapData::lightmapColor) - scene.begin();
    if (place == std::ssize(scene)) {
      Add_Lightmaps.push_back(m_Lightmaps[own]);
      place += AddLightingInf++;
    }
    for (size_t i = 0; i < baked.size(); ++i)
      if (baked[i].lightmapIndex == own) m_RendererInfo[i].lightmapIndex = place;
  }
  for (const auto& texture : scene.empty() ? m_Lightmaps : Add_Lightmaps) scene.push_back({texture});

  for (const RendererInfo& info : m_RendererInfo) {
    if (!info.renderer) continue;
    info.renderer->lightmapIndex = info.lightmapIndex;
    info.renderer->lightmapScaleOffset = info.lightmapOffsetScale;
  }
}

}  // namespace LightMap
