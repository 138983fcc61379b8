#include "app-3d/loaders/UrlLoader.h"

#include "engine/assets/AssetBundle.h"
#include "engine/assets/BundleRequest.h"
#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/files/Path.h"
#include "engine/graphics/Texture2D.h"
#include "engine/tasks/Turn.h"
#include "engine/video/MediaDisplay.h"
#include "services/caching/NimboCaching.h"
#include "services/zqv/fidi/FiDi.h"

namespace App::Main {
namespace {

using ::Kestrum::Nimbo::Caching::NimboCaching;
using rt::Ref;
using rt::SceneObject;

struct RefData {
  Ref<rt::EngineObject> loadedData;
  std::vector<int> refIds;  // of the loaders that use it
};
std::unordered_map<std::string, RefData> _refDict;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { _refDict.clear(); });

Ref<SceneObject> MakeVideoObject() {
  const auto object = rt::New<SceneObject>("LoadedVideo");
  object->AddComponent<rt::MediaDisplay>()->player = object->AddComponent<rt::MediaPlayer>();
  return object;
}

}  // namespace

rt::Task<Ref<SceneObject>> UrlLoader::LoadResource(rt::CancelToken token) {
  if (url.empty()) throw rt::NullReferenceException("url");
  const auto item = NimboCaching::GetCacheFile(url);
  if (!item->IsCached()) {
    const auto operation = item->StartCache(token);
    co_await operation;
    token.ThrowIfCancelled();
    if (operation->GetException()) std::rethrow_exception(operation->GetException());
  }
  _cachePath = item->GetFilePath();
  co_return co_await LoadFromCache(_cachePath, token);
}

rt::Task<Ref<SceneObject>> UrlLoader::LoadFromCache(std::string cachePath, rt::CancelToken token) {
  // The first loader of a file turns it into an object, and the others find that.
  const rt::Turn turn = co_await rt::Turn::Take("UrlLoader " + cachePath, token);
  switch (loadType) {
    case LoadType::Prefab:
    case LoadType::UIPrefab:
      co_return co_await LoadTemplate(cachePath, token);
    case LoadType::Texture:
    case LoadType::Sprite:
      co_return co_await LoadPicture(cachePath, token);
    case LoadType::Video:
    case LoadType::VideoAlpha:
      co_return LoadVideo(cachePath);
    default:
      throw rt::NotSupportedException("A UrlLoader cannot load " + rt::EnumName(loadType));
  }
}

rt::Task<Ref<SceneObject>> UrlLoader::LoadTemplate(std::string cachePath, rt::CancelToken token) {
  if (locationString.empty()) throw rt::NullReferenceException("locationString");
  Ref<rt::EngineObject> shared = TakeShared(cachePath);
  if (!shared) {
    const auto opening = rt::AssetBundle::LoadAsync(cachePath);
    co_await opening;
    shared = opening->GetAssetBundle();
    if (token.IsCancelled()) rt::DestroyImmediate(shared);
    token.ThrowIfCancelled();
    if (!shared) {
      DeleteCopy();
      throw rt::NotSupportedException("目标文件可能不是一个有效的AssetBundle:" + cachePath);
    }
    WriteRef(cachePath, shared);
  }
  const auto request = rt::Cast<rt::AssetBundle>(shared)->LoadAssetAsync<SceneObject>(locationString);
  co_await request;
  token.ThrowIfCancelled();
  const auto prefab = rt::Cast<SceneObject>(request->GetAsset());
  if (!prefab) throw rt::Exception("无法从目标AssetBundle中找到名为:" + locationString + "的Prefab");
  co_return LoaderUtil::LoadIntoContainer(GetTransform(), prefab, loadType == LoadType::UIPrefab, options);
}

rt::Task<Ref<SceneObject>> UrlLoader::LoadPicture(std::string cachePath, rt::CancelToken token) {
  if (const auto shared = TakeShared(cachePath)) co_return PlacePicture(rt::Cast<rt::Texture2D>(shared));
  const auto bytes = co_await ::ZQV::FiDi::ReadAllBytesAsync(cachePath);
  token.ThrowIfCancelled();
  const auto texture = rt::New<rt::Texture2D>(1, 1, rt::TextureFormat::ARGB32);
  texture->SetWrapMode(rt::WrapMode::Clamp);
  texture->SetName(cachePath);
  if (!texture->LoadImage(bytes, true)) {
    DeleteCopy();
    throw rt::NotSupportedException("缓存下载错误或文件不是受支持的图片");
  }
  WriteRef(cachePath, texture);
  co_return PlacePicture(texture);
}

Ref<SceneObject> UrlLoader::LoadVideo(const std::string& cachePath) {
  const auto shared = TakeShared(cachePath);
  const auto object = shared ? rt::Cast<SceneObject>(shared) : MakeVideoObject();
  const auto display = object->GetComponent<rt::MediaDisplay>();
  if (loadType == LoadType::VideoAlpha) {
    display->SetMaterial(rt::New<rt::Material>(rt::Shader::Find(rt::MediaDisplay::kPackedAlphaShader)));
    display->player->alphaPacking = rt::AlphaPacking::LeftRight;
  }
  if (!display->player->OpenMedia(rt::Path::GetFullPath(cachePath), false)) {
    if (!shared) rt::Destroy(object);
    DeleteCopy();
    throw rt::Exception("无法加载视频at path: " + cachePath);
  }
  return LoaderUtil::LoadIntoContainer(GetTransform(), display, options);
}

Ref<rt::EngineObject> UrlLoader::TakeShared(const std::string& cachePath) {
  if (const auto pooled = CachePool ? CachePool->Get(cachePath) : nullptr) return pooled;
  const auto found = _refDict.find(cachePath);
  if (found == _refDict.end() || !found->second.loadedData) return nullptr;
  found->second.refIds.push_back(GetInstanceID());
  return found->second.loadedData;
}

void UrlLoader::WriteRef(const std::string& cachePath, const Ref<rt::EngineObject>& loadedData) {
  if (CachePool) return CachePool->Add(cachePath, loadedData);
  RefData& entry = _refDict[cachePath];
  entry.loadedData = loadedData;
  entry.refIds.push_back(GetInstanceID());
}

void UrlLoader::DeleteCopy() const { NimboCaching::GetCacheFile(url)->DeleteCache(); }

void UrlLoader::Reset() {
  LoaderBase::Reset();
  const auto found = _refDict.find(_cachePath);
  if (found == _refDict.end()) return;
  std::erase(found->second.refIds, GetInstanceID());
  if (!found->second.refIds.empty()) return;
  rt::Destroy(found->second.loadedData);
  _refDict.erase(found);
}

RT_CLASS(UrlLoader, RT_BASES(LoaderBase), RT_FIELD(url), RT_FIELD(locationString));

}  // namespace App::Main
