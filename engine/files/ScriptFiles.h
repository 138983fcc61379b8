#pragma once
#include <string>
#include <vector>

namespace rt {

// The files that a game's scripts may use. Scripts come from outside, and must not reach what else the phone holds:
// theirs are the app's persistent data, its cache, and what the host has given to the running game, but never the
// compiled code of games. Main thread only.
class ScriptFiles {
 public:
  // Takes the place of what was given before.
  static void SetGiven(std::vector<std::string> filesAndFolders);

  // Whether the name is that of a game's compiled code.
  static bool IsCode(const std::string& path);
  // These throw an UnauthorizedAccessException for every other file, whether it is named, or "..", or a link, leads
  // there.
  static void CheckPath(const std::string& path);
  // For what is only read: the app's package may be named as well, and so may addresses that are no files.
  static void CheckAddress(const std::string& address);
};

}  // namespace rt
