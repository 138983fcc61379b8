#pragma once
#include <optional>

#include "engine/core/Delegate.h"
#include "engine/scene/content/AssetResolver.h"

namespace rt {

class ContentText;

// Where a scene comes from.
struct SceneSource {
  std::string name;
  std::string path;  // what the loaded scene calls its path; the name when it is empty
  // Gives the content's text, from any thread; throws where it cannot.
  Delegate<std::string()> read;
  Ref<AssetResolver> assets;
  // Gets the parsed content, on the same thread as the reading: time to prepare the assets that it refers to.
  Action<const ContentText&> prepare;
  // Lasts as long as the scene.
  Ref<Object> owner;
};

// Knows scenes by name or path. SceneManager asks the providers in turn, the latest first.
class SceneProvider : public Interface {
 public:
  RT_INTERFACE(SceneProvider)
  virtual std::optional<SceneSource> Find(std::string_view nameOrPath) = 0;
};

// The scenes of a folder, "hall" being its file "hall.scene" and "town/hall" that of a folder in it.
class FolderScenes : public Object, public SceneProvider {
  RT_OBJECT(FolderScenes)
  explicit FolderScenes(std::string folder, const Ref<AssetResolver>& assets = nullptr)
      : _folder(std::move(folder)), _assets(assets) {}
  std::optional<SceneSource> Find(std::string_view nameOrPath) override;

  static constexpr std::string_view kExtension = ".scene";

 private:
  std::string _folder;
  Ref<AssetResolver> _assets;
};

}  // namespace rt
