#pragma once
#include <exception>

#include "engine/core/Enum.h"
#include "engine/core/Object.h"

namespace Kestrum::Nimbo::AssetToolkit {

enum class LoadType : int32_t {
  Follow = 0,  // released with the scene that was active when it had loaded
  Manual = 1,  // released only when somebody asks for it
};
RT_ENUM(LoadType, Follow, Manual)

// Something that an asset kit has loaded, or the reason why it could not.
class IAsset : public rt::Interface {
 public:
  RT_INTERFACE(IAsset)
  virtual const std::string& GetAppId() const = 0;
  virtual const std::string& GetFullName() const = 0;
  virtual const std::string& GetScenePath() const = 0;
  // Loaded and usable.
  virtual bool IsDone() const = 0;
  virtual bool IsReleased() const = 0;
  virtual LoadType GetLoadType() const = 0;
  virtual void SetLoadType(LoadType loadType) = 0;
  // Lets go of what was loaded, whoever uses it.
  virtual void Cleanup() = 0;
  // The same, and whoever keeps the record forgets it.
  virtual void Release() = 0;
  virtual std::exception_ptr GetException() const = 0;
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
