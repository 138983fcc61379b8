#pragma once
#include <string>
#include <vector>

namespace host {

// Gives the frames of a trace that lie in a game their function, file and line. The engine knows no more of them than
// "  at stars+0x1a2b"; the rest is read from the game's code below `installedGames`. Without the program that does so
// the frames stay as they are. With `onlyGames` all other frames are left out.
std::vector<std::string> NameGameFrames(const std::string& trace, const std::string& installedGames, bool onlyGames);

}  // namespace host
