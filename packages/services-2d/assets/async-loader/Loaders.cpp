#include "services-2d/assets/async-loader/Loaders.h"

#include <deque>

#include "engine/assets/Assets.h"
#include "engine/assets/AssetsByKey.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Text.h"
#include "engine/files/MemoryStream.h"
#include "engine/graphics/Sprite.h"
#include "engine/lua/LuaExport.h"
#include "engine/scene/SceneObject.h"

namespace Kestrum::Modules::Addressable {

RT_CLASS(ResourceAsyncOperation, RT_BASES(rt::CustomWait), RT_METHOD(Update), RT_METHOD(IsDone), RT_METHOD(Progress),
         RT_METHOD(Dispose), RT_GETTER(IsDone).As("isDone"), RT_GETTER(Progress).As("progress"));
RT_CLASS(BaseAssetAsyncLoader, RT_BASES(ResourceAsyncOperation), RT_FIELD(asset));
RT_CLASS(BaseAssetBundleAsyncLoader, RT_BASES(ResourceAsyncOperation), RT_FIELD(assetbundleName),
         RT_FIELD(assetbundle));
RT_CLASS(AddressablesAsyncLoader, RT_BASES(BaseAssetAsyncLoader), RT_METHOD(ClearEverything), RT_METHOD(Get),
         RT_METHOD(Recycle), RT_METHOD(Init), RT_FIELD(Sequence), RT_FIELD(AssetType), RT_FIELD(AddressPath));
RT_CLASS(LuaAsyncLoader, RT_BASES(BaseAssetAsyncLoader));
RT_CLASS(ResourceWebRequester, RT_BASES(ResourceAsyncOperation), RT_METHOD(Get), RT_METHOD(Recycle), RT_METHOD(Init),
         RT_CALL(Init, std::string, std::string, rt::Ref<rt::DownloadHandler>), RT_METHOD(Start), RT_FIELD(Sequence),
         RT_FIELD(noCache), RT_FIELD(assetbundleName), RT_FIELD(url), RT_GETTER(Assetbundle).As("assetbundle"),
         RT_GETTER(Bytes).As("bytes"), RT_GETTER(Text).As("text"), RT_GETTER(Error).As("error"));

}  // namespace Kestrum::Modules::Addressable
RT_LUA(Kestrum::Modules::Addressable::ResourceAsyncOperation);
RT_LUA(Kestrum::Modules::Addressable::BaseAssetAsyncLoader);
RT_LUA(Kestrum::Modules::Addressable::BaseAssetBundleAsyncLoader);
RT_LUA(Kestrum::Modules::Addressable::AddressablesAsyncLoader);
RT_LUA(Kestrum::Modules::Addressable::LuaAsyncLoader);
RT_LUA(Kestrum::Modules::Addressable::ResourceWebRequester);
RT_LUA(rt::DownloadBuffer, RT_CONSTRUCTOR());  // what a script's own requester fills
// What it may have brought.
RT_LUA(rt::AssetBundle, RT_METHOD(GetAssetNames), RT_METHOD(Unload),
       RT_EXTENSION(LoadAsset, [](Self& self, std::string name, rt::TypeRef type) {
         if (!type.Get()) throw rt::ArgumentNullException("type");
         return self.LoadAsset(name, *type.Get());
       }));

namespace Kestrum::Modules::Addressable {
namespace {

template <class T>
struct Pool {
  std::deque<rt::Ref<T>> free;
  int sequence = 0;

  rt::Ref<T> Get() {
    if (free.empty()) free.emplace_back(rt::New<T>())->Sequence = ++sequence;
    rt::Ref<T> first = free.front();
    free.pop_front();
    return first;
  }
  // One that is given back twice must not serve two owners.
  void Recycle(const rt::Ref<T>& item) {
    if (item && std::ranges::count(free, item) == 0) free.push_back(item);
  }
};

Pool<AddressablesAsyncLoader> loaders;
Pool<ResourceWebRequester> requesters;
const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  loaders = {};
  requesters = {};
});

}  // namespace

void BaseAssetBundleAsyncLoader::Dispose() {
  assetbundleName.clear();
  assetbundle = nullptr;
}

rt::Ref<AddressablesAsyncLoader> AddressablesAsyncLoader::Get() { return loaders.Get(); }
void AddressablesAsyncLoader::Recycle(rt::Ref<AddressablesAsyncLoader> loader) { loaders.Recycle(loader); }
void AddressablesAsyncLoader::ClearEverything() { loaders = {}; }

void AddressablesAsyncLoader::Init(const std::string& addressPath, rt::TypeRef assetType) {
  if (handle) handle->Release();  // of an owner who gave the loader back before its end
  asset = nullptr;
  isOver = false;
  AssetType = assetType;
  AddressPath = addressPath;
  const bool isKnown = assetType == rt::Sprite::StaticType() || assetType == rt::Texture2D::StaticType() ||
                       assetType == rt::TextAsset::StaticType();
  handle = rt::AssetsByKey::LoadAsync(addressPath, "", isKnown ? *assetType.Get() : rt::SceneObject::StaticType());
}

