/*
 * Tests the FiDi calls and the package loader on real files in a temporary folder. FilesTest sets
 * the roots, writes an archive as the package and then initializes the code under test; its
 * destructor lets work on other threads finish before it deletes the folders. The test loop runs
 * the tasks of the asynchronous calls, and the log capture keeps the messages for calls that
 * report a failure there instead of throwing. LoaderTest adds loaders whose copy goes to a path
 * the tests can inspect.
 */
#include "services/zqv/fidi/FiDi.h"

#include <filesystem>
#include <thread>

#include "engine/core/Log.h"
#include "engine/files/AppFolders.h"
#include "engine/files/File.h"
#include "engine/files/FileStream.h"
#include "foundation/core3d/CoreToken.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "services/zqv/fidi/FinalStreamingAssetsLoader.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestLoop.h"
#include "tests/support/Zip.h"

namespace fidi_test {
using namespace ZQV;
using Defaults::FinalStreamingAssetsLoader;
using ::Kestrum::Zaziv::Core3D::CoreToken;
using ::Kestrum::Zaziv::PackageReader::PackageAssetsLoader;
using PathType = FiDi::PathType;
using Lines = FiDi::Lines;

// The roots are set once in a process, so all tests share theirs. The package is an archive.
class FilesTest : public testing::Test {
 protected:
  static const test::TempFolder& Folder() {
    // Made at the first call and kept until the process ends, because the roots go on pointing
    // into it from one test to the next.
    static test::TempFolder folder;
    return folder;
  }
  FilesTest() {
    rt::AppFolders::Set(Folder() / "app/base.apk", Folder() / "data", Folder() / "cache");
    // The entry `#1.ogg` is awkward twice over: it has no bytes, and its # would start a fragment
    // in a URL. `list.txt` has 3 + 2 + 3 = 8 bytes, a number that later tests count on.
    WritePackage({{"subapp/hall/app.json", "{}"},
                  {"subapp/hall/music/a.ogg", "la la"},
                  {"subapp/hall/music/#1.ogg", ""},
                  {"subapp/list.txt", "one\r\ntwo"}});
    FiDi::Initialize();
    CoreToken::Initialize();
    // Drops what the setup logged, so that a test finds just its own messages.
    log.Clear();
  }
  ~FilesTest() override {
    // A worker that is still copying would otherwise write into folders that are being deleted.
    EXPECT_TRUE(loop.RunUntil([] { return rt::OutsideWork::GetCount() == 0; }));
    for (const char* name : {"app", "data", "cache"}) rt::Directory::Delete(Folder() / name);
  }
  void WritePackage(std::initializer_list<std::pair<std::string, std::string>> files) {
    // The reader holds the package open, so it is cleared before the archive is overwritten and
    // initialized again afterwards.
    PackageAssetsLoader::ClearEverything();
    Folder().Write("app/base.apk", test::Zip(files, true, "assets/"));
    rt::File::Delete(Folder() / "data/_pkr.cache");
    PackageAssetsLoader::Initialize();
  }
  static std::string Package() { return Folder() / "app/base.apk"; }
  static std::string Asset(const std::string& path) { return "jar:file://" + Package() + "!/assets/" + path; }
  static std::string Data(const std::string& path) { return Folder() / ("data/" + path); }

