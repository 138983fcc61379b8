/*
 * Keeps one shared list of modules sorted by falling priority, so that a lookup by id can take the
 * first module whose CanHandle agrees.
 */
#include "sub-apps/google-gad/GoogleAssetDeliveryModule.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "services/zqv/log/Log.h"

namespace Tovu::E3D::GoogleGAD {

void GoogleAssetDeliveryModule::AddModule(const Module& module) {
  if (!module) throw rt::ArgumentNullException("module");
  if (std::ranges::find(_modules, module) != _modules.end()) return;
  auto isLower = [&](const Module& other) { return other->GetPriority() < module->GetPriority(); };
  // Inserting before the first module of lower priority puts equals behind those already there: a
  // 5 added to 9, 5, 0 lands between 5 and 0.
  _modules.insert(std::ranges::find_if(_modules, isLower), module);
}

void GoogleAssetDeliveryModule::RemoveModule(const Module& module) { std::erase(_modules, Module(module)); }

GoogleAssetDeliveryModule::Module GoogleAssetDeliveryModule::GetModule(const std::string& id) {
  for (const Module& module : GetModules()) {
    if (!module->CanHandle(id)) continue;
    ::ZQV::Log::Info("根据id：" + id + "获取到的GoogleAssetDeliveryModule是：" +
                     std::string(module.GetObject()->GetType().GetName()));
    return module;
  }
  return nullptr;
}

RT_CLASS(IGoogleAssetDeliveryModule);

}  // namespace Tovu::E3D::GoogleGAD
