#include <sys/stat.h>
#include <unistd.h>

#include "engine/core/Exception.h"
#include "engine/files/ClaimFolder.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/MemoryStream.h"
#include "engine/files/Path.h"
#include "tests/support/TempFolder.h"

using namespace rt;

namespace {

std::string TypeOfError(const std::function<void()>& work) {
  try {
    work();
  } catch (...) {
    return TypeNameOf(std::current_exception());
  }
  return "none";
}

std::string MessageOfError(const std::function<void()>& work) {
  try {
    work();
  } catch (...) {
    return MessageOf(std::current_exception());
  }
  return {};
}

std::vector<uint8_t> Bytes(std::string_view text) { return {text.begin(), text.end()}; }

}  // namespace

TEST(Path, TakesNamesApart) {
  struct {
    const char *path, *folder, *name, *bare, *extension, *full;
  } cases[] = {
      {"/a/b.tar.gz", "/a", "b.tar.gz", "b.tar", ".gz", "/a/b.tar.gz"},
      {"/a", "/", "a", "a", "", "/a"},
      {"/x/../..//y/./z.", "/x/../..//y/.", "z.", "z", "", "/y/z."},
      {"/a/b/", "/a/b", "", "", "", "/a/b/"},
      {"/a.b/c", "/a.b", "c", "c", "", "/a.b/c"},
  };
  for (auto& c : cases) {
    EXPECT_EQ(Path::GetDirectoryName(c.path), c.folder);
    EXPECT_EQ(Path::GetFileName(c.path), c.name);
    EXPECT_EQ(Path::GetFileNameWithoutExtension(c.path), c.bare);
    EXPECT_EQ(Path::GetExtension(c.path), c.extension);
    EXPECT_EQ(Path::GetFullPath(c.path), c.full);
  }
  EXPECT_EQ(Path::Combine("/a", "b", "", "c/", "d"), "/a/b/c/d");
  EXPECT_EQ(Path::Combine("/a", "/b"), "/b");
  EXPECT_TRUE(Path::GetFullPath("q").ends_with("/q"));
}

TEST(Path, NamesFromOutsideStayInside) {
  for (std::string_view name : {"a/b", "a/..b", "...", "a//b"}) EXPECT_TRUE(Path::StaysInside(name)) << name;
  for (std::string_view name : {"", "/a", "..", "a/../../b", "a/..", "..\\a", "\\a", "c:\\a", "a\\..\\..\\b"})
    EXPECT_FALSE(Path::StaysInside(name)) << name;
  EXPECT_FALSE(Path::StaysInside(std::string_view("a\0b", 3)));
  EXPECT_THROW(Path::CombineInside("/data", "../x"), IOException);
  EXPECT_EQ(Path::CombineInside("/data", "x"), "/data/x");
  for (std::string_view name : {"a", ".a", "a..b"}) EXPECT_TRUE(Path::IsFileName(name)) << name;
  for (std::string_view name : {"", ".", "..", "a/b", "a/", "a\\b"}) EXPECT_FALSE(Path::IsFileName(name)) << name;
}

TEST(Path, Patterns) {
  EXPECT_TRUE(Path::Matches("a.bundle.json", "*.json"));
  EXPECT_TRUE(Path::Matches("aXbXc", "a*b?c"));
  EXPECT_TRUE(Path::Matches("图.png", "?.png"));
  EXPECT_TRUE(Path::Matches("", "*"));
  EXPECT_FALSE(Path::Matches("a.json2", "*.json"));
  EXPECT_FALSE(Path::Matches("a", "??"));
}

TEST(File, ErrorsTellWhatIsMissing) {
  test::TempFolder folder;
  folder.Write("file", "x");
  std::string inMissing = folder / "no/file", missing = folder / "no";
  EXPECT_EQ(TypeOfError([&] { File::ReadAllBytes(missing); }), "FileNotFoundException");
  EXPECT_EQ(TypeOfError([&] { File::ReadAllBytes(inMissing); }), "DirectoryNotFoundException");
  EXPECT_EQ(TypeOfError([&] { File::WriteAllText(inMissing, ""); }), "DirectoryNotFoundException");
  EXPECT_EQ(TypeOfError([&] { File::ReadAllBytes(folder.GetPath()); }), "IOException");
  EXPECT_EQ(TypeOfError([&] { File::ReadIfThere(folder.GetPath()); }), "IOException");
  EXPECT_FALSE(File::ReadIfThere(missing) || File::ReadIfThere(inMissing));
  EXPECT_EQ(TypeOfError([&] { File::Copy(folder / "file", folder / "file"); }), "IOException");
  EXPECT_EQ(TypeOfError([&] { File::Move(missing, folder / "x"); }), "FileNotFoundException");
  EXPECT_EQ(TypeOfError([&] { File::Move(folder / "file", inMissing); }), "DirectoryNotFoundException");
  EXPECT_EQ(TypeOfError([&] { Directory::GetFiles(missing); }), "DirectoryNotFoundException");
  EXPECT_EQ(TypeOfError([&] { Directory::Create(folder / "file/x"); }), "DirectoryNotFoundException");
  EXPECT_EQ(TypeOfError([&] { Directory::Create("/sys/kestrum"); }), "UnauthorizedAccessException");
  EXPECT_NE(MessageOfError([&] { File::GetSize(missing); }).find(missing), std::string::npos);
  auto full = New<FileStream>("/dev/full", FileMode::Open, FileAccess::Write);
  EXPECT_EQ(MessageOfError([&] { full->Write(std::vector<uint8_t>(1)); }), "Disk full. Path '/dev/full'");
  EXPECT_FALSE(File::Delete(inMissing));
  EXPECT_FALSE(Directory::Delete(missing));
  EXPECT_FALSE(File::Exists(folder.GetPath()));
  EXPECT_FALSE(Directory::Exists(folder / "file"));
}

