// A world's process may be killed at any moment.
#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <filesystem>
#include <random>

#include "engine/files/AppFolders.h"
#include "engine/files/File.h"
#include "tests/support/OtherProcess.h"
#include "world/simworld/tests/Diary.h"

namespace Kestrum::Nimbo::SimWorld::Test {
namespace {

constexpr const char* kFolder = "KILLED_WORLD_FOLDER";
constexpr int kDays = 40;

double Now() { return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count(); }

// Shared by the process that plays and the one that kills it.
struct Progress {
  static constexpr size_t kMoments = 1 << 16;
  std::atomic<int> frame;
  std::atomic<double> times[kMoments];  // when each frame had ended

  // Returns the last frame that had ended by then.
  int FrameAt(double time) const {
    int at = frame;
    while (at > 0 && times[at % kMoments] > time) --at;
    return at;
  }
};

struct SharedProgress {
  explicit SharedProgress(const std::string& folder) {
    int file = open((folder + "/progress").c_str(), O_RDWR | O_CREAT, 0600);
    EXPECT_EQ(ftruncate(file, sizeof(Progress)), 0);
    progress = static_cast<Progress*>(mmap(nullptr, sizeof(Progress), PROT_READ | PROT_WRITE, MAP_SHARED, file, 0));
    close(file);
  }
  ~SharedProgress() { munmap(progress, sizeof(Progress)); }
  Progress* operator->() const { return progress; }
  Progress* progress;
};

std::string TextOf(int frame) {
  return frame == 0 ? "" : std::to_string(frame) + std::string(frame * 31 % 900, char('a' + frame % 26));
}

// The process that is killed: this program again, with only this test. The diary names the last frame; the notes change
// one by one, come and go, and have notes of their own.
TEST(KilledWorldTest, DISABLED_Plays) {
  const char* folder = getenv(kFolder);
  if (!folder) GTEST_SKIP();
  SavingWorld world;
  rt::AppFolders::Set(world.app / "app/base.apk", std::string(folder) + "/data", std::string(folder) + "/cache");
  SharedProgress progress(folder);
  rt::Ref<Diary> diary = world.Load()->GetData();
  std::mt19937 random(getpid());
  for (int frame = std::atoi(diary->GetText().c_str()) + 1;; ++frame) {
    int day = int(random() % kDays);
    if (random() % 8 == 0) diary->GetNotes()->Remove(day);
    diary->NoteAt(day)->SetText(TextOf(frame));
    diary->NoteAt(day)->NoteAt(int(random() % 3))->SetText(TextOf(frame));
    diary->SetText(TextOf(frame));
    // An hour goes by in a second, so that backups are made as well.
    world.loop.Step(0.1);
    progress->times[frame % Progress::kMoments] = Now();
    progress->frame = frame;
  }
}

TEST(KilledWorldTest, IsThereAtTheNextStart) {
  constexpr double kSeconds = 3;
  const char* wanted = getenv("KILLED_WORLDS");
  int rounds = wanted ? std::atoi(wanted) : 5, played = 0;
  SavingWorld world;
  rt::LogCapture log;
  std::string folder = world.app / "killed";
  std::filesystem::create_directories(folder + "/data");
  rt::AppFolders::Set(world.app / "app/base.apk", folder + "/data", folder + "/cache");
  SharedProgress progress(folder);
  setenv(kFolder, folder.c_str(), 1);
  test::OtherProcess player("KilledWorldTest.DISABLED_Plays");
  std::mt19937 random(rounds);
  for (int round = 0; round < rounds; ++round) {
    SCOPED_TRACE(round);
    int first = progress->frame;
    player.Start();
    for (int i = 0; i < 30'000 && progress->frame == first; ++i) usleep(1000);
    ASSERT_NE(progress->frame, first) << "it does not play";
    usleep(std::uniform_int_distribution<useconds_t>(0, 300'000)(random));
    double killed = Now();
    player.Kill();

    auto root = world.Load();
    int frame = std::atoi(root->GetData()->GetText().c_str()), last = progress->frame;
    played += last - first;
    EXPECT_EQ(root->GetSWSerializer()->GetBackupState(), BackupState::None);
    EXPECT_GE(frame, progress->FrameAt(killed - kSeconds));
    EXPECT_LE(frame, last + 1);
    EXPECT_EQ(root->GetData()->GetText(), TextOf(frame));
    for (const auto& [day, note] : root->GetData()->GetNotes()->RetrieveSource()->items) {
      int written = std::atoi(note->GetText().c_str());
      EXPECT_EQ(note->GetText(), TextOf(written)) << day;
      EXPECT_LE(written, last + 1) << day;
    }
    root->Dispose();
    // The next one goes on from what was found.
    progress->frame = frame;
    EXPECT_EQ(log.Lines(rt::LogType::Exception), std::vector<std::string>());
    EXPECT_EQ(log.Lines(rt::LogType::Error), std::vector<std::string>());
  }
  RecordProperty("frames", played);
  std::printf("%d kills within %d frames\n", rounds, played);
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld::Test
