#pragma once
#include "engine/scene/Component.h"

namespace rt {

// Plays a film. There is nothing yet that reads films, so none can be opened.
class MediaPlayer : public Component {
  RT_OBJECT(MediaPlayer)
 public:
  // What decodes films on a phone: the player's own means, or the phone's.
  enum class Interface { Own = 0, MediaPlayer = 1 };
  RT_NESTED_ENUM(Interface, Own, MediaPlayer)

  Interface videoInterface = Interface::Own;

  // Whether it could. The path starts at the app's data folder.
  bool OpenMedia(const std::string& path, bool autoPlay);
};

}  // namespace rt