TEST(File, TextAndLines) {
  test::TempFolder folder;
  std::string path = folder.Write("a.txt", "\xEF\xBB\xBF一\r\ntwo\n\nthree\r");
  EXPECT_EQ(File::ReadAllText(path), "一\r\ntwo\n\nthree\r");
  EXPECT_EQ(File::ReadAllLines(path), (std::vector<std::string>{"一", "two", "", "three"}));
  folder.Write("utf16", std::string_view("\xFF\xFE"
                                         "a\0\x00\x4E",
                                         6));
  EXPECT_EQ(File::ReadAllText(folder / "utf16"), "a一");
  std::vector<std::string> lines{"x", "y"};
  File::WriteAllLines(path, lines);
  File::AppendAllLines(path, lines);
  File::AppendAllText(path, "end");
  EXPECT_EQ(File::ReadAllText(path), "x\ny\nx\ny\nend");
}

TEST(File, ReplaceLeavesTheOldContentWhenItFails) {
  test::TempFolder folder;
  std::string path = folder.Write("save", "old");
  File::ReplaceAllText(path, "new", true);
  EXPECT_EQ(File::ReadAllText(path), "new");
  auto holder = New<FileStream>(path, FileMode::Open, FileAccess::ReadWrite, FileSharing::Exclusive);
  EXPECT_THROW(File::ReplaceAllText(path, "newer"), IOException);
  holder->Close();
  EXPECT_EQ(File::ReadAllText(path), "new");
  EXPECT_EQ(Directory::GetFiles(folder.GetPath()).size(), 1u) << "a temporary file stayed";
}

TEST(File, HeldExclusivelyNobodyElseGetsIt) {
  test::TempFolder folder;
  std::string path = folder.Write("world.smfs", "content"), other = folder.Write("other", "o");
  auto open = [&](FileSharing sharing, FileMode mode = FileMode::OpenOrCreate) {
    return New<FileStream>(path, mode, FileAccess::ReadWrite, sharing);
  };
  auto holder = open(FileSharing::Exclusive);
  for (auto& attempt : std::vector<std::function<void()>>{
           [&] { open(FileSharing::Exclusive); },
           [&] { open(FileSharing::Shared); },
           [&] { open(FileSharing::Shared, FileMode::Create); },
           [&] { File::ReadAllBytes(path); },
           [&] { File::Delete(path); },
           [&] { File::Move(path, folder / "moved"); },
           [&] { File::Move(other, path, true); },
       })
    EXPECT_NE(MessageOfError(attempt).find("haring"), std::string::npos);
  holder = nullptr;
  auto reader = open(FileSharing::Shared), second = open(FileSharing::Shared);
  EXPECT_THROW(open(FileSharing::Exclusive), IOException);
  EXPECT_EQ(File::ReadAllText(path), "content") << "a refused open has emptied it";
}