  rt::TestLoop loop;
  rt::LogCapture log;
};

// What a call that waits wraps its failure in.
template <class E, class F>
void ExpectWrapped(F work) {
  try {
    work();
    ADD_FAILURE() << "nothing was thrown";
  } catch (const rt::AggregateException& error) {
    // Must be an ASSERT, as the next line reads the first element.
    ASSERT_EQ(error.GetInners().size(), 1u);
    EXPECT_TRUE(rt::IsError<E>(error.GetInners()[0])) << error.ToString();
  }
}

TEST_F(FilesTest, ResolvesPathsAgainstTheirRoots) {
  // Joining does not tidy a path: the `..` stays in it.
  EXPECT_EQ(FiDi::GetAbsolutePath("a/../b.txt", PathType::PersistantPath), Data("a/../b.txt"));
  EXPECT_EQ(FiDi::GetAbsolutePath("b.txt", PathType::TempPath), Folder() / "cache/b.txt");
  EXPECT_EQ(FiDi::GetAbsolutePath("b.txt", PathType::StreamingAssets), Asset("b.txt"));
  EXPECT_EQ(FiDi::GetAbsolutePath("b.txt"), "b.txt");
  EXPECT_TRUE(log.Lines().empty());
  // A type that is not supported does no harm to an absolute path, which comes back unchanged with
  // a message in the log. A relative path cannot do without its root and throws.
  EXPECT_EQ(FiDi::GetAbsolutePath("/x/y", PathType(7)), "/x/y");
  EXPECT_TRUE(log.Contains("/x/y 已经是绝对路径，无法继续进行路径拼装"));
  EXPECT_THROW(FiDi::GetAbsolutePath("x", PathType(7)), rt::NotSupportedException);
  EXPECT_THROW(FiDi::GetAbsolutePath(""), rt::ArgumentNullException);
  bool inPackage;
  // An address inside the package becomes relative to its streaming files, and the flag tells that
  // it was one. The path further down resembles such an address, but stays a path on disk.
  EXPECT_EQ(FiDi::NormalizePath(Asset("cfg/a.json"), inPackage), "cfg/a.json");
  EXPECT_TRUE(inPackage);
  EXPECT_EQ(FiDi::NormalizePath("/a!/ASSETS/b", inPackage), "/a!/ASSETS/b");
  EXPECT_FALSE(inPackage);
}

TEST_F(FilesTest, WritesAndReadsWholeFiles) {
  const PathType type = PathType::PersistantPath;
  // Creates the folder `new` as well as the file.
  FiDi::AppendAllText("new/a.txt", "a", type);
  loop.Run(FiDi::AppendAllTextAsync("new/a.txt", "b\rc", type));
  // Each append adds a line end: "a" and "b\rc" become "a\nb\rc\n", which is the 6 bytes checked
  // below. Reading by lines also splits at the lone \r, hence three lines, and the last line end
  // does not add an empty fourth.
  EXPECT_EQ(FiDi::ReadAllText("new/a.txt", type), "a\nb\rc\n");
  EXPECT_EQ(loop.Run(FiDi::ReadAllLinesAsync("new/a.txt", type)), (Lines{"a", "b", "c"}));
  EXPECT_EQ(FiDi::GetFileSize("new/a.txt", type), 6);
  EXPECT_EQ(FiDi::GetHash("new/a.txt", FiDi::FileHashType::SHA1, type), "01C64554EC843F53F4D323D2547F34E45F4B73D6");

  FiDi::WriteAllBytes("new/a.txt", std::vector<uint8_t>{1, 2, 3}, type);
  EXPECT_EQ(loop.Run(FiDi::ReadAllBytesAsync("new/a.txt", type)), (FiDi::Bytes{1, 2, 3}));
  loop.Run(FiDi::WriteAllLinesAsync("new/a.txt", {"x", "y"}, type));
  FiDi::AppendAllLines("new/a.txt", Lines{"z"}, type);
  EXPECT_EQ(loop.Run(FiDi::ReadAllTextAsync("new/a.txt", type)), "x\ny\nz\n");
  FiDi::WriteAllText("new/a.txt", "", type);
  // An empty text is written with its line end too, so one empty line comes back instead of none.
  EXPECT_EQ(FiDi::ReadAllLines("new/a.txt", type), Lines{""});
  EXPECT_EQ(loop.Run(FiDi::GetHashAsync("new/a.txt", FiDi::FileHashType::MD5, type)),
            "68B329DA9893E34099C7D8AD5CB9C940");
  rt::File::WriteAllBytes(Data("big"), std::vector<uint8_t>(3'000'000));
  // 3,000,000 / 1,048,576 is about 2.86, and the fraction is dropped.
  EXPECT_EQ(FiDi::GetFileSize("big", type, FiDi::SizeUnit::MegaBytes), 2);
}

TEST_F(FilesTest, FailuresOfWaitingCallsAreWrapped) {
  std::string missing = Data("none/a.txt");
  ExpectWrapped<rt::FileNotFoundException>([&] { FiDi::ReadAllText(missing); });
  // The failed read has still created the folder that the file would be in.
  EXPECT_TRUE(rt::Directory::Exists(Data("none")));
  // An awaited call throws the exception itself; the wrapper belongs to the calls that block.
  EXPECT_THROW(loop.Run(FiDi::ReadAllTextAsync(missing)), rt::FileNotFoundException);
  EXPECT_THROW(loop.Run(FiDi::GetHashAsync(missing)), rt::FileNotFoundException);
  // With false a file that does not exist is an error. The default, used further down, creates it.
  ExpectWrapped<rt::FileNotFoundException>([&] { FiDi::Open(missing, false); });
  ExpectWrapped<rt::NotSupportedException>([&] { FiDi::Open(Data("none")); });

  rt::Ref<rt::Stream> stream = FiDi::Open(missing);
  EXPECT_TRUE(stream->CanWrite());
  // The stream above is open for writing and keeps other readers out until it is closed.
  ExpectWrapped<rt::IOException>([&] { FiDi::ReadAllText(missing); });
  stream->Close();
  EXPECT_EQ(FiDi::ReadAllText(missing), "");
}

TEST_F(FilesTest, MakesListsAndDeletesFolders) {
  const PathType type = PathType::PersistantPath;
  FiDi::Create("box/a/1.txt", type);
  FiDi::Create("box/2.txt", type);
  // By default a search stays in the top folder, so `box/a/1.txt` is not listed.
  EXPECT_EQ(FiDi::GetFiles("box", type), Lines{Data("box/2.txt")});
  // The ? stands for one character. Files of the folder itself come before those of its
  // subfolders.
  EXPECT_EQ(FiDi::GetFiles("box", "?.txt", FiDi::Search::AllBelow, type),
            (Lines{Data("box/2.txt"), Data("box/a/1.txt")}));
  EXPECT_EQ(FiDi::GetDirectories("box", type), Lines{Data("box/a")});
  // For the path of a file the list is that file alone, and for a path that does not exist it is
  // empty.
  EXPECT_EQ(FiDi::GetFiles("box/2.txt", type), Lines{Data("box/2.txt")});
  EXPECT_TRUE(FiDi::GetFiles("none", type).empty());
  EXPECT_TRUE(FiDi::GetDirectories("none", type).empty());
  EXPECT_EQ(FiDi::Exists("box", type).ToString(), "Overall: True, IsFile: False, IsDirectory: True");
  EXPECT_FALSE(FiDi::Exists("none", type));

  // A deletion of the wrong kind does nothing: DeleteFile leaves a folder alone, and
  // DeleteDirectory a file. The file that is still there proves both.
  FiDi::DeleteFile("box", type);
  FiDi::DeleteDirectory("box/2.txt", type);
  EXPECT_TRUE(FiDi::FileExists("box/2.txt", type));
  EXPECT_THROW(FiDi::ClearDirectory("box/2.txt", type), rt::IOException);
  // Clearing removes what is in the folder and keeps the folder.
  FiDi::ClearDirectory("box", type);
  EXPECT_TRUE(FiDi::DirectoryExists("box", type));
  EXPECT_TRUE(FiDi::GetDirectories("box", type).empty());
  loop.Run(FiDi::DeleteAsync("box", type));
  EXPECT_FALSE(FiDi::Exists("box", type));
  // The path has no folder part of its own, and the root that the type stands for does not make up
  // for it.
  EXPECT_THROW(FiDi::CreateParentDirectory("bare.txt", type), rt::ArgumentNullException);
}

TEST_F(FilesTest, ListsReadsAndCopiesAFolderOfThePackage) {
  const PathType assets = PathType::StreamingAssets;
  // Package folders are listed like those on disk: direct children, as full addresses inside the
  // archive.
  EXPECT_EQ(FiDi::GetFiles("subapp/hall", assets), Lines{Asset("subapp/hall/app.json")});
  EXPECT_EQ(FiDi::GetDirectories("subapp/hall", assets), Lines{Asset("subapp/hall/music")});
  EXPECT_EQ(FiDi::GetFileSize("subapp/hall/music/a.ogg", assets), 5);
  EXPECT_EQ(FiDi::GetRealPath("subapp/list.txt", assets), Asset("subapp/list.txt"));
  EXPECT_EQ(FiDi::GetRealPath("subapp/none", assets), std::nullopt);

  // "\r\n" counts as one line end, so there is no empty line between the two.
  EXPECT_EQ(FiDi::ReadAllLines("subapp/list.txt", assets), (Lines{"one", "two"}));
  EXPECT_EQ(loop.Run(FiDi::ReadAllTextAsync("subapp/hall/music/a.ogg", assets)), "la la");
  EXPECT_EQ(FiDi::ReadAllText("subapp/hall/music/#1.ogg", assets), "");

  FiDi::Create("games/keep.txt", PathType::PersistantPath);
  // `games` exists, so the folder goes into it under its own name and `keep.txt` stays. `music` in
  // the next call does not exist and becomes the copy itself, which gives music/a.ogg and not
  // music/music/a.ogg.
  FiDi::Copy("subapp/hall", "games", assets, PathType::PersistantPath);
  loop.Run(FiDi::CopyAsync("subapp/hall/music", "music", assets, PathType::PersistantPath));
  EXPECT_EQ(FiDi::GetFiles("games", "*", FiDi::Search::AllBelow, PathType::PersistantPath),
            (Lines{Data("games/keep.txt"), Data("games/hall/app.json"), Data("games/hall/music/#1.ogg"),
                   Data("games/hall/music/a.ogg")}));
  EXPECT_EQ(rt::File::ReadAllText(Data("games/hall/music/a.ogg")), "la la");
  EXPECT_EQ(rt::File::ReadAllText(Data("music/a.ogg")), "la la");
  // The loader logs an error when its web request fails, so an empty list also tells that no copy
  // needed the package reader, not even that of `#1.ogg`.
  EXPECT_TRUE(log.Lines(rt::LogType::Error).empty());
}

TEST_F(FilesTest, ThePackageCannotBeChanged) {
  std::string file = Asset("subapp/list.txt"), folder = Asset("subapp/hall");
  // Deletions in the package leave a message and return, unlike the calls below, which throw.
  for (auto deletion : {FiDi::Delete, FiDi::DeleteFile, FiDi::DeleteDirectory}) {
    deletion(file, PathType::None);
    EXPECT_TRUE(log.Contains("StreamingAssets为只读目录，无法删除路径" + file));
    log.Clear();
  }
  // Thrown bare, as these calls are not among those that wrap their failures.
  EXPECT_THROW(FiDi::Create(Asset("a")), rt::NotSupportedException);
  EXPECT_THROW(FiDi::CreateDirectory(Asset("a")), rt::NotSupportedException);
  ExpectWrapped<rt::NotSupportedException>([&] { FiDi::WriteAllText(file, "x"); });
  ExpectWrapped<rt::NotSupportedException>([&] { FiDi::Open(Asset("a")); });
  ExpectWrapped<rt::NotSupportedException>([&] { FiDi::Move(file, Data("a")); });
  EXPECT_THROW(loop.Run(FiDi::CopyAsync(Package(), file)), rt::NotSupportedException);
  EXPECT_THROW(loop.Run(FiDi::CopyAsync(Asset("none"), Data("a"))), rt::FileNotFoundException);
  // The blocking Copy reports to the log the kind of failure that CopyAsync throws one line above.
  FiDi::Copy(Asset("none"), Data("a"));
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 1u);
}

