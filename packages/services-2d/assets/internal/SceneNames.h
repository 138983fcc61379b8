#pragma once
#include "engine/core/text/Text.h"
#include "engine/scene/Scene.h"

namespace Kestrum::Modules::Addressable {

// These two give an empty text for no scene. The path is in lower case.
inline std::string NameOf(const rt::Ref<rt::Scene>& scene) { return scene.IsNull() ? "" : scene->GetName(); }
inline std::string PathOf(const rt::Ref<rt::Scene>& scene) {
  return scene.IsNull() ? "" : rt::ToLower(scene->GetPath());
}

}  // namespace Kestrum::Modules::Addressable
