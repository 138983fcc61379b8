/*
 * Stores diaries of nested notes in container files and loads them again, in ordinary use and when
 * files are damaged, held or cut off, the disk is full or a container has to grow. A test changes
 * a tree through its root, has it written by Save, Drain, passes of the loop, Dispose or Restart,
 * and then compares the tree as text or reads the bytes on disk. After a Restart the root is
 * loaded anew. FullDisk limits the whole process while it lives, so the braces around it mark
 * where the trouble ends. One test works a layer lower, on two containers and their journal.
 */
#include <sys/resource.h>

#include <csignal>
#include <filesystem>
#include <fstream>

#include "engine/device/Application.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "world/simworld/serializing/internal/ContainerFolder.h"
#include "world/simworld/tests/Diary.h"
#include "world/simworld/tests/FileOperations.h"

namespace Kestrum::Nimbo::SimWorld::Test {
namespace {

using rt::LogCapture;

struct SavesTest : testing::Test, SavingWorld {
  LogCapture log;
};

// Also reads files that are held.
std::string ReadText(const std::string& path) {
  // A file that does not exist gives an empty text and no error; a test that needs to know the
  // difference asks File::Exists.
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator(file), {}};
}

TEST_F(SavesTest, RecordsSaveThemselvesAndComeBackWithAllBelowThem) {
  auto root = Load();
  rt::Ref<Diary> diary = root->GetData();
  diary->SetText("spring");
  // 10 and 11 begin like 1, and a note 5 lies under both 1 and 10. A removal that went by the
  // beginning of a name would take the neighbours too.
  for (int day : {1, 10, 11}) diary->NoteAt(day)->SetText("day" + std::to_string(day));
  diary->NoteAt(1)->NoteAt(5)->SetText("bee");
  diary->NoteAt(10)->NoteAt(5)->SetText("ant");
  Restart();
  root = Load();
  EXPECT_EQ(ToText(root->GetData()), "spring(1:day1(5:bee) 10:day10(5:ant) 11:day11)");

  // A removed note takes what lies below it along, and leaves its neighbours of like names alone.
  root->GetData()->GetNotes()->Remove(1);
  root->GetData()->NoteAt(1)->SetText("new");
  Restart();
  EXPECT_EQ(ToText(Load()->GetData()), "spring(1:new 10:day10(5:ant) 11:day11)");
  EXPECT_EQ(log.Lines(rt::LogType::Exception), std::vector<std::string>());
}

TEST_F(SavesTest, APauseWritesAlsoWhatOthersNoteWhenTheyHearOfIt) {
  auto root = Load();
  const rt::Action<bool> note = [&](bool) { root->GetData()->SetText("bee"); };
  rt::Application::onPause.Add(note);
  rt::Application::SetPaused(true);
  // The event outlives the test and the handler refers to its local root, so the handler has to
  // go.
  rt::Application::onPause.Remove(note);
  // Read with no pass of the loop since the pause, so the write has to be over when SetPaused
  // returns, and has to come after the handlers.
  EXPECT_NE(ReadText(PathOf("diary.smfs")).find("bee"), std::string::npos);
  rt::Application::SetPaused(false);
}

TEST_F(SavesTest, ARenamedRecordIsNotLeftBehind) {
  auto root = Load();
  rt::Ref<Diary> diary = root->GetData();
  diary->SetText("spring");
  diary->NoteAt(1)->SetText("bee");
  diary->SetKmId("old");
  Drain();
  auto files = root->GetSWSerializer()->GetFilebase();
  EXPECT_EQ(files->GetFiles("/"), ::SimFS::Names{"old"});
  EXPECT_EQ(files->GetDirectories("/"), ::SimFS::Names{"old.Notes"});
}

TEST_F(SavesTest, EventsTellOfWhatSucceededAndNothingElse) {
  std::vector<std::string> heard;
  auto root = rt::New<DiaryRoot>("diary");
  root->GetOnDataLoaded()->AddListener(
      [&](const ISimWorldKeelmoor::EventArgs& args) { heard.push_back(args.IsAsync ? "loaded async" : "loaded"); });
  root->GetOnDataSaved()->AddListener(
      [&](const ISimWorldKeelmoor::EventArgs& args) { heard.push_back(args.IsAsync ? "saved async" : "saved"); });
  root->Load();
  loop.Run(root->LoadAsync({}));
  loop.Run(root->SaveAsync({}));
  // The first Load finds nothing and saves a new diary before it reports loaded. The async load
  // later on finds that diary and saves nothing.
  EXPECT_EQ(std::exchange(heard, {}), (std::vector<std::string>{"saved", "loaded", "loaded async", "saved async"}));
  auto source = rt::New<rt::CancelSource>();
  auto cancelled = root->LoadAsync(source->GetToken());
  source->Cancel();
  loop.Run(cancelled);
  EXPECT_EQ(heard, std::vector<std::string>());
}

// Makes every write behind the first bytes of a file fail, as a full disk does.
struct FullDisk {
  explicit FullDisk(rlim_t bytes = 100) {
    // Writing beyond the limit raises SIGXFSZ, which ends the process by default. Once ignored,
    // the write fails with an error instead, which the code under test can meet. The signal stays
    // ignored after the destructor.
    signal(SIGXFSZ, SIG_IGN);
    getrlimit(RLIMIT_FSIZE, &before);
    rlimit none = before;
    // Only the soft limit is lowered: an ordinary process may raise that again up to the hard one,
    // but could not bring back a lowered hard limit. The limit goes by the position in a file, so
    // bytes below it can still be written.
    none.rlim_cur = bytes;
    setrlimit(RLIMIT_FSIZE, &none);
  }
  ~FullDisk() { setrlimit(RLIMIT_FSIZE, &before); }
  rlimit before;
};

TEST_F(SavesTest, AFullDiskIsToldAndMadeUpFor) {
  auto root = Load();
  root->GetData()->SetText("spring");
  Drain();
  int saved = 0;
  root->GetOnDataSaved()->AddListener([&](const ISimWorldKeelmoor::EventArgs&) { ++saved; });
  {
    FullDisk full;
    root->GetData()->NoteAt(1)->SetText("bee");
    EXPECT_THROW(root->Save(), rt::IOException);
    EXPECT_THROW(loop.Run(root->SaveAsync({})), rt::IOException);
    // A new diary can be written in, although it cannot be stored.
    EXPECT_EQ(Load("other")->GetData()->GetText(), "");
    loop.Pass(6);
    EXPECT_EQ(saved, 0);
  }
  EXPECT_EQ(root->GetSWSerializer()->GetBackupState(), BackupState::None);
  // The next look at the backups finds it out.
  loop.Pass(6);
  EXPECT_TRUE(loop.RunUntil([] { return rt::OutsideWork::GetCount() == 0; }));
  // Taken before Restart, which writes too: bee has to be on disk already through the passes of
  // the loop.
  std::string copy = ReadText(PathOf("diary.smfs"));
  Restart();
  EXPECT_EQ(ToText(Load()->GetData()), "spring(1:bee)");
  EXPECT_NE(copy.find("bee"), copy.npos);
}

TEST_F(SavesTest, WhatClosesWhileTheDiskIsFullIsThereLater) {
  auto root = Load();
  Drain();
  {
    FullDisk full;
    root->GetData()->SetText("spring");
    root->Dispose();
    EXPECT_EQ(Load()->GetData()->GetText(), "spring");
  }
  Restart();
  EXPECT_EQ(Load()->GetData()->GetText(), "spring");
}

// A process can be killed after each byte that it writes. What belongs together lies in two containers.
TEST(ContainerFolderTest, AnInterruptedStoreHasHappenedOrNot) {
  // The limit used below is 90'000: the journal and the write at 1500 fit under it, the one at
  // 100'000 does not. So the store breaks off when the journal is complete and the containers are
  // written only in part.
  constexpr int64_t kFar = 100'000;
  test::TempFolder folder;
  const std::string journal = folder / "containers.journal";
  struct Opened {
    explicit Opened(const std::string& path) : folder(rt::New<ContainerFolder>(path, rt::New<Keelmoor::AsyncIO>())) {
      for (const char* name : {"a", "b"}) files.push_back(folder->Open(name));
    }
    ~Opened() {
      for (const auto& file : files) folder->Close(file);
      folder->Dispose();
    }
    void Write(size_t file, int64_t position, std::string_view text) {
      files[file]->SetPosition(position);
      files[file]->Write({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    }
    std::string Read() {
      std::string all;
      for (const auto& file : files) {
        file->SetPosition(0);
        const std::vector<uint8_t> bytes = file->ReadToEnd();
        all.append(bytes.begin(), bytes.end()) += '|';
      }
      return all;
    }
    rt::Ref<ContainerFolder> folder;
    std::vector<rt::Ref<ContainerFile>> files;
  };
  // Opens the folder afresh and closes it again, so each call also gives a journal that was left
  // behind its chance to be carried out.
  auto read = [&] { return Opened(folder.GetPath()).Read(); };
  auto onDisk = [&] { return std::pair(ReadText(folder / "a"), ReadText(folder / "b")); };
  std::string before, after, whole;
  std::pair<std::string, std::string> old, half;
  {
    Opened opened(folder.GetPath());
    EXPECT_FALSE(rt::File::Exists(journal)) << "a full disk has no room for it";
    for (size_t file : {0, 1}) opened.Write(file, kFar, "old"), opened.files[file]->Keep();
    opened.folder->Store();
    before = opened.Read();
    old = onDisk();
    for (size_t file : {0, 1}) {
      opened.Write(file, 1500, "new");
      opened.Write(file, kFar, "new");
      opened.files[file]->Keep();
      opened.Write(file, 1501, "DROPPED");
      opened.files[file]->Drop();
    }
    after = opened.Read();
    FullDisk onlyTheJournalFits(kFar - 10'000);
    EXPECT_THROW(opened.folder->Store(), rt::IOException);
    EXPECT_EQ(opened.Read(), after);
    half = onDisk();
    whole = ReadText(journal);
  }
  EXPECT_NE(before, after);
  // Makes sure that the interruption did leave the containers changed in part; otherwise the steps
  // below would show little.
  EXPECT_NE(half, old);
  {
    FullDisk stillFull(kFar - 10'000);
    // The far write still fails, yet the new state is read, and the journal has to stay. Once
    // there is room, the next opening finishes the work and removes it.
    EXPECT_EQ(read(), after);
  }
  EXPECT_TRUE(rt::File::Exists(journal));
  EXPECT_EQ(read(), after);
  EXPECT_FALSE(rt::File::Exists(journal));

  auto put = [&](const std::string& a, const std::string& b, const std::string& journal) {
    folder.Write("a", a);
    folder.Write("b", b);
    folder.Write("containers.journal", journal);
  };
  // Cuts the journal at 0, 97, 194 and so on, never at its full length. A journal without its end
  // counts for nothing, so the old state is read.
  for (size_t length = 0; length < whole.size(); length += 97) {
    put(old.first, old.second, whole.substr(0, length));
    ASSERT_EQ(read(), before) << length;
  }
  // A journal for a file that is gone says nothing about the next one.
  put("", "", whole);
  EXPECT_EQ(read(), "||");
}

// A text that no container of small blocks can hold: everything moves into one with larger blocks.
TEST_F(SavesTest, AContainerGrowsWithItsRecords) {
  auto serializer = rt::New<SimWorldKmSerializer>("shared");
  auto load = [&](const char* id) {
    auto root = rt::New<DiaryRoot>(id, serializer);
    root->Load();
    return root;
  };
  auto first = load("first"), second = load("second"), unloaded = load("unloaded");
  for (auto& root : {first, second, unloaded}) root->GetData()->NoteAt(1)->SetText(root->GetId());
  Drain();
  const std::string large(500'000, 'x');
  first->GetData()->NoteAt(2)->SetText(large);
  loop.Pass(1);
  EXPECT_FALSE(log.Lines(rt::LogType::Exception).empty()) << "the first attempt fails";
  // Noted between the failed attempt and the restart: the larger container has to take this up
  // too, not just the text that called for it.
  second->GetData()->NoteAt(2)->SetText("later");
  Restart();
  serializer = rt::New<SimWorldKmSerializer>("shared");
  EXPECT_EQ(ToText(load("first")->GetData()), "(1:first 2:" + large + ")");
  EXPECT_EQ(ToText(load("second")->GetData()), "(1:second 2:later)");
  EXPECT_EQ(ToText(load("unloaded")->GetData()), "(1:unloaded)");
}

// A note goes from one container to another that has no room for it yet.
TEST_F(SavesTest, WhatIsMovedIntoAContainerThatGrowsIsInOneOfTheTwo) {
  const std::string large(200'000, 'x');
  Load("from")->GetData()->NoteAt(1)->SetText(large);
  Restart();
  auto from = Load("from"), to = Load("to");
  Drain();
  const auto ends = FileOperations::CopiesDuring(PathOf(""), app / "ends", 700, [&] {
    to->GetData()->NoteAt(1)->SetText(large);
    from->GetData()->GetNotes()->Remove(1);
    loop.Pass(1);
    Restart();
  });
  EXPECT_GT(ends.size(), 3u);
  for (const std::string& end : ends) {
    Restart([&] {
      std::filesystem::remove_all(PathOf(""));
      std::filesystem::rename(end, PathOf(""));
    });
    const std::string before = ToText(Load("from")->GetData()), after = ToText(Load("to")->GetData());
    // The sum equals one copy only if one diary is empty and the other holds the note; found in
    // both or in neither, it fails. EXPECT_TRUE with the sizes keeps 200'000 letters out of the
    // message.
    EXPECT_TRUE(before + after == "(1:" + large + ")") << end << ": " << before.size() << ", " << after.size();
  }
}

// The last thing that happens in a world may be what its container has no room for.
TEST_F(SavesTest, AContainerGrowsBeforeItCloses) {
  const std::string large(500'000, 'x');
  for (const bool isDisposed : {false, true}) {
    auto root = Load();
    // The flag serves as the key as well: 0 in the first round, 1 in the second.
    root->GetData()->NoteAt(isDisposed)->SetText(large);
    if (isDisposed) root->Dispose();
    Restart();
    EXPECT_EQ(Load()->GetData()->NoteAt(isDisposed)->GetText().size(), large.size()) << isDisposed;
    Restart();
    // Otherwise the second round would start with a container that has grown already.
    rt::Directory::Delete(PathOf(""));
  }
}

TEST_F(SavesTest, ABusyFileIsLeftAlone) {
  Load()->GetData()->SetText("spring");
  Restart();
  {
    auto holder = rt::New<rt::FileStream>(PathOf("diary.smfs"), rt::FileMode::Open, rt::FileAccess::Read,
                                          rt::FileSharing::Exclusive);
    auto root = rt::New<DiaryRoot>("diary");
    EXPECT_THROW(root->Load(), UnableToLoadDataException);
    // A file that is merely held must not be taken for a damaged one and put aside.
    EXPECT_FALSE(rt::File::Exists(PathOf("diary.smfs.broken")));
    holder->Close();
    root->Load();
    EXPECT_EQ(root->GetData()->GetText(), "spring");
    // Nor can a second root open it.
    EXPECT_THROW(Load(), UnableToLoadDataException);
  }
  EXPECT_THROW(rt::New<DiaryRoot>("../diary"), rt::ArgumentException);
}

// What the three files hold: their diary's text, "-" for no file, "!" for one that is no container, "?" for a container
// whose diary cannot be read.
struct Damage {
  const char *main, *recent, *stable;
  const char* loaded;
  BackupState state;
};

TEST_F(SavesTest, DamageIsReplacedByTheNewestBackupThatCanBeRead) {
  std::map<std::string, std::string> contents{{"!", "no container"}, {"-", ""}};
  for (std::string text : {"main", "recent", "stable", "?"}) {
    auto root = Load();
    // The tildes are a mark by which the text is found among the container's bytes and the loaded
    // text is cut back to its name.
    root->GetData()->SetText(text + std::string(20, '~'));
    root->Save();
    contents[text] = ReadText(PathOf("diary.smfs"));
    Restart();
  }
  // The text's length becomes one that reaches behind the end.
  std::string& unreadable = contents["?"];
  unreadable.replace(unreadable.find("?~~") - 8, 4, "\x01\xFF\xFF\xFF", 4);
  // The state tells which container could be opened, not whose diary was read. With ! ? stable the
  // recent one opens, hence MostRecent, though the text comes from stable; with ? as the main one
  // it is None. No files at all is a fresh start and not Recreate.
  for (const Damage& damage : {
           Damage{"main", "recent", "stable", "main", BackupState::None},
           Damage{"-", "-", "-", "", BackupState::None},
           Damage{"!", "recent", "stable", "recent", BackupState::MostRecent},
           Damage{"!", "-", "stable", "stable", BackupState::MostStable},
           Damage{"!", "!", "stable", "stable", BackupState::MostStable},
           Damage{"!", "?", "stable", "stable", BackupState::MostRecent},
           Damage{"!", "!", "!", "", BackupState::Recreate},
           Damage{"!", "-", "-", "", BackupState::Recreate},
           Damage{"?", "recent", "stable", "recent", BackupState::None},
           Damage{"?", "?", "stable", "stable", BackupState::None},
           Damage{"?", "!", "-", "", BackupState::None},
       }) {
    SCOPED_TRACE(std::string(damage.main) + " " + damage.recent + " " + damage.stable);
    rt::Directory::Delete(PathOf(""));
    auto put = [&](const char* content, const char* ending) {
      if (*content != '-') app.Write("data/appdata/simworld/diary.smfs" + std::string(ending), contents[content]);
    };
    put(damage.main, "");
    put(damage.recent, ".bak.tmp");
    put(damage.stable, ".bak");
    auto root = Load();
    std::string text = root->GetData()->GetText();
    EXPECT_EQ(text.substr(0, text.find('~')), damage.loaded);
    EXPECT_EQ(root->GetSWSerializer()->GetBackupState(), damage.state);
    bool isDamaged = *damage.main == '!' || *damage.main == '?';
    EXPECT_EQ(rt::File::Exists(PathOf("diary.smfs.broken")), isDamaged);
    if (isDamaged) EXPECT_EQ(ReadText(PathOf("diary.smfs.broken")), contents[damage.main]);
    // Whatever was made up from a backup also has to take new text and keep it over a restart.
    root->GetData()->SetText("later");
    Restart();
    EXPECT_EQ(Load()->GetData()->GetText(), "later");
    Restart();
  }
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld::Test
