#include "services/zqv/aud/master/PreloadAudioInfo.h"

#include "engine/core/Describe.h"

void ZQV::Impl::Aud::Master::PreloadAudioInfo::Dispose() {
  _disposed = true;
  _clip = nullptr;
  if (auto source = std::exchange(_source, nullptr)) rt::Destroy(source->GetSceneObject());
}

RT_CLASS(ZQV::Impl::Aud::Master::PreloadAudioInfo, RT_BASES(ZQV::Aud::IPreloadAudioInfo));
