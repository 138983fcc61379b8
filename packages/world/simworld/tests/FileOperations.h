#pragma once
#include <functional>
#include <string>
#include <vector>

namespace Kestrum::Nimbo::SimWorld::Test::FileOperations {

// Has the function called before each operation with which this program changes a file, on the thread that does it.
void OnNext(std::function<void()> call);

// Plays, and returns copies of the folder as a killed process might leave it: from before every so-manieth operation.
std::vector<std::string> CopiesDuring(const std::string& folder, const std::string& copies, int every,
                                      const std::function<void()>& play);

}  // namespace Kestrum::Nimbo::SimWorld::Test::FileOperations
