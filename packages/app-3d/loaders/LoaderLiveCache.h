#pragma once
#include <string>
#include <unordered_map>

#include "engine/core/Disposable.h"
#include "engine/core/EngineObject.h"

namespace App::Main {

// Keeps loaded objects alive under their URLs or paths, and destroys them in the end. Once it is disposed, adding and
// destroying throw an ObjectDisposedException.
class LoaderLiveCachePool : public rt::Object, public rt::IDisposable {
  RT_OBJECT(LoaderLiveCachePool)
  explicit LoaderLiveCachePool(std::string name) : _name(std::move(name)) {}

  const std::string& GetName() const { return _name; }
  // Destroys another object that has that key.
  void Add(const std::string& url, const rt::Ref<rt::EngineObject>& obj);
  rt::Ref<rt::EngineObject> Get(const std::string& url) const;
  bool Has(const std::string& url) const { return _caches.contains(url); }
  void Destroy(const std::string& url);
  // A bundle takes along all that was loaded from it.
  void Destroy(const rt::Ref<rt::EngineObject>& obj);
  void Dispose() override;

 private:
  void ThrowIfDisposed() const;

  const std::string _name;
  std::unordered_map<std::string, rt::Ref<rt::EngineObject>> _caches;
  bool _disposed = false;
};

// The pools by name.
class LoaderLiveCache {
 public:
  // Makes one that is not there yet.
  static rt::Ref<LoaderLiveCachePool> GetPool(const std::string& name);
  static void DisposePool(rt::Ref<LoaderLiveCachePool> pool);
};

}  // namespace App::Main
