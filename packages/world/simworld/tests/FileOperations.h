#pragma once
#include <functional>
#include <string>
#include <vector>

// The changes that this program makes to files, for all its tests (tests/support/FileOperations.h).
namespace Kestrum::Nimbo::SimWorld::Test::FileOperations {

void OnNext(std::function<void()> call);

// Plays, and returns copies of the folder as a killed process might leave it: from before every so-manieth operation.
std::vector<std::string> CopiesDuring(const std::string& folder, const std::string& copies, int every,
                                      const std::function<void()>& play);

}  // namespace Kestrum::Nimbo::SimWorld::Test::FileOperations