TEST_F(FilesTest, CopiesAndMovesLoseNothing) {
  rt::File::WriteAllText(Data("a"), "A");
  rt::File::WriteAllText(Data("b"), "B");
  // Source and target are the same file. A copy that emptied its target first would lose the text.
  FiDi::Copy(Data("a"), Data("a"));
  FiDi::Move(Data("a"), Data("a"));
  EXPECT_EQ(rt::File::ReadAllText(Data("a")), "A");
  // A source that does not exist must leave the target as it was.
  FiDi::Copy(Data("none"), Data("b"));
  EXPECT_EQ(rt::File::ReadAllText(Data("b")), "B");
  FiDi::Copy(Data("a"), Data("b"));
  EXPECT_EQ(rt::File::ReadAllText(Data("b")), "A");

  // A file that is in use can neither be copied nor moved.
  FiDi::Create(Data("box/held"));
  FiDi::Create(Data("box/in/free"));
  rt::Ref<rt::Stream> held = FiDi::Open(Data("box/held"));
  FiDi::Copy(Data("box/held"), Data("b"));
  EXPECT_EQ(rt::File::ReadAllText(Data("b")), "A");
  // `moved` does not exist yet, so the contents of `box` go straight into it. The file in use
  // stays behind, and the free one is moved all the same.
  loop.Run(FiDi::MoveAsync(Data("box"), Data("moved")));
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 2u);
  EXPECT_TRUE(rt::File::Exists(Data("box/held")));
  EXPECT_TRUE(rt::File::Exists(Data("moved/in/free")));
  held->Close();
  // Now `moved` exists, so `box` lands inside it as moved/box.
  FiDi::Move(Data("box"), Data("moved"));
  EXPECT_TRUE(rt::File::Exists(Data("moved/box/held")));
  EXPECT_FALSE(rt::Directory::Exists(Data("box")));
  // Into itself.
  FiDi::Move(Data("moved"), Data("moved"));
  EXPECT_TRUE(rt::File::Exists(Data("moved/moved/box/held")));

  // A folder cannot replace a file. Move says so with an exception and Copy with a message, and
  // the file keeps its text in both cases.
  ExpectWrapped<rt::NotSupportedException>([&] { FiDi::Move(Data("moved"), Data("a")); });
  FiDi::Copy(Data("moved"), Data("a"));
  EXPECT_TRUE(log.Contains("无法将文件夹拷贝至文件"));
  EXPECT_EQ(rt::File::ReadAllText(Data("a")), "A");
}

