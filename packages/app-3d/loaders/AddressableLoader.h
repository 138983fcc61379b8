#pragma once
#include "app-3d/loaders/LoaderBase.h"
#include "services/zqv/res/Res.h"

namespace App::Main {

// Whatever has to be told which resource manager to load through.
class ILoaderResManContainer : public rt::Interface {
 public:
  RT_INTERFACE(ILoaderResManContainer)
  virtual void SetResourceManager(rt::Ref<::ZQV::Res::IResourceManager> resMan) = 0;
};

// Loads a template, a texture or a sprite by its address: through the running game's manager, unless it is given one.
class AddressableLoader : public LoaderBase, public ILoaderResManContainer {
  RT_OBJECT(AddressableLoader)

  std::string locationString;
  bool loadAsBinary = false;           // the address is that of a plain file which holds a picture
  bool disposeAssetOnDestroy = false;  // the asset is released with every reset

  void SetResourceManager(rt::Ref<::ZQV::Res::IResourceManager> resMan) override { resManager = std::move(resMan); }
  void Reset() override;
  std::string ToString() const override { return LoaderBase::ToString() + ", Location: " + locationString; }

 protected:
  rt::Task<rt::Ref<rt::SceneObject>> LoadResource(rt::CancelToken token) override;

 private:
  const rt::Type& GetAssetType() const;
  rt::Ref<rt::SceneObject> Place(const rt::Ref<rt::Object>& asset) const;

  rt::Ref<::ZQV::Res::IResourceManager> resManager;
  rt::Ref<rt::IDisposable> _res;
};

}  // namespace App::Main
