#include "engine/assets/AssetBundle.h"

#include "engine/assets/AssetPreparer.h"
#include "engine/assets/Resources.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/files/Path.h"
#include "engine/graphics/Shader.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/ContentText.h"
#include "engine/scene/content/DataAsset.h"
#include "engine/scene/loading/UnusedAssets.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Threads.h"

namespace rt {

RT_CLASS(AssetBundle, RT_BASES(EngineObject, AssetResolver, SceneProvider));
RT_CLASS(LoadOperation, RT_BASES(AsyncOperation));
RT_CLASS(AssetRequest, RT_BASES(LoadOperation));
RT_CLASS(BundleRequest, RT_BASES(LoadOperation));
RT_CLASS(BundleLoader);

namespace {

constexpr std::string_view kScene = "rt.Scene";

// An asset is made inside the one that refers to it, which takes stack.
constexpr size_t kLongestChain = 500;

// All that are open. They stay when the program ends, since assets may need other parts of the engine to go.
std::vector<Ref<AssetBundle>>& bundles = *new std::vector<Ref<AssetBundle>>;

// Data assets that have outlived their bundle. When nobody holds them any more, some may still refer to each other.
std::vector<WeakRef<EngineObject>>& orphans = *new std::vector<WeakRef<EngineObject>>;

void LetGo(std::vector<Ref<EngineObject>> assets) {
  UnusedAssets::LetGo(std::move(assets));
  std::erase_if(orphans, [](const WeakRef<EngineObject>& orphan) { return !orphan.IsAlive(); });
}

bool IsClass(const AssetEntry& entry, const Type& type) {
  const Type* own = Type::Find(entry.type);
  if (!own) return false;
  return own->IsSubclassOf(type) || (own == &SceneObject::StaticType() && type.IsSubclassOf(Component::StaticType()));
}

// They hold themselves in circles, or are looked up by name: nobody can tell whether they are in use.
bool StaysWithBundle(const Ref<EngineObject>& asset) { return Is<SceneObject>(asset) || Is<Shader>(asset); }

}  // namespace

// What an asset's content asks while the asset is made.
class AssetMaking : public Object, public AssetResolver {
  RT_LOCAL_OBJECT(AssetMaking, AssetResolver)
  AssetMaking(const Ref<AssetBundle>& bundle, size_t place) : _bundle(bundle), _place(place) {}
  Ref<EngineObject> Resolve(std::string_view address, const Type& type) override {
    return _bundle->Resolve(address, type);
  }
  std::string GetAddress(EngineObject& asset) override { return _bundle->GetAddress(asset); }
  void Announce(const Ref<EngineObject>& asset) override {
    if (_bundle) _bundle->_assets[_place] = asset;
  }

 private:
  Ref<AssetBundle> _bundle;
  size_t _place;
};

class AssetLoading : public AssetRequest {
  RT_LOCAL_OBJECT(AssetLoading, AssetRequest)
  AssetLoading(const Ref<AssetBundle>& bundle, const std::string& name, const Type& type)
      : _bundle(bundle), _name(name), _type(&type) {}

  void Start() {
    std::optional<size_t> place = _bundle->FindPlace(_name, *_type);
    if (!place || _bundle->_assets[*place]) return Finish();
    _preparing = RunOnWorker([preparer = _bundle->_preparer, place = *place] { preparer->PrepareAll(place); });
    Follow().Forget();
  }
  void WaitForCompletion() override { Finish(); }
  Ref<EngineObject> GetAsset() override {
    Finish();
    return _asset;
  }
  void Cancel() override {
    if (IsDone()) return;
    _type = nullptr;
    Fail(std::make_exception_ptr(OperationCanceledException("Nobody wants it any more")));
  }

 private:
  Task<> Follow() {
    co_await LastUpdate();  // never inside the call that asks, however quick the other thread is
    co_await _preparing.End();
    Finish();
  }
  void Finish() {
    if (IsDone()) return;
    try {
      std::optional<size_t> place = _bundle->FindPlace(_name, *_type);
      if (!place)
        throw FileNotFoundException(_bundle->GetPath() + " has no " + std::string(_type->GetName()) + " " + _name);
      _asset = _bundle->Make(*place, *_type);
    } catch (...) {
      LogError(MessageOf(std::current_exception()));
      return Fail(std::current_exception());
    }
    Complete();
  }

