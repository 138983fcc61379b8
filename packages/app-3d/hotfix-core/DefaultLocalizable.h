#pragma once
#include "app-3d/hotfix-core/localization/LocalizationManager.h"

namespace Hotfix::Core {

// The running game's table of texts, for components in scenes.
class DefaultLocalizable : public rt::Object, public App::Main::ILocalizable {
  RT_OBJECT(DefaultLocalizable)
 public:
  explicit DefaultLocalizable(std::string debugName) : _debugName(std::move(debugName)) {}
  const std::string& GetDebugName() const override { return _debugName; }
  std::string GetText(const std::string& id, const std::string& language) override;
  void Dispose() override {}

 private:
  const std::string _debugName;
};

}  // namespace Hotfix::Core
