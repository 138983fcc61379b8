#pragma once
#include <cstdint>
#include <string>
#include <vector>

namespace rt {

struct GameFile {
  std::string name;  // below the game's folder
  std::vector<uint8_t> bytes;
};
using GameFiles = std::vector<GameFile>;

// Reads all files below the folder.
GameFiles ReadFiles(const std::string& folder);
// With the folders that they need.
void WriteFiles(const GameFiles& files, const std::string& folder);

}  // namespace rt