  Ref<AssetBundle> _bundle;
  std::string _name;
  const Type* _type;  // of a game perhaps, which may end before
  Task<> _preparing;
  Ref<EngineObject> _asset;
};

AssetBundle::AssetBundle(const std::shared_ptr<const BundleContent>& content)
    : _path(content->GetPath()), _appId(content->GetAppId()), _preparer(std::make_shared<AssetPreparer>(content)) {
  static const bool isListening = (UnusedAssets::Releasing.Add(&ReleaseUnused), true);
  (void)isListening;
  SetName(Path::GetFileName(_path));
  _assets.resize(content->GetEntries().size());
}

Ref<AssetBundle> AssetBundle::Open(std::shared_ptr<const BundleContent> content) {
  auto bundle = New<AssetBundle>(content);
  bundles.push_back(bundle);
  AssetPreparer::Open(bundle->_preparer);
  auto isScene = [](const AssetEntry& entry) { return entry.type == kScene; };
  if (std::ranges::any_of(content->GetEntries(), isScene)) SceneManager::AddProvider(bundle);
  // Materials ask for them by name. Those in the resources' folders "Shaders" and "Shader" are loaded by path when
  // needed.
  for (const AssetEntry& entry : content->GetEntries()) {
    const bool isFoundByPath = entry.name.starts_with("Shaders/") || entry.name.starts_with("Shader/");
    if (content->GetAppId() == Resources::kAppId && isFoundByPath) continue;
    if (entry.type == Shader::StaticType().GetFullName()) bundle->LoadAsset<Shader>(entry.name);
  }
  return bundle;
}

std::vector<std::string> AssetBundle::GetAssetNames() const {
  std::vector<std::string> names;
  if (!_preparer) return names;
  for (const AssetEntry& entry : _preparer->GetContent().GetEntries()) {
    if (names.empty() || names.back() != entry.name) names.emplace_back(entry.name);
  }
  return names;
}

bool AssetBundle::Contains(std::string_view name) const {
  return _preparer && !_preparer->GetContent().Find(name).empty();
}

std::optional<size_t> AssetBundle::FindPlace(std::string_view name, const Type& type) const {
  if (!_preparer) return std::nullopt;
  const BundleContent& content = _preparer->GetContent();
  for (const AssetEntry& entry : content.Find(name)) {
    if (IsClass(entry, type)) return size_t(&entry - content.GetEntries().data());
  }
  return std::nullopt;
}

Ref<EngineObject> AssetBundle::Make(size_t place) {
  if (_assets[place]) return _assets[place];
  if (std::ranges::count(_making, place)) throw InvalidDataException(_preparer->Describe(place) + " needs itself");
  size_t chain = 0;
  for (const Ref<AssetBundle>& bundle : bundles) chain += bundle->_making.size();
  if (chain >= kLongestChain)
    throw InvalidDataException(_preparer->Describe(place) + " ends too long a chain of assets that need each other");
  _making.push_back(place);
  std::shared_ptr<AssetPreparer> preparer = _preparer;
  Ref<EngineObject> asset;
  try {
    asset = preparer->Take(place).make(New<AssetMaking>(this, place));
    if (!asset) throw InvalidDataException("it holds no asset");
    // What the asset itself does when it is loaded may go as far as that.
    if (!_preparer) throw ObjectDisposedException("its bundle was unloaded meanwhile");
  } catch (const std::exception& error) {
    _making.pop_back();
    if (_preparer) _assets[place] = nullptr;
    std::string name = preparer->Describe(place), problem = error.what();
    if (problem.find(name) != std::string::npos) throw;
    throw InvalidDataException(name + ": " + problem, std::current_exception());
  }
  _making.pop_back();
  std::string_view name = preparer->GetContent().GetEntries()[place].name;
  if (asset->GetName().empty()) asset->SetName(Path::GetFileNameWithoutExtension(name));
  _preparer->SetMade(place, true);
  return _assets[place] = asset;
}

Ref<EngineObject> AssetBundle::Make(size_t place, const Type& type) {
  Ref<EngineObject> asset = Make(place);
  if (asset->GetType().IsSubclassOf(type)) return asset;
  // The table names a class, but an asset's text does so once more.
  Ref<SceneObject> object = Cast<SceneObject>(asset);
  if (!object || !type.IsSubclassOf(Component::StaticType()))
    throw InvalidDataException(_preparer->Describe(place) + " is no " + std::string(type.GetName()));
  Ref<Component> component = object->GetComponent(type);
  if (!component) throw InvalidDataException(_preparer->Describe(place) + " has no " + std::string(type.GetName()));
  return component;
}

Ref<EngineObject> AssetBundle::LoadAsset(std::string_view name, const Type& type) {
  std::optional<size_t> place = FindPlace(name, type);
  if (!place) return nullptr;
  try {
    return Make(*place, type);
  } catch (...) {
    LogError(MessageOf(std::current_exception()));
    return nullptr;
  }
}

Ref<AssetRequest> AssetBundle::LoadAssetAsync(const std::string& name, const Type& type) {
  auto request = New<AssetLoading>(this, name, type);
  request->Start();
  return request;
}

Ref<EngineObject> AssetBundle::Resolve(std::string_view address, const Type& type) {
  if (std::optional<size_t> place = FindPlace(address, type)) return Make(*place, type);
  for (size_t i = bundles.size(); i-- > 0;) {
    Ref<AssetBundle> other = bundles[i];
    if (other.Get() == this || other->_appId != _appId) continue;
    if (std::optional<size_t> place = other->FindPlace(address, type)) return other->Make(*place, type);
  }
  return Resources::Load(address, type);
}

std::string AssetBundle::GetAddress(EngineObject& asset) {
  for (const Ref<AssetBundle>& bundle : bundles) {
    if (bundle->_appId != _appId) continue;
    for (size_t i = 0; i < bundle->_assets.size(); ++i) {
      if (bundle->_assets[i].Get() == &asset) return std::string(bundle->_preparer->GetContent().GetEntries()[i].name);
    }
  }
  return "";
}

std::string AssetBundle::FindFile(const EngineObject& asset) {
  for (const Ref<AssetBundle>& bundle : bundles) {
    for (size_t i = 0; i < bundle->_assets.size(); ++i) {
      if (bundle->_assets[i].Get() == &asset) return bundle->_preparer->Describe(i);
    }
  }
  return "";
}

SceneSource AssetBundle::GetScene(std::string_view path) {
  if (_preparer) {
    for (const AssetEntry& entry : _preparer->GetContent().Find(path)) {
      if (entry.type != kScene) continue;
      auto read = [preparer = _preparer, &entry] {
        Bytes buffer;
        ByteView bytes = preparer->GetContent().Read(entry, buffer);
        return std::string(bytes.begin(), bytes.end());
      };
      auto prepare = [preparer = _preparer](const ContentText& text) { preparer->PrepareAll(text.GetAddresses()); };
      return {Path::GetFileNameWithoutExtension(path), std::string(path), read, Ref(this), prepare};
    }
  }
  throw InvalidDataException(_path + " has no scene " + std::string(path));
}

std::optional<SceneSource> AssetBundle::Find(std::string_view nameOrPath) {
  if (!_preparer) return std::nullopt;
  for (const AssetEntry& entry : _preparer->GetContent().GetEntries()) {
    if (entry.type != kScene) continue;
    if (entry.name == nameOrPath || Path::GetFileNameWithoutExtension(entry.name) == nameOrPath)
      return GetScene(entry.name);
  }
  return std::nullopt;
}

void AssetBundle::Unload(bool destroyLoadedObjects) {
  if (IsDestroyed()) return;
  Ref<AssetBundle> self(this);
  std::erase(bundles, self);
  SceneManager::RemoveProvider(self);
  AssetPreparer::Close(_preparer);
  _preparer = nullptr;
  EngineObject::DestroyImmediate();
  for (const Ref<EngineObject>& asset : std::exchange(_assets, {})) {
    if (destroyLoadedObjects) rt::DestroyImmediate(asset);
  }
}

void AssetBundle::Close() {
  std::vector<Ref<EngineObject>> assets = _assets;
  Unload(false);
  for (const Ref<EngineObject>& asset : assets) {
    if (Is<SceneObject>(asset)) rt::DestroyImmediate(asset);
    if (Is<DataAsset>(asset)) orphans.emplace_back(asset);
  }
  LetGo(std::move(assets));
}

void AssetBundle::ReleaseUnused() {
  struct Place {
    Ref<AssetBundle> bundle;
    size_t number;
    WeakRef<EngineObject> asset;
  };
  std::vector<Place> places;
  std::vector<Ref<EngineObject>> assets;
  for (const Ref<AssetBundle>& bundle : bundles) {
    bundle->_preparer->Clear();
    for (size_t i = 0; i < bundle->_assets.size(); ++i) {
      Ref<EngineObject>& asset = bundle->_assets[i];
      if (!asset || StaysWithBundle(asset)) continue;
      places.push_back({bundle, i, asset});
      assets.push_back(std::move(asset));
    }
  }
  for (const WeakRef<EngineObject>& orphan : orphans) {
    if (Ref<EngineObject> asset = orphan.Lock()) assets.push_back(std::move(asset));
  }
  LetGo(std::move(assets));
  // Only what others hold is still there.
  for (const auto& [bundle, number, weak] : places) {
    // What went may have closed the bundle, or loaded the asset anew.
    if (!bundle->_preparer) orphans.push_back(weak);
    if (!bundle->_preparer || bundle->_assets[number]) continue;
    Ref<EngineObject> asset = weak.Lock();
    if (!asset) bundle->_preparer->SetMade(number, false);
    bundle->_assets[number] = asset;
  }
}

}  // namespace rt
