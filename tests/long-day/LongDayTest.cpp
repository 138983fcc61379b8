#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <set>

#include "engine/files/AppFolders.h"
#include "tests/long-day/Disk.h"
#include "tests/long-day/Monkey.h"
#include "tests/support/TempFolder.h"

namespace test {
namespace {

int GetSetting(const char* name, int other) { return std::getenv(name) ? std::atoi(std::getenv(name)) : other; }

// Waits for the process's end, and kills it when it hangs. Returns what waitpid() tells.
int WaitForEnd(pid_t process, const Ledger& ledger) {
  constexpr int kPatience = 90;  // seconds without a frame
  int status = 0;
  for (int frames = -1, still = 0; waitpid(process, &status, WNOHANG) == 0; usleep(10'000)) {
    still = frames == ledger.frames ? still + 1 : 0;
    frames = ledger.frames;
    if (still > kPatience * 100) kill(process, SIGABRT);
  }
  return status;
}

// What the app keeps in its persistent data is closed to 2D games by rt::AppFolders::kOwn, unless it is theirs.
void ExpectNamed(const std::string& data) {
  const std::set<std::string> of2DGames = {"E2dApp", "SaveData", "qzv"};
  for (const auto& entry : std::filesystem::directory_iterator(data)) {
    const std::string name = entry.path().filename();
    const bool isChild = std::filesystem::exists(entry.path() / rt::AppFolders::kSaves);
    EXPECT_TRUE(isChild || std::ranges::count(rt::AppFolders::kOwn, name) > 0 || of2DGames.contains(name)) << name;
  }
}

// KESTRUM_LAUNCHES is for how many games it plays, and KESTRUM_SEED what it does. With KESTRUM_DRAWN=30 each 30th frame
// is drawn, else none.
TEST(LongDayTest, AMonkeyLosesNothingAndLeavesNothing) {
  const int launches = GetSetting("KESTRUM_LAUNCHES", 14), seed = GetSetting("KESTRUM_SEED", 1);
  const TempFolder phone;
  Disk::SetFolder(phone.GetPath());
  auto& ledger = *new (mmap(nullptr, sizeof(Ledger), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0)) Ledger;
  std::mt19937 random{uint32_t(seed)};
  for (int life = 0; ledger.launches < launches; ++life) {
    // The first life is long enough to tell whether anything grows.
    const int next = life == 0 ? std::max(12, launches / 2) : ledger.launches + 1 + int(random() % 40);
    const uint32_t lifeSeed = random();
    std::fflush(nullptr);
    const pid_t child = fork();
    if (child == 0) {
      prctl(PR_SET_PDEATHSIG, SIGKILL);  // a test that is called off takes its monkey along
      {
        Monkey monkey(phone.GetPath(), lifeSeed, ledger);
        monkey.Play(std::min(next, launches));
        if (next < launches && !HasFailure()) monkey.Die();
      }
      std::fflush(nullptr);
      // Of what lies on the stacks above, the search for leaks would know nothing.
      _exit(HasFailure());
    }
    const int status = WaitForEnd(child, ledger);
    ASSERT_TRUE((WIFEXITED(status) && WEXITSTATUS(status) == 0) || (WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL))
        << "seed " << seed << ", life " << life << ", launch " << ledger.launches << ": it " << ledger.doing
        << ", and ended with status " << status;
  }
  munmap(&ledger, sizeof(Ledger));
  ExpectNamed(phone / "files");
}

}  // namespace
}  // namespace test
