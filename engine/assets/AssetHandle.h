#pragma once
#include "engine/assets/LoadOperation.h"
#include "engine/core/Enum.h"

namespace rt {

class AssetBundle;
class AssetLocation;
class OpenBundle;

enum class AssetStatus { Loading, Succeeded, Failed };
RT_ENUM(AssetStatus, Loading, Succeeded, Failed)

// Something that Assets loads, and the right to use it: it stays until the handle is released, whether somebody keeps
// the handle or not.
//
//   auto handle = rt::Assets::LoadAsync<rt::Texture2D>(location);
//   co_await handle;                                                 or handle->WaitForCompletion();
//   if (auto lamp = handle->GetResult<rt::Texture2D>()) ...          else handle->GetError() tells why not
//   handle->Release();
class AssetHandle : public LoadOperation {
  RT_OBJECT(AssetHandle)
  // Until it is released.
  bool IsValid() const { return !_isReleased; }
  AssetStatus GetStatus() const;
  // Returns what was loaded. There is no result until loading has succeeded, nor after the release.
  const Ref<Object>& GetResult() const { return _result; }
  template <class T>
  Ref<T> GetResult() const {
    return Cast<T>(_result);
  }
  // Returns the class that was asked for, or null unless it loads one asset.
  virtual const Type* GetAssetType() const { return nullptr; }
  // Throws InvalidCastException unless it loads an asset as that class, or as one derived from it.
  void CheckAssetType(const Type& type) const;
  void WaitForCompletion() override;
  // Its bundles close when nobody else uses them. What is still being loaded ends without a result. A second call does
  // nothing.
  virtual void Release();

 protected:
  // Opens the bundles, then calls Begin().
  void Start(const std::vector<Ref<AssetLocation>>& bundles);
  // Ends in Succeed or Fail, at once or later.
  virtual void Begin() = 0;
  // Brings about what Begin() left for later.
  virtual void FinishNow() {}
  void Succeed(const Ref<Object>& result);
  void Fail(std::exception_ptr error);
  // The last of those that were asked for.
  Ref<AssetBundle> GetBundle() const;

 private:
  friend class Assets;
  // Tells whether anybody besides the engine's own list has it.
  bool IsHeld() const { return IsShared(); }
  void Continue(const Ref<AsyncOperation>&);
  std::vector<Ref<OpenBundle>> _bundles;
  Ref<Object> _result;
  bool _hasBegun = false;
  bool _isReleased = false;
};

}  // namespace rt
