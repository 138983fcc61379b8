#pragma once
#include "engine/assets/AssetHandle.h"
#include "services/zqv/res/Res.h"

namespace Kestrum::Nimbo::AssetToolkit {

enum class LoadType : int32_t {
  Follow = 0,  // released with the scene that was active when it had loaded
  Manual = 1,  // released only when somebody asks for it
};
RT_ENUM(LoadType, Follow, Manual)

// Something that an asset kit has loaded, or the reason why it could not.
class IAsset : public rt::Object, public ZQV::Res::IRes, public rt::IDisposable {
  RT_OBJECT(IAsset)
  const std::string& GetAppId() const { return _appId; }
  // The key under which the kit keeps it, or the address that led to a scene.
  const std::string& GetFullName() const { return _fullName; }
  virtual const std::string& GetScenePath() const = 0;
  // Loaded and usable.
  bool IsDone() const { return _isDone; }
  bool IsLoaded() const override { return _isDone; }
  bool IsReleased() const { return _isReleased; }
  LoadType GetLoadType() const { return _loadType; }
  void SetLoadType(LoadType loadType) { _loadType = loadType; }
  std::exception_ptr GetException() const override;

  // Lets go of what was loaded, whoever uses it.
  void Cleanup();
  // The same, and whoever keeps the record forgets it.
  virtual void Release() { Cleanup(); }
  void Dispose() override { Release(); }

 protected:
  IAsset(std::string fullName, std::string appId) : _appId(std::move(appId)), _fullName(std::move(fullName)) {}
  // Makes it the record of a load that failed.
  void SetFailed(std::exception_ptr error);
  virtual void ReleaseHandle() { _handle->Release(); }

  const std::string _appId;
  const std::string _fullName;
  bool _isDone = false;
  LoadType _loadType = LoadType::Follow;
  rt::Ref<rt::AssetHandle> _handle;

 private:
  bool _isReleased = false;
  std::exception_ptr _otherException;
};

// An asset kit as its records see it.
class IAssetKit : public rt::Interface {
 public:
  RT_INTERFACE(IAssetKit)
  // What was loaded from that address, of every type.
  virtual void UnloadAsset(const std::string& abPath, const std::string& appId) = 0;
  // This record, unless the kit has forgotten it.
  virtual void UnloadAsset(const rt::Ref<IAsset>& asset) = 0;
};

}  // namespace Kestrum::Nimbo::AssetToolkit
