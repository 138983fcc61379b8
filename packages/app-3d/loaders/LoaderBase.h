#pragma once
#include "app-3d/loaders/LoaderLiveCache.h"
#include "app-3d/loaders/LoaderUtil.h"
#include "engine/scene/Behaviour.h"
#include "engine/tasks/TaskSource.h"
#include "foundation/ks-brio/SimpleEvent.h"

namespace rt {
class Texture2D;
}

namespace App::Main {

class LoaderBase;

// Why a load failed. One that wraps another error shows that error's message, if it has one.
class LoaderException : public rt::Exception {
 public:
  explicit LoaderException(std::string errMessage) : Exception(std::move(errMessage)) {}
  explicit LoaderException(const std::exception_ptr& innerExcepiton)
      : Exception(innerExcepiton ? rt::MessageOf(innerExcepiton) : "加载遇到异常", innerExcepiton) {}
  std::string_view GetTypeName() const override { return "LoaderException"; }
};

// Decides when loaders may load.
class ILoaderQueue : public rt::Interface {
 public:
  RT_INTERFACE(ILoaderQueue)
  // Ends when the loader has a slot, which it holds until its `loadComplete` is raised.
  virtual rt::Task<> EnqueueAsync(rt::Ref<LoaderBase> loader, rt::CancelToken token) = 0;
  virtual float GetLoadTimeout() const = 0;
  virtual void SetLoadTimeout(float value) = 0;
};

// A component that fetches one piece of content and places it under its own object. A load throws nothing:
//
//   co_await loader->LoadAsync(token);
//   if (loader->GetException()) ...
//   loader->Reset();                       takes the content away; the loader can load again
class LoaderBase : public rt::Behaviour {
  RT_OBJECT(LoaderBase)
  using LoadType = LoaderUtil::LoadType;

  bool loadOnStart = false;
  LoadType loadType = LoadType::Prefab;
  LoaderUtil::LoadOptions options;
  // Raised when a load ends, be it by a reset, and when the loader is destroyed.
  const rt::Ref<::Kestrum::Brio::SimpleEventOf<rt::Ref<LoaderBase>>> loadComplete =
      rt::New<::Kestrum::Brio::SimpleEventOf<rt::Ref<LoaderBase>>>();

  rt::Ref<ILoaderQueue> Queue;
  // Keeps what URL loaders make, for other loaders and beyond their reset.
  rt::Ref<LoaderLiveCachePool> CachePool;
  float LoadTimeout = 0;  // only kept

  bool IsLoading() const { return _loading && _loading->source; }
  bool IsDone() const { return _loading && !_loading->source; }
  bool CheckIsDone() const { return IsDone() || IsDestroyed(); }
  // The LoaderException with which it is done, or none.
  std::exception_ptr GetException() const { return _loading ? _loading->error : nullptr; }

  void Load() { LoadAsync().Forget(); }
  // Waits for a load that is running; the token then ends the wait alone. A loader that is done does nothing.
  virtual rt::Task<> LoadAsync(rt::CancelToken token = {});
  // Takes the content away, and cancels a load that is running. The loader can load again at once.
  virtual void Reset();

 protected:
  // Fetches and places the content, and returns its object.
  virtual rt::Task<rt::Ref<rt::SceneObject>> LoadResource(rt::CancelToken token) = 0;
  // These end the load, unless it has ended.
  void SetIsDone() { SetIsDone(std::exception_ptr()); }
  void SetIsDone(const std::string& errMessage);
  virtual void SetIsDone(std::exception_ptr exception);
  // Places a texture as it is, or as a sprite when that is the load type.
  rt::Ref<rt::SceneObject> PlacePicture(const rt::Ref<rt::Texture2D>& texture) const;

  void OnStarted() override;
  void Rest(bool forGood) override;

 private:
  struct Loading {
    rt::Ref<rt::CancelSource> source;  // while it runs
    rt::TaskSource<> end;
    std::exception_ptr error;
  };
  rt::Task<> RunLoad(std::shared_ptr<Loading> loading);
  void RemoveContent();

  // From its beginning to the next reset.
  std::shared_ptr<Loading> _loading;
  rt::Ref<rt::SceneObject> _content;  // A copy comes with that of its original.
};

}  // namespace App::Main
