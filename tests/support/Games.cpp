/*
 * Finds what the build put near the running test program, to read it or run it. All locations
 * derive from the program's own path, so the working directory does not matter.
 */
#include "tests/support/Games.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <stdexcept>

static std::filesystem::path GetBuild() {
  // Two steps up from the running program: /b/bin/tests gives /b.
  return std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();
}

std::string GetBuiltGames() { return GetBuild() / "test-games"; }

std::string GetBuiltProgram(const std::string& name) { return "'" + (GetBuild() / "bin" / name).string() + "'"; }

bool PackModule(const std::string& id, const std::string& content, const std::string& folder) {
  const std::string paths = " '" + content + "' '" + folder + "'";
  // True only when the command ends with status 0. The id goes in unquoted, so it must be one
  // plain shell word.
  return std::system((GetBuiltProgram("kestrum-pack") + " --module " + id + paths).c_str()) == 0;
}

std::vector<uint8_t> ReadGame(const std::string& name) {
  std::ifstream file(std::filesystem::path(GetBuiltGames()) / (name + ".dll.bytes"), std::ios::binary);
  if (!file) throw std::runtime_error("game " + name + " is not built: name it in app_package(GAMES ...)");
  return {std::istreambuf_iterator<char>(file), {}};
}
