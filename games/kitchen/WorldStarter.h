#pragma once
#include "world/simworld/SimWorldMan.h"

namespace Hotfix_kitchen {

// Sets up the simulated world that the kitchen is made of. What is in the world is told by the content.
class WorldStarter : public rt::Object, public ::Kestrum::Nimbo::SimWorld::ISimworldStarter {
  RT_OBJECT(WorldStarter)
  using Options = rt::Ref<::Kestrum::Nimbo::SimWorld::SetupOptions>;
  explicit WorldStarter(std::string appId) : _appId(std::move(appId)) {}
  Options GetSetupOptions() const override { return _options; }
  void PreSetup(Options) override;
  void OnSetup(Options) override;

 private:
  const std::string _appId;
  const Options _options = rt::New<::Kestrum::Nimbo::SimWorld::SetupOptions>();
};

}  // namespace Hotfix_kitchen
