#pragma once
#include <cstdint>
#include <string>
#include <vector>

// The image of a game's code module that was built with the tests, as the app would download it.
std::vector<uint8_t> ReadGame(const std::string& name);
// Where all of them are, each with the folder of its content.
std::string GetBuiltGames();

// A program that was built with the tests, quoted for a shell.
std::string GetBuiltProgram(const std::string& name);
// Packs a folder of content as the module of a 2D game. The test program depends on kestrum-pack.
bool PackModule(const std::string& id, const std::string& content, const std::string& folder);
