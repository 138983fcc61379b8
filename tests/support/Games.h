#pragma once
#include <cstdint>
#include <string>
#include <vector>

// The image of a game's code module that was built with the tests, as the app would download it.
std::vector<uint8_t> ReadGame(const std::string& name);
// Where all of them are, each with the folder of its content.
std::string GetBuiltGames();
