#pragma once
#include <vector>

#include "engine/tasks/CancelToken.h"
#include "engine/tasks/Task.h"

namespace Tovu::E3D::GoogleGAD {

// Knows where packs of one kind belong, and what makes them count as installed.
class IGoogleAssetDeliveryModule : public rt::Interface {
 public:
  RT_INTERFACE(IGoogleAssetDeliveryModule)
  virtual int32_t GetPriority() const = 0;
  virtual bool CanHandle(const std::string& id) const = 0;
  virtual std::string GetTargetDirectory(const std::string& id) = 0;
  // Is called when the pack's files are in the target directory. An error of it fails the download.
  virtual rt::Task<> OnPackageDownloadComplete(std::string id, rt::CancelToken token) = 0;
};

// The list of modules: those of higher priority first, and equal ones in the order of their adding.
class GoogleAssetDeliveryModule {
 public:
  using Module = rt::Ref<IGoogleAssetDeliveryModule>;
  static void AddModule(const Module& module);
  static void RemoveModule(const Module& module);
  static std::vector<Module> GetModules() { return _modules; }
  // Returns the first module that handles the id, or none.
  static Module GetModule(const std::string& id);
  static bool IsValidSubAppId(const std::string& appId) { return bool(GetModule(appId)); }

 private:
  static inline std::vector<Module> _modules;
};

}  // namespace Tovu::E3D::GoogleGAD
