#pragma once
#include <memory>
#include <string>

#include "engine/core/EngineObject.h"
#include "engine/video/codec/FilmReader.h"

namespace rt {

// A film in memory, still packed. The files .mp4 and .webm of a content folder are assets of this class, unless they
// lie in its folder "video".
class VideoClip : public EngineObject {
  RT_OBJECT(VideoClip)
  using Content = std::shared_ptr<const std::vector<uint8_t>>;
  VideoClip(Content content, const FilmInfo& info) : _content(std::move(content)), _info(info) {}

  const FilmInfo& GetInfo() const { return _info; }
  const Content& GetContent() const { return _content; }

 private:
  const Content _content;
  const FilmInfo _info;
};

}  // namespace rt
