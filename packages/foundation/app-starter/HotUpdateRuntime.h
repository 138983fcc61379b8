#pragma once

namespace Kestrum::Nimbo::AppStarter {

// How logs call the part of the engine that loads games' code, and how lines about it begin.
inline constexpr const char* HotUpdateRuntimeName = "ModuleLoader";
inline constexpr const char* HotUpdateRuntimeLogPrefix = "[moduleloader] ";

}  // namespace Kestrum::Nimbo::AppStarter
