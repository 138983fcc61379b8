#pragma once
#include <fcntl.h>
#include <gtest/gtest.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>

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
    EXPECT_EQ(posix_spawn(&_child, program.c_str(), &quiet, nullptr, arguments, environ), 0);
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
  pid_t _child = 0;
};

}  // namespace test
