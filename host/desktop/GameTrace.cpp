#include "host/desktop/GameTrace.h"

#include <cstdio>

#include "engine/core/text/Text.h"
#include "engine/files/Path.h"
#include "engine/text/Regex.h"

namespace host {
namespace {

std::string QuoteForShell(const std::string& word) { return "'" + rt::Replace(word, "'", "'\\''") + "'"; }

std::string ReadOutput(const std::string& command) {
  std::string output;
  std::FILE* pipe = popen(command.c_str(), "r");
  if (!pipe) return output;
  for (int c; (c = std::fgetc(pipe)) != EOF;) output += char(c);
  pclose(pipe);
  return output;
}

// One address stands for several calls where the compiler has joined functions. Those in the headers of the platform
// and of its libraries tell an author nothing. None when the code cannot be read.
std::optional<std::vector<std::string>> LookUp(const std::string& code, const std::string& offset) {
  const std::vector<std::string> lines = rt::Split(
      ReadOutput("llvm-symbolizer-19 --output-style=GNU --obj=" + QuoteForShell(code) + " " + offset + " 2>/dev/null"),
      "\n");
  if (lines.size() < 2 || lines[0] == "??") return {};
  std::vector<std::string> calls;
  for (size_t i = 0; i + 1 < lines.size(); i += 2) {
    std::string place = lines[i + 1].substr(0, lines[i + 1].find(" (discriminator"));
    // Paths are given from the build folder: "build/dev/./games/stars/Draggable.cpp".
    if (const size_t top = place.rfind("./"); top != place.npos) place.erase(0, top + 2);
    if (place.starts_with("games/") || place.find("/games/") != std::string::npos)
      calls.push_back("  at " + lines[i] + "  " + place);
  }
  return calls;
}

}  // namespace

std::vector<std::string> NameGameFrames(const std::string& trace, const std::string& installedGames, bool onlyGames) {
  static const rt::Regex gameFrame("^  at ([\\w.-]+)\\+(0x[0-9a-f]+)$");
  std::vector<std::string> frames;
  for (const std::string& line : rt::Split(trace, "\n")) {
    if (auto match = gameFrame.Match(line)) {
      const std::string code = rt::Path::Combine(installedGames, match->groups[1], "hotfix.dll.bytes");
      std::ranges::move(LookUp(code, match->groups[2]).value_or(std::vector{line}), std::back_inserter(frames));
    } else if (!line.empty() && (!onlyGames || line.starts_with(" ---> "))) {
      frames.push_back(line);
    }
  }
  return frames;
}

}  // namespace host