TEST(File, CopyMoveAndTimes) {
  test::TempFolder folder;
  std::string a = folder.Write("a", std::string(3 << 20, 'x')), b = folder.Write("b", "old");
  EXPECT_THROW(File::Copy(a, b), IOException);
  EXPECT_THROW(File::Move(a, b), IOException);
  EXPECT_EQ(File::ReadAllText(b), "old");
  File::Copy(a, b, true);
  EXPECT_EQ(File::ReadAllBytes(b), File::ReadAllBytes(a));
  EXPECT_THROW(File::Copy(a, a, true), IOException);
  EXPECT_EQ(File::GetSize(a), 3 << 20);
  DateTime time = DateTime::FromUnixSeconds(1'000'000'000) + TimeSpan(5);
  File::SetLastWriteTime(a, time);
  File::SetLastAccessTime(a, time + TimeSpan(TimeSpan::kHour));
  File::Move(a, b, true);
  EXPECT_FALSE(File::Exists(a));
  EXPECT_EQ(File::GetLastWriteTime(b), time);
  EXPECT_EQ(File::GetLastAccessTime(b), time + TimeSpan(TimeSpan::kHour));
}

TEST(File, MovesToAnotherDisk) {
  test::TempFolder folder;
  // Memory, while temporary folders usually are not.
  std::string there = "/dev/shm/kestrum-files-test-" + std::to_string(getpid());
  File::WriteAllText(there, "old");
  EXPECT_THROW(File::Move(folder.Write("a", "new"), there), IOException);
  EXPECT_EQ(File::ReadAllText(there), "old");
  File::Move(folder / "a", there, true);
  EXPECT_FALSE(File::Exists(folder / "a"));
  EXPECT_EQ(File::ReadAllText(there), "new");
  EXPECT_EQ(Directory::GetFiles("/dev/shm", Path::GetFileName(there) + "*").size(), 1u);
  File::Delete(there);
}

TEST(FileStream, ReadsWritesGrowsAndShrinks) {
  test::TempFolder folder;
  auto stream =
      New<FileStream>(folder / "s", FileMode::OpenOrCreate, FileAccess::ReadWrite, FileSharing::Exclusive, true);
  stream->Write(Bytes("0123456789"));
  stream->Seek(-4, SeekOrigin::End);
  uint8_t two[2];
  stream->ReadExactly(two);
  EXPECT_EQ(two[1], '7');
  stream->SetLength(3);
  EXPECT_EQ(stream->GetPosition(), 3);
  stream->SetPosition(5);
  stream->Write(Bytes("x"));
  stream->SetPosition(0);
  EXPECT_EQ(stream->ReadToEnd(), Bytes(std::string_view("012\0\0x", 6)));
  EXPECT_THROW(stream->ReadExactly(two), EndOfStreamException);
  EXPECT_THROW(stream->Seek(-7, SeekOrigin::End), IOException);
  stream->Close();
  EXPECT_THROW(stream->GetLength(), ObjectDisposedException);
  auto reader = File::OpenRead(folder / "s");
  EXPECT_THROW(reader->Write(two), NotSupportedException);
}

TEST(MemoryStream, GrowsAndCopies) {
  auto from = New<MemoryStream>(Bytes("abcdef")), to = New<MemoryStream>();
  from->SetPosition(2);
  to->SetPosition(1);
  from->CopyTo(*to, 3);
  EXPECT_EQ(to->GetBytes(), Bytes(std::string_view("\0cdef", 5)));
  to->SetPosition(100);
  EXPECT_TRUE(to->ReadToEnd().empty());
}

TEST(Directory, ListsAndDeletesWithoutFollowingLinks) {
  test::TempFolder folder, elsewhere;
  folder.Write("root/b.txt", "");
  folder.Write("root/a.json", "");
  folder.Write("root/sub/deep/c.txt", "");
  elsewhere.Write("kept/d.txt", "");
  std::string root = folder / "root";
  ASSERT_EQ(symlink((elsewhere / "kept").c_str(), (root + "/link").c_str()), 0);
  using List = std::vector<std::string>;
  EXPECT_EQ(Directory::GetFiles(root), (List{root + "/a.json", root + "/b.txt"}));
  EXPECT_EQ(Directory::GetFiles(root, "*.txt", Directory::Search::AllBelow),
            (List{root + "/b.txt", root + "/sub/deep/c.txt"}));
  EXPECT_EQ(Directory::GetDirectories(root, "*", Directory::Search::AllBelow),
            (List{root + "/link", root + "/sub", root + "/sub/deep"}));
  EXPECT_THROW(Directory::Move(root, elsewhere.GetPath()), IOException);
  EXPECT_TRUE(Directory::Delete(root));
  EXPECT_FALSE(Directory::Exists(root));
  EXPECT_TRUE(File::Exists(elsewhere / "kept/d.txt"));
}

TEST(ClaimFolder, OnlyAPlainFileOfThatNameGoes) {
  test::TempFolder folder;
  for (const char* file : {"saves", "photo", "folder/kept"}) folder.Write(file, "x");
  ASSERT_EQ(symlink("photo", (folder / "link").c_str()), 0);
  for (const char* name : {"saves", "photo/saves", "link", "folder", "folder/", "none/saves"})
    ClaimFolder(folder / name);
  EXPECT_EQ(Directory::GetFiles(folder.GetPath(), "*", Directory::Search::AllBelow),
            (std::vector{folder / "link", folder / "photo", folder / "folder/kept"}));
}