TEST_F(FilesTest, CopiesOfPackageFilesFollowTheirPackage) {
  const PathType assets = PathType::StreamingAssets;
  std::string copy = FinalStreamingAssetsLoader::GetCachePath("subapp/list.txt");
  EXPECT_EQ(copy, Folder() / "cache/cachefiles/__fsal/_/subapp/list.txt");
  EXPECT_EQ(FiDi::ReadAllText("subapp/list.txt", assets), "one\r\ntwo");
  // The write time shows whether the second read used the copy or made a new one.
  auto made = rt::File::GetLastWriteTime(copy);
  EXPECT_EQ(FiDi::ReadAllText("subapp/list.txt", assets), "one\r\ntwo");
  EXPECT_EQ(rt::File::GetLastWriteTime(copy), made);

  // The new text has 8 bytes like the old one, so the size cannot give the change away and the
  // time has to.
  WritePackage({{"subapp/list.txt", "new\r\ntwo"}});
  // Set by hand, because the package may be written so soon after the copy that their times do not
  // differ.
  rt::File::SetLastWriteTime(Package(), made + rt::TimeSpan::FromSeconds(1));
  EXPECT_EQ(FiDi::ReadAllText("subapp/list.txt", assets), "new\r\ntwo");
  // What a crash in the middle of a copy may have left.
  rt::File::WriteAllText(copy, "ne");
  EXPECT_EQ(loop.Run(FiDi::ReadAllTextAsync("subapp/list.txt", assets)), "new\r\ntwo");

  FinalStreamingAssetsLoader::Init(true);
  EXPECT_TRUE(rt::File::Exists(copy));
  FinalStreamingAssetsLoader::Init(false);
  EXPECT_FALSE(rt::File::Exists(copy));
}

