#pragma once
#include "engine/math/Color.h"
#include "engine/scene/Component.h"

namespace rt {

// A text that stands in the world, for content to hold and to refer to. It is not drawn: canvases draw texts.
class TextMesh : public Component {
  RT_OBJECT(TextMesh)
  std::string text;
  Color color{1, 1, 1, 1};
};

}  // namespace rt
