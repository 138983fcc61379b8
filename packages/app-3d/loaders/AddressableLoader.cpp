#include "app-3d/loaders/AddressableLoader.h"

#include "engine/assets/TextAsset.h"
#include "engine/core/Describe.h"
#include "engine/graphics/Sprite.h"
#include "services/zqv/scene/ISubApps.h"

namespace App::Main {
namespace {

// The running game's own, through which its code loads too.
rt::Ref<::ZQV::Res::IResourceManager> GetManagerOfGame() {
  using ::ZQV::Impl::Scene::ISubApps;
  const auto game = ISubApps::Current ? ISubApps::Current->GetCurrentSubApp() : nullptr;
  return game ? ::ZQV::Res::GetOrNewManager("Core", game->GetAppId()) : nullptr;
}

}  // namespace

rt::Task<rt::Ref<rt::SceneObject>> AddressableLoader::LoadResource(rt::CancelToken token) {
  const auto manager = resManager ? resManager : GetManagerOfGame();
  if (!manager) throw rt::NullReferenceException("资源加载器未设置，请调用SetResourceManager(resMan)");
  const auto res =
      co_await manager->LoadAsync(&GetAssetType(), locationString, token, ::ZQV::Res::ReleasePolicy::OnSceneChange);
  token.ThrowIfCancelled();
  _res = rt::Cast<rt::IDisposable>(res);
  if (!res->IsLoaded() && res->GetException()) std::rethrow_exception(res->GetException());
  co_return Place(res->GetResult());
}

const rt::Type& AddressableLoader::GetAssetType() const {
  switch (loadType) {
    case LoadType::Prefab:
    case LoadType::UIPrefab:
      return rt::SceneObject::StaticType();
    case LoadType::Texture:
      return loadAsBinary ? rt::TextAsset::StaticType() : rt::Texture2D::StaticType();
    case LoadType::Sprite:
      return loadAsBinary ? rt::TextAsset::StaticType() : rt::Sprite::StaticType();
    default:
      throw rt::NotSupportedException("An address cannot be loaded as " + rt::EnumName(loadType));
  }
}

rt::Ref<rt::SceneObject> AddressableLoader::Place(const rt::Ref<rt::Object>& asset) const {
  if (const auto sprite = rt::Cast<rt::Sprite>(asset))
    return LoaderUtil::LoadIntoContainer(GetTransform(), sprite, options);
  if (const auto texture = rt::Cast<rt::Texture2D>(asset)) return PlacePicture(texture);
  if (const auto file = rt::Cast<rt::TextAsset>(asset))
    return PlacePicture(rt::New<rt::Texture2D>(rt::DecodeImage(file->GetBytes(), locationString)));
  return LoaderUtil::LoadIntoContainer(GetTransform(), rt::Cast<rt::SceneObject>(asset), loadType == LoadType::UIPrefab,
                                       options);
}

void AddressableLoader::Reset() {
  LoaderBase::Reset();
  if (disposeAssetOnDestroy && _res) std::exchange(_res, nullptr)->Dispose();
}

RT_CLASS(ILoaderResManContainer);
RT_CLASS(AddressableLoader, RT_BASES(LoaderBase, ILoaderResManContainer), RT_FIELD(locationString),
         RT_FIELD(loadAsBinary), RT_FIELD(disposeAssetOnDestroy));

}  // namespace App::Main