TEST_F(FilesTest, AnyNumberMayReadAPackageFileAtOnce) {
  // The first round has to make the copy, and the second finds it there.
  for (int launch = 0; launch < 2; ++launch) {
    rt::Ref<rt::Stream> first = FiDi::Open("subapp/list.txt", true, PathType::StreamingAssets);
    EXPECT_EQ(FiDi::ReadAllText("subapp/list.txt", PathType::StreamingAssets), "one\r\ntwo");
    // The other reader has opened, read and closed the same file meanwhile, and this stream still
    // delivers all 8 bytes.
    EXPECT_EQ(first->ReadToEnd().size(), 8u);
  }
}

class LoaderTest : public FilesTest {
 protected:
  rt::Ref<FinalStreamingAssetsLoader> Make(const std::string& path) {
    // With a path of its own the loader does not use the cache layout, and several loaders can be
    // aimed at one target.
    return rt::New<FinalStreamingAssetsLoader>(path, Folder() / "cache/copy.txt");
  }
  bool Finish(const rt::Ref<FinalStreamingAssetsLoader>& loader) {
    return loop.RunUntil([&] { return loader->IsDone(); });
  }
  std::string copy = Folder() / "cache/copy.txt";
};

TEST_F(LoaderTest, FallsBackToThePackageReader) {
  // The request cannot open the package, which the reader holds open.
  rt::File::Move(Package(), Package() + ".moved");
  // One round leaves the work to the worker and the test loop, the other finishes it on this
  // thread.
  for (bool wait : {false, true}) {
    auto loader = Make("subapp/list.txt");
    loader->BeginRead();
    if (wait) loader->ForceCompleteSync();
    ASSERT_TRUE(Finish(loader));
    // The failed request shows up in the log alone, since the package reader made good for it.
    EXPECT_FALSE(loader->GetException());
    EXPECT_EQ(loader->GetLoadedStream()->ReadToEnd().size(), 8u);
    EXPECT_TRUE(log.Contains("无法使用WebRequest拷贝StreamingAssets:subapp/list.txt"));
    loader->Dispose();
    // Dispose() does not close the stream, which belongs to the caller.
    EXPECT_TRUE(loader->GetLoadedStream()->CanRead());
    log.Clear();
    // The next round must not find the copy of this one.
    rt::File::Delete(copy);
  }
}

