#pragma once
#include <string>

// Makes the script folder of a 2D game: the bundle "Lua.bundle" of all ".lua" files below a folder, and its map
// "AssetsMap.bytes". packages/services-2d/luabundle reads both, and tells their formats.
struct ScriptPacker {
  // The numbers are those that stand in front of each script.
  enum class Cipher { None = 0, LowLevel = 1, Xxtea = 2 };

  // Throws when the folder has no script.
  void Pack(const std::string& folder, const std::string& output) const;

  Cipher cipher = Cipher::None;
  std::string xxteaKey;
};
