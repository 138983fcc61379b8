#pragma once
#include <fcntl.h>
#include <gtest/gtest.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <vector>

#include "tests/support/TempFolder.h"

namespace test {

// Runs one disabled test of this program in a process of its own, quietly, until that is killed.
class OtherProcess {
 public:
  explicit OtherProcess(const std::string& test) {
    std::string program = std::filesystem::read_symlink("/proc/self/exe");
    std::string filter = "--gtest_filter=" + test, all = "--gtest_also_run_disabled_tests";
    char* arguments[] = {program.data(), filter.data(), all.data(), nullptr};
    posix_spawn_file_actions_t quiet;
    posix_spawn_file_actions_init(&quiet);
    posix_spawn_file_actions_addopen(&quiet, 1, "/dev/null", O_WRONLY, 0);
    posix_spawn_file_actions_addopen(&quiet, 2, "/dev/null", O_WRONLY, 0);
    std::string folder = "TMPDIR=" + _folder.GetPath();
    std::vector<char*> environment = {folder.data()};
    for (char** variable = environ; *variable; ++variable) {
      const std::string_view text = *variable;
      // This process may be told to run only a part of the tests, without the wanted one.
      if (!text.starts_with("TMPDIR=") && !text.starts_with("GTEST_")) environment.push_back(*variable);
    }
    environment.push_back(nullptr);
    EXPECT_EQ(posix_spawn(&_child, program.c_str(), &quiet, nullptr, arguments, environment.data()), 0);
    posix_spawn_file_actions_destroy(&quiet);
  }
  OtherProcess(const OtherProcess&) = delete;
  ~OtherProcess() { Kill(); }

  // Waits for a file that the test writes. Returns false when it does not come in half a minute.
  bool WaitForFile(const std::string& path) const {
    for (int i = 0; i < 30'000 && !std::filesystem::exists(path); ++i) usleep(1000);
    return std::filesystem::exists(path);
  }
  void Kill() {
    if (_child == 0) return;
    kill(_child, SIGKILL);
    waitpid(std::exchange(_child, 0), nullptr, 0);
  }

 private:
  const TempFolder _folder;  // for those that the child has no time to delete
  pid_t _child = 0;
};

}  // namespace test
