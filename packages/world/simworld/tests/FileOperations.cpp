/*
 * Forwards a hook on file operations to the shared test support, and uses it to copy a folder at
 * intervals while a test plays.
 */
#include "world/simworld/tests/FileOperations.h"

#include <filesystem>

#include "tests/support/FileOperations.h"

namespace Kestrum::Nimbo::SimWorld::Test {

void FileOperations::OnNext(std::function<void()> call) { test::FileOperations::OnNext(std::move(call)); }

std::vector<std::string> FileOperations::CopiesDuring(const std::string& folder, const std::string& copies, int every,
                                                      const std::function<void()>& play) {
  std::vector<std::string> all;
  std::filesystem::create_directories(copies);
  int operations = 0;
  OnNext([&] {
    // With every at 3, copies are made before operations 1, 4 and 7, in folders of those names;
    // every must not be 0.
    if (operations++ % every != 0) return;
    all.push_back(copies + "/" + std::to_string(operations));
    std::filesystem::copy(folder, all.back(), std::filesystem::copy_options::recursive);
  });
  play();
  OnNext(nullptr);
  return all;
}

}  // namespace Kestrum::Nimbo::SimWorld::Test
