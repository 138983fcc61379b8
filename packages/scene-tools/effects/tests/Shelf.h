/*
 * Serves as the resource manager and asset resolver of the effect tests, all from memory. A test
 * fills `templates` and `asset`; a load looks its address up, counts itself and wraps what it
 * found in a Loaded. The asynchronous load waits first and then goes through the synchronous one,
 * so both count and fail alike.
 */
#pragma once
#include <map>

#include "engine/scene/content/DataAsset.h"
#include "engine/scene/content/SceneReader.h"
#include "engine/tasks/Delay.h"
#include "services/zqv/res/Res.h"

namespace effects_test {

using ZQV::Res;

struct Loaded : rt::Object, Res::IRes {
  RT_LOCAL_OBJECT(Loaded, Res::IRes)
  explicit Loaded(rt::Ref<rt::SceneObject> object) : object(std::move(object)) {}
  const std::string& GetAssetName() const override { return object->GetName(); }
  // An unknown address still gives a Loaded, but one without an object, so a failed load shows
  // here and not as a null result.
  bool IsLoaded() const override { return bool(object); }
  rt::Ref<rt::Object> GetResult() const override { return object; }
  std::exception_ptr GetException() const override { return nullptr; }
  rt::Ref<rt::SceneObject> object;
};

// Gives out templates by address; an asynchronous load takes half a second.
struct Shelf : rt::Object, Res::IResourceManager, rt::AssetResolver {
  RT_LOCAL_OBJECT(Shelf, Res::IResourceManager, rt::AssetResolver)
  rt::Ref<Res::IRes> Load(const rt::Type*, const std::string& address, Res::ReleasePolicy) override {
    // Failed loads count as well. The lookup below adds an empty entry for an unknown address,
    // which gives the null object.
    ++loads;
    return rt::New<Loaded>(templates[address]);
  }
  rt::Task<rt::Ref<Res::IRes>> LoadAsync(const rt::Type* type, std::string address, rt::CancelToken token,
                                         Res::ReleasePolicy policy) override {
    // A cancellation leaves by exception here, before Load runs, so a cancelled load is not
    // counted.
    co_await rt::Delay(0.5, rt::Clock::Scaled, token);
    co_return Load(type, address, policy);
  }
  // The name is ignored: every reference gets the present asset, which must therefore be set
  // before the text that refers to it is read.
  rt::Ref<rt::EngineObject> Resolve(std::string_view, const rt::Type&) override { return asset; }
  std::string GetAddress(rt::EngineObject&) override { return ""; }

  void Dispose() override {}
  const std::string& GetAppId() const override { return name; }
  const std::string& GetName() const override { return name; }
  bool GetDisposed() const override { return false; }
  bool HasAsset(const rt::Type*, const std::string&) override { return false; }
  rt::Task<bool> HasAssetAsync(const rt::Type*, std::string) override { co_return false; }
  rt::Ref<Res::ISceneRes> LoadScene(const std::string&, bool, bool) override { return nullptr; }
  rt::Task<rt::Ref<Res::ISceneRes>> LoadSceneAsync(std::string, bool, bool) override { co_return nullptr; }
  void Unload(const rt::Ref<Res::IRes>&) override {}
  void Unload(const std::string&) override {}
  void UnloadAll(Res::ReleasePolicy) override {}
  bool PreloadBundles(const Locations&) override { return false; }
  rt::Task<bool> PreloadBundlesAsync(Locations, rt::CancelToken) override { co_return false; }
  bool HasStaticAsset(const std::string&) override { return false; }
  std::string GetStaticAssetPath(const std::string&) override { return ""; }
  rt::Task<std::string> GetStaticAssetPathAsync(std::string, rt::CancelToken) override { co_return ""; }

  std::map<std::string, rt::Ref<rt::SceneObject>> templates;
  rt::Ref<rt::DataAsset> asset;
  std::string name;
  // Grows until a test sets it back to 0.
  int loads = 0;
};

}  // namespace effects_test
