/*
 * Keeps one loaded copy of this program waiting on a socket, and has it fork a child for each run
 * of the chosen test. The constructor spawns the copy with a mark in its environment, by which
 * AwaitStart() knows that it must serve the socket, there its standard input. Closing the tester's
 * end makes the copy leave.
 */
#include "tests/support/OtherProcess.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <vector>

namespace test {
namespace {

constexpr const char* kMark = "KESTRUM_OTHER_PROCESS";

// Returns false when the other side is gone.
bool Send(int line) { return send(line, "!", 1, MSG_NOSIGNAL) == 1; }
bool Receive(int line) {
  char byte;
  // At the end of the stream read() gives 0, so a closed line counts as a failure too.
  return read(line, &byte, 1) == 1;
}

}  // namespace

OtherProcess::OtherProcess(const std::string& test) {
  std::string program = std::filesystem::read_symlink("/proc/self/exe");
  std::string filter = "--gtest_filter=" + test, all = "--gtest_also_run_disabled_tests";
  char* arguments[] = {program.data(), filter.data(), all.data(), nullptr};
  std::string folder = "TMPDIR=" + _folder.GetPath(), mark = std::string(kMark) + "=1";
  std::vector<char*> environment = {folder.data(), mark.data()};
  for (char** variable = environ; *variable; ++variable) {
    const std::string_view text = *variable;
    // This process may be told to run only a part of the tests, without the wanted one.
    if (!text.starts_with("TMPDIR=") && !text.starts_with("GTEST_")) environment.push_back(*variable);
  }
  environment.push_back(nullptr);

  int ends[2];
  // Close-on-exec keeps the tester's end out of the copy, which would otherwise never see the line
  // close. The duplicate made as standard input does not inherit that flag.
  EXPECT_EQ(socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends), 0);
  posix_spawn_file_actions_t files;
  posix_spawn_file_actions_init(&files);
  posix_spawn_file_actions_adddup2(&files, ends[1], STDIN_FILENO);
  posix_spawn_file_actions_addopen(&files, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);
  posix_spawn_file_actions_addopen(&files, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
  EXPECT_EQ(posix_spawn(&_process, program.c_str(), &files, nullptr, arguments, environment.data()), 0);
  posix_spawn_file_actions_destroy(&files);
  // If the tester kept this end open, Receive() would wait on after the copy had died.
  close(ends[1]);
  _line = ends[0];
}

OtherProcess::~OtherProcess() {
  Kill();
  // Closing the line ends the copy's loop; waitpid() before that would hang.
  close(_line);
  waitpid(_process, nullptr, 0);
}

void OtherProcess::Start() {
  // A byte sent during a run would be taken as the order to kill.
  Kill();
  EXPECT_TRUE(Send(_line));
  _isRunning = true;
}

bool OtherProcess::WaitForFile(const std::string& path) const {
  for (int i = 0; i < 30'000 && !std::filesystem::exists(path); ++i) usleep(1000);
  return std::filesystem::exists(path);
}

void OtherProcess::Kill() {
  // Clearing the flag first makes a second call do nothing.
  if (std::exchange(_isRunning, false)) EXPECT_TRUE(Send(_line) && Receive(_line));
}

void OtherProcess::AwaitStart() {
  if (!getenv(kMark)) return;
  while (Receive(STDIN_FILENO)) {
    const pid_t child = fork();
    if (child < 0) _exit(1);
    // The child goes on into main() and runs the test, while its parent stays in the loop.
    if (child == 0) return;
    // This ends too when the tester has crashed.
    Receive(STDIN_FILENO);
    kill(child, SIGKILL);
    // The answer follows only once the child is dead, so after Kill() it changes no more files.
    waitpid(child, nullptr, 0);
    Send(STDIN_FILENO);
  }
  _exit(0);
}

}  // namespace test