void AddressablesAsyncLoader::Update() {
  if (!handle || !handle->IsDone()) return;
  if (handle->GetStatus() == rt::AssetStatus::Failed)
    rt::LogWarning(rt::Format("Load asset:{0} error: {1}", AddressPath, handle->GetStatus()));
  // From here on it is released by its asset.
  asset = std::exchange(handle, nullptr)->GetResult<rt::EngineObject>();
  isOver = true;
}

void AddressablesAsyncLoader::Abandon() {
  isOver = true;
  if (const auto load = std::exchange(handle, nullptr)) load->Release();
}

void LuaAsyncLoader::Init(const std::vector<std::string>& luaPaths) {
  rt::OrderedMap<std::string, rt::Ref<rt::AssetHandle>> loads;
  for (const std::string& path : luaPaths) {
    if (!loads.insert(rt::Replace(path, "\r", ""), nullptr))
      throw rt::ArgumentException("The script " + path + " is listed twice");
  }
  for (auto& [path, load] : loads) load = rt::AssetsByKey::LoadAsync(path, "", rt::TextAsset::StaticType());
  for (const auto& [path, load] : std::exchange(handles, std::move(loads))) load->Release();
  luaAssets.clear();
  isOver = false;
}

void LuaAsyncLoader::Update() {
  if (handles.empty()) isOver = true;
  for (const auto& [path, load] : std::exchange(handles, {})) {
    if (!load->IsDone()) {
      handles[path] = load;
      continue;
    }
    if (load->GetStatus() == rt::AssetStatus::Failed) rt::LogError("err load lua file:" + path);
    luaAssets[path] = load->GetResult<rt::TextAsset>();
  }
}

void LuaAsyncLoader::Dispose() {
  if (handles.empty()) return luaAssets.clear();
  rt::LogWarning(rt::Format("正在预加载Lua..不能进行销毁.. 未加载数量 ：{0} 已加载数量：{1}", int(handles.size()),
                            int(luaAssets.size())));
}

void LuaAsyncLoader::Abandon() {
  isOver = true;
  for (const auto& [path, load] : std::exchange(handles, {})) load->Release();
  for (const auto& [path, text] : std::exchange(luaAssets, {})) rt::Assets::Release(text);
}

rt::Ref<ResourceWebRequester> ResourceWebRequester::Get() { return requesters.Get(); }
void ResourceWebRequester::Recycle(rt::Ref<ResourceWebRequester> requester) { requesters.Recycle(requester); }

ResourceWebRequester::~ResourceWebRequester() {
  if (www) www->Abort();
}

void ResourceWebRequester::Init(const std::string& name, const std::string& url,
                                rt::Ref<rt::DownloadHandler> downloadHandler, bool noCache) {
  if (www) www->Abort();
  assetbundleName = name;
  this->url = url;
  this->downloadHandler = std::move(downloadHandler);
  this->noCache = noCache;
  www = nullptr;
  _bundle = nullptr;
  isOver = false;
}

void ResourceWebRequester::Start() {
  if (www || isOver) return;
  www = rt::New<rt::WebRequest>(url, "GET", downloadHandler);
  www->SetTimeout(300);
  if (downloadHandler) www->Send();
}

void ResourceWebRequester::Update() {
  if (isOver || !www || (downloadHandler && !www->IsDone())) return;
  if (auto error = GetError()) rt::LogWarning(www->GetUrl() + ":" + *error);
  isOver = true;
}

float ResourceWebRequester::Progress() const { return isOver ? 1 : www ? www->GetProgress() : 0; }

void ResourceWebRequester::Dispose() {
  if (auto request = std::exchange(www, nullptr)) request->Abort();
  isOver = true;  // or it would keep its place among the running ones for ever
  Recycle(this);
}

std::vector<uint8_t> ResourceWebRequester::GetBytes() const {
  // Until the end the request's own thread fills the buffer.
  if (!www || !www->IsDone()) return {};
  return www->GetBytes();
}

std::string ResourceWebRequester::GetText() const { return www && www->IsDone() ? www->GetText() : ""; }

rt::Ref<rt::AssetBundle> ResourceWebRequester::GetAssetbundle() {
  if (_bundle.IsNull() && www && www->GetResult() == rt::WebResult::Success)
    _bundle = rt::AssetBundle::Load(rt::Ref<rt::Stream>(rt::New<rt::MemoryStream>(GetBytes())));
  return _bundle;
}

std::optional<std::string> ResourceWebRequester::GetError() const {
  if (!www) return " error";
  const std::string error = www->GetError();
  return error.empty() ? std::nullopt : std::optional(error);
}

}  // namespace Kestrum::Modules::Addressable
