#pragma once
#include <string>

// Ways to look at the game that runs.
namespace host {

constexpr int kSmoothSamples = 4;

// Draws the present frame once more, with smooth edges, into a PNG file, and says so. Missing folders are made. The
// screen has `samplesAfter` samples from then on.
void WritePicture(const std::string& path, int samplesAfter = 1);

// Prints all objects as a scene file has them. Assets are given by their names.
void PrintTree();

}  // namespace host