TEST_F(LoaderTest, TwoFirstOpensOfOneFileBothGetAllOfIt) {
  // Large enough for the second loader to start while the first is still writing.
  const std::string content(24'000'000, 'a');
  WritePackage({{"subapp/big", content}});
  auto first = Make("subapp/big"), second = Make("subapp/big");
  first->BeginRead();
  // The second begins when the first has copied half.
  auto isHalfWay = [&] {
    // The cache folder may not exist yet. With an error code the listing is then empty instead of
    // throwing.
    std::error_code gone;
    for (auto& file : std::filesystem::directory_iterator(Folder() / "cache", gone))
      if (file.file_size(gone) > content.size() / 2) return true;
    return false;
  };
  while (!isHalfWay()) std::this_thread::yield();
  second->BeginRead();
  for (auto& loader : {first, second}) {
    loader->ForceCompleteSync();
    // A loader that took the other's unfinished file for its own would see a shorter length.
    EXPECT_EQ(loader->GetLoadedStream()->GetLength(), std::ssize(content));
  }
  // Both loaders wrote to the same target, and no partial file is left beside it.
  EXPECT_EQ(rt::Directory::GetFiles(Folder() / "cache").size(), 1u);
}

TEST_F(LoaderTest, EndsOnceWhateverHappens) {
  EXPECT_THROW(rt::New<FinalStreamingAssetsLoader>(""), rt::ArgumentNullException);
  auto missing = Make("subapp/none");
  EXPECT_THROW(missing->ForceCompleteSync(), rt::InvalidOperationException);
  missing->BeginCache();
  // Done without a turn of the loop, because Begin() calls Load() on this thread for a file the
  // package does not have.
  EXPECT_TRUE(missing->IsDone());
  EXPECT_TRUE(rt::IsError<rt::FileNotFoundException>(missing->GetException()));

  auto source = rt::New<rt::CancelSource>();
  // Cancelled before the start, so the worker finds the token cancelled before it sends a request,
  // and no file appears.
  source->Cancel();
  auto cancelled = Make("subapp/list.txt");
  cancelled->BeginCache(source->GetToken());
  ASSERT_TRUE(Finish(cancelled));
  EXPECT_TRUE(rt::IsError<rt::OperationCanceledException>(cancelled->GetException()));
  EXPECT_FALSE(rt::File::Exists(copy));

  // Small files may be there before the call returns.
  for (int i = 0; i < 10; ++i) {
    auto loader = Make("subapp/list.txt");
    loader->BeginCache();
    loader->Dispose();
    ASSERT_TRUE(loader->IsDone());
    // Either outcome is right, depending on whether the worker or Dispose() came first. What
    // matters is that it stays the same from here on.
    const std::exception_ptr end = loader->GetException();
    EXPECT_TRUE(!end || rt::IsError<rt::ObjectDisposedException>(end));
    // A start after the end must be ignored. The wait below gives a worker the time to spoil the
    // outcome if one is still running.
    loader->BeginCache();
    EXPECT_TRUE(loop.RunUntil([] { return rt::OutsideWork::GetCount() == 0; }));
    EXPECT_EQ(loader->GetException(), end);
  }
}

// Other threads may finish what the main thread began, and open files of the package themselves.
TEST_F(LoaderTest, ServesSeveralThreads) {
  // Repeated, since the order in which the threads get to the loader differs from round to round.
  for (int i = 0; i < 20; ++i) {
    auto loader = Make("subapp/list.txt");
    loader->BeginRead();
    // Competes with the worker that BeginRead() started: one of them loads and the other waits for
    // it. The lambda holds its own reference to the loader.
    rt::Task<> other = rt::RunOnWorker([loader] { loader->ForceCompleteSync(); });
    auto text = rt::RunOnWorker([] { return FiDi::ReadAllText("subapp/hall/music/a.ogg", PathType::StreamingAssets); });
    // ForceCompleteSync() returns with the load done, so the checks below need no further wait for
    // the loader.
    loop.Run(other);
    EXPECT_EQ(loop.Run(text), "la la");
    EXPECT_FALSE(loader->GetException());
    EXPECT_EQ(loader->GetLoadedStream()->GetLength(), 8);
    loader->Dispose();
    // Removes the cached copy of `a.ogg`, so that the next round has to fetch it from the package
    // again.
    FinalStreamingAssetsLoader::Init(false);
    rt::File::Delete(copy);
  }
}

}  // namespace fidi_test
