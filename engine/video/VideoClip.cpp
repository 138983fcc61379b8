#include "engine/video/VideoClip.h"

#include "engine/assets/AssetReaders.h"
#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/video/internal/FilmSource.h"

namespace rt {
namespace {

PreparedAsset ReadClip(ByteView bytes, const std::string& name) {
  const FilmSource source{name, std::make_shared<std::vector<uint8_t>>(bytes.begin(), bytes.end())};
  FilmInfo info;
  try {
    info = source.Open()->GetInfo();
  } catch (const std::runtime_error& error) {
    throw InvalidDataException(name + " is no film: " + error.what());
  }
  return {[source, info](const Ref<AssetResolver>&) -> Ref<EngineObject> { return New<VideoClip>(source.bytes, info); },
          {}};
}
const AssetReaders::Own reader("rt.VideoClip", ".mp4 .webm", &ReadClip);

}  // namespace

RT_CLASS(VideoClip, RT_BASES(EngineObject));

}  // namespace rt
