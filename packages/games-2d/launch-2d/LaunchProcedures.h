#pragma once
#include <optional>
#include <string>
#include <vector>

#include "engine/core/Object.h"

namespace Kestrum::Framework::Launcher {

// The names that have a meaning for the launch.
struct SpecialProjectCodes {
  static constexpr const char* DevMode = "__dev__";
  static constexpr const char* Standalone = "x";
  static constexpr const char* MainCode = "Main";
  static constexpr const char* CommonCode = "Common";
  static constexpr const char* FrameworkCode = "Framework";
  static constexpr const char* ModuleCode = "Modules";
  static constexpr const char* UnModuleCode = "UnModules";
  static constexpr const char* LuaAssetsCode = "AssetsMaps";
  static constexpr const char* DirtyAssetsCode = "DirtyAssetsMaps";

  using Texts = std::vector<std::string>;
  static const Texts DefaultModules;          // their catalogs stay from one game to the next
  static const Texts DefaultAssetsMaps;       // their scripts are cached for every game
  static const Texts DefaultDirtyAssetsMaps;  // their groups of scripts are kept by every launch
};

// Says where 2D sub-apps come from: it fills the places that SubAppSystem has for that.
class BasicLaunchProcedure : public rt::Object {
  RT_OBJECT(BasicLaunchProcedure)
  virtual std::optional<std::string> GetProjectCode() const { return {}; }
  void BuildStartup() { Build(); }
  virtual void Launch() {}

 protected:
  virtual void Build() = 0;
};
using ILaunchProcedure = BasicLaunchProcedure;

// For installed sub-apps and those in the application package.
class BundleLaunchProcedure : public BasicLaunchProcedure {
  RT_OBJECT(BundleLaunchProcedure)
 protected:
  void Build() override;
};

// For the sub-app that a developer works on; all others are as above.
class DevModeLaunchProcedure : public BasicLaunchProcedure {
  RT_OBJECT(DevModeLaunchProcedure)
  static constexpr const char* NAME = "__dev__";
  std::optional<std::string> GetProjectCode() const override { return NAME; }

 protected:
  void Build() override;
};

}  // namespace Kestrum::Framework::Launcher
