#pragma once
#include "engine/render/MeshRenderer.h"

namespace LightMap {

// Brings a template's baked light along: enters its light maps in the list of its scene, and points its renderers at
// their places there.
class PrefabLightMapSaver : public rt::Component {
  RT_OBJECT(PrefabLightMapSaver)
  struct RendererInfo {
    RT_RECORD(RendererInfo)
    rt::Ref<rt::MeshRenderer> renderer;
    int lightmapIndex = 0;  // into m_Lightmaps
    rt::Vector4 lightmapOffsetScale{1, 1, 0, 0};
  };

  std::vector<RendererInfo> m_RendererInfo;
  std::vector<rt::Ref<rt::Texture>> m_Lightmaps;    // when empty, those of a saver on the parent object are taken
  std::vector<rt::Ref<rt::Texture>> Add_Lightmaps;  // those that it has appended to the scene's, over all updates

  void UpdateLightMap();

 protected:
  void OnCreated() override;
};

}  // namespace LightMap
