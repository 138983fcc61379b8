#pragma once

namespace Kestrum::Framework::Config {

// The tree of the scripts. A module's name is its path with dots: "GameEngine.Framework.LuaScripts.Init".
struct LuaConfig {
  static constexpr const char* LuaRootPath = "Assets";
  static constexpr const char* LuaScripts = "LuaScripts";
  static constexpr const char* LuaBundle = "LuaBundle";
  static constexpr const char* FrameworkPath = "Assets/GameEngine/Framework";
  static constexpr const char* ModulesPath = "Assets/GameEngine/Modules";
  static constexpr const char* MainGamePath = "Assets/MainGame";
  static constexpr const char* CommonPath = "Assets/Common";
  // The scripts of bundles are enciphered. A build that makes them so sets it, and the cipher's key.
  static inline bool isXxtea = false;
};

}  // namespace Kestrum::Framework::Config
