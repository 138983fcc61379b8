#pragma once
#include "app-3d/loaders/LoaderBase.h"

namespace App::Main {

// Loads a picture, a film, or a template out of a bundle, through the URL cache. Loaders of one URL share its texture
// or bundle: without a CachePool that is destroyed when the last of them is reset. A copy that is of no use is deleted,
// so that the next load fetches it anew.
class UrlLoader : public LoaderBase {
  RT_OBJECT(UrlLoader)

  std::string url;
  std::string locationString;  // the template's name in the bundle

  void Reset() override;
  std::string ToString() const override { return LoaderBase::ToString() + ", Url:" + url; }

 protected:
  rt::Task<rt::Ref<rt::SceneObject>> LoadResource(rt::CancelToken token) override;

 private:
  rt::Task<rt::Ref<rt::SceneObject>> LoadFromCache(std::string cachePath, rt::CancelToken token);
  rt::Task<rt::Ref<rt::SceneObject>> LoadTemplate(std::string cachePath, rt::CancelToken token);
  rt::Task<rt::Ref<rt::SceneObject>> LoadPicture(std::string cachePath, rt::CancelToken token);
  rt::Ref<rt::SceneObject> LoadVideo(const std::string& cachePath);
  // What the pool or other loaders have made of the file; this loader then counts among its users.
  rt::Ref<rt::EngineObject> TakeShared(const std::string& cachePath);
  void WriteRef(const std::string& cachePath, const rt::Ref<rt::EngineObject>& loadedData);
  void DeleteCopy() const;

  std::string _cachePath;
};

}  // namespace App::Main
