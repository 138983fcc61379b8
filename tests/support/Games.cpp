#include "tests/support/Games.h"

#include <filesystem>
#include <fstream>
#include <stdexcept>

std::string GetBuiltGames() {
  return std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path() / "games";
}

std::vector<uint8_t> ReadGame(const std::string& name) {
  std::ifstream file(std::filesystem::path(GetBuiltGames()) / (name + ".dll.bytes"), std::ios::binary);
  if (!file) throw std::runtime_error("game " + name + " is not built: name it in app_package(GAMES ...)");
  return {std::istreambuf_iterator<char>(file), {}};
}
