#include <thread>

#include "engine/core/Exception.h"
#include "engine/core/Type.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/FileAddress.h"
#include "engine/files/MemoryStream.h"
#include "engine/files/Pack.h"
#include "engine/files/Path.h"
#include "engine/files/ZipArchive.h"
#include "engine/files/ZipWriter.h"
#include "tests/support/TempAppFolders.h"

using namespace rt;

namespace {

using Bytes = std::vector<uint8_t>;
Bytes ToBytes(std::string_view text) { return {text.begin(), text.end()}; }

// Neither packs to nothing nor stays as it is.
Bytes Content(size_t size, uint32_t seed) {
  Bytes bytes(size);
  for (uint8_t& byte : bytes) byte = static_cast<uint8_t>((seed = seed * 1664525 + 1013904223) >> 28);
  return bytes;
}

template <class T>
void Put(Bytes& bytes, size_t at, T value) {
  std::memcpy(&bytes.at(at), &value, sizeof value);
}

Bytes MakeZip(const std::vector<std::pair<std::string, Bytes>>& entries, bool pack = true) {
  auto memory = New<MemoryStream>();
  ZipWriter zip(memory);
  for (auto& [name, content] : entries) zip.Add(name, content, pack);
  zip.Finish();
  return memory->TakeBytes();
}

class ArchiveTest : public testing::Test {
 protected:
  std::string Save(const Bytes& bytes, std::string_view name = "a.zip") {
    std::string path = folder / name;
    File::WriteAllBytes(path, bytes);
    return path;
  }
  test::TempFolder folder;
};

}  // namespace

TEST_F(ArchiveTest, EightThreadsReadOneArchive) {
  std::vector<std::pair<std::string, Bytes>> entries;
  for (uint32_t i = 0; i < 40; ++i) entries.emplace_back("assets/" + std::to_string(i), Content(i * i * 100, i));
  auto archive = Archive::Open(Save(MakeZip(entries)));
  ASSERT_EQ(archive->GetEntries().size(), entries.size());
  std::atomic<int> wrong = 0;
  std::vector<std::thread> threads;
  for (size_t t = 0; t < 8; ++t)
    threads.emplace_back([&, t] {
      for (size_t i = 0; i < entries.size(); ++i) {
        size_t k = (i + t * 5) % entries.size();
        wrong += archive->ReadEntry(*archive->Find(entries[k].first)) != entries[k].second;
      }
    });
  for (auto& thread : threads) thread.join();
  EXPECT_EQ(wrong, 0);
}

TEST_F(ArchiveTest, OthersReadAndMakeTheSameArchives) {
  std::string made = Save(MakeZip({{"dir/", {}}, {"dir/图.txt", ToBytes("hello")}, {"empty", {}}}));
  std::string into = folder / "out";
  ASSERT_EQ(std::system(("LC_ALL=C.UTF-8 unzip -q '" + made + "' -d '" + into + "' 2>&1").c_str()), 0);
  EXPECT_EQ(File::ReadAllText(into + "/dir/图.txt"), "hello");
  File::WriteAllBytes(into + "/big", Content(300'000, 7));
  // Written to a pipe, an archive has its sizes behind the entries, and large numbers' fields.
  ASSERT_EQ(std::system(("cd '" + into + "' && zip -qr - . | cat > ../theirs.zip").c_str()), 0);
  auto theirs = Archive::Open(folder / "theirs.zip");
  EXPECT_EQ(theirs->ReadEntry(*theirs->Find("big")), Content(300'000, 7));
  EXPECT_EQ(theirs->OpenEntry("dir/图.txt")->ReadToEnd(), ToBytes("hello"));
  EXPECT_TRUE(theirs->GetEntries()[*theirs->Find("dir/")].isFolder);
  EXPECT_THROW(theirs->OpenEntry("none"), FileNotFoundException);
  // Some packers fill their last block with zeros.
  Bytes padded = File::ReadAllBytes(made);
  padded.resize(10240);
  EXPECT_EQ(Archive::Open(Save(padded))->OpenEntry("dir/图.txt")->ReadToEnd(), ToBytes("hello"));
}

TEST_F(ArchiveTest, InsideAnotherFile) {
  Bytes inner = MakeZip({{"x", ToBytes("inner")}});
  auto outer = New<ZipArchive>(Save(MakeZip({{"pad", Content(1000, 1)}, {"games/inner.zip", inner}}, false)));
  size_t index = *outer->Find("games/inner.zip");
  auto archive = New<ZipArchive>(outer->GetPath(), *outer->GetPlainStart(index), static_cast<int64_t>(inner.size()));
  EXPECT_EQ(archive->OpenEntry("x")->ReadToEnd(), ToBytes("inner"));
  // Plain entries can be read from anywhere.
  auto stream = outer->OpenEntry(index);
  stream->Seek(-22, SeekOrigin::End);
  EXPECT_EQ(stream->ReadToEnd(), Bytes(inner.end() - 22, inner.end()));
  stream->SetPosition(1'000'000);
  EXPECT_EQ(stream->ReadToEnd(), Bytes());
  // Behind a program, as archives that unpack themselves are.
  Bytes behind = Content(500, 2);
  behind.insert(behind.end(), inner.begin(), inner.end());
  EXPECT_EQ(Archive::Open(Save(behind))->OpenEntry("x")->ReadToEnd(), ToBytes("inner"));
}

// Positions in an archive of the one entry "name" of 8 bytes: header 0, content 34, list 42, end record 92.
TEST_F(ArchiveTest, HostileArchivesEndInErrors) {
  const Bytes sound = MakeZip({{"name", ToBytes("contents")}}, false);
  ASSERT_EQ(sound.size(), 114u);
  struct {
    const char* what;
    std::function<void(Bytes&)> spoil;
    const char* error;
  } cases[] = {
      {"nothing", [](Bytes& b) { b.clear(); }, "too short"},
      {"no zip", [](Bytes& b) { b = Content(5000, 3); }, "no list"},
      {"cut off", [](Bytes& b) { b.resize(100); }, "no list"},
      {"list outside", [](Bytes& b) { Put(b, 92 + 16, 0x7FFFFFFF); }, "outside"},
      {"list longer than all", [](Bytes& b) { Put(b, 92 + 12, 0xFFFFFFF0u); }, "outside"},
      {"more entries than bytes", [](Bytes& b) { Put(b, 92 + 10, uint16_t{60000}); }, "outside"},
      {"one entry too many", [](Bytes& b) { Put(b, 92 + 10, uint16_t{2}); }, "outside"},
      {"long name", [](Bytes& b) { Put(b, 42 + 28, uint16_t{60000}); }, "ends too early"},
      {"header outside", [](Bytes& b) { Put(b, 42 + 42, 0x7FFFFFFF); }, "overlaps"},
      {"content outside", [](Bytes& b) { Put(b, 42 + 20, 1000), Put(b, 42 + 24, 1000); }, "overlaps"},
      {"endless size", [](Bytes& b) { Put(b, 42 + 10, uint16_t{8}), Put(b, 42 + 24, 0x7FFFFFFF); }, "impossible size"},
      {"wrong size", [](Bytes& b) { Put(b, 42 + 24, 7); }, "impossible size"},
      {"header elsewhere", [](Bytes& b) { Put(b, 0, 0); }, "header"},
      {"another name in the list", [](Bytes& b) { b[42 + 46] ^= 1; }, "header"},
      {"too few entries", [](Bytes& b) { Put(b, 92 + 8, 0); }, "more entries"},
      {"cut off behind a stored archive",
       [](Bytes& b) {
         b = MakeZip({{"inner", b}}, false), b.resize(170);
       },
       "no list"},
      {"long extra field", [](Bytes& b) { Put(b, 28, uint16_t{9}); }, "header"},
      {"changed content", [](Bytes& b) { b[36] ^= 1; }, "checksum"},
      {"not packed", [](Bytes& b) { Put(b, 42 + 10, uint16_t{8}); }, "is damaged"},
      {"locked", [](Bytes& b) { Put(b, 42 + 8, uint16_t{1}); }, "not supported"},
  };
  for (auto& c : cases) {
    Bytes bytes = sound;
    c.spoil(bytes);
    std::string error = "none";
    try {
      Archive::Open(Save(bytes))->ReadEntry(0);
    } catch (const Exception& e) {
      error = e.GetMessage();
    }
    EXPECT_NE(error.find(c.error), std::string::npos) << c.what << ": " << error;
  }
  // Two entries that share their bytes.
  Bytes twice = MakeZip({{"name", Content(100, 1)}, {"nam2", Content(100, 1)}}, false);
  Put(twice, twice.size() - 22 - 50 + 42, 0);
  EXPECT_THROW(Archive::Open(Save(twice)), InvalidDataException);
}

// The same archive with its numbers where those of large archives stand.
TEST_F(ArchiveTest, LargeNumbers) {
  Bytes bytes = MakeZip({{"name", ToBytes("contents")}}, false);
  Bytes end(bytes.end() - 22, bytes.end());
  bytes.resize(bytes.size() - 22);
  for (size_t field : {20, 24, 42}) Put(bytes, 42 + field, 0xFFFFFFFFu);
  Put(bytes, 42 + 30, uint16_t{28});
  auto append = [&](auto... values) {
    (bytes.insert(bytes.end(), reinterpret_cast<uint8_t*>(&values),
                  reinterpret_cast<uint8_t*>(&values) + sizeof values),
     ...);
  };
  append(uint16_t{1}, uint16_t{24}, uint64_t{8}, uint64_t{8}, uint64_t{0});
  uint64_t directorySize = bytes.size() - 42, record = bytes.size();
  append(0x06064b50, uint64_t{44}, uint32_t{0}, uint64_t{0}, uint64_t{1}, uint64_t{1}, directorySize, uint64_t{42});
  append(0x07064b50, 0, record, 1);
  for (size_t field : {12, 16}) Put(end, field, 0xFFFFFFFFu);
  bytes.insert(bytes.end(), end.begin(), end.end());
  EXPECT_EQ(Archive::Open(Save(bytes))->OpenEntry("name")->ReadToEnd(), ToBytes("contents"));
  Put(bytes, record + 40, uint64_t{1} << 63);
  EXPECT_THROW(Archive::Open(Save(bytes)), InvalidDataException);
}

TEST_F(ArchiveTest, NoDamageCrashes) {
  const Bytes sound = MakeZip({{"a", Content(300, 1)}, {"b/c", Content(50, 2)}, {"d", {}}});
  uint32_t seed = 1;
  for (int i = 0; i < 400; ++i) {
    Bytes bytes = sound;
    for (int k = 0; k < 3; ++k) {
      seed = seed * 1664525 + 1013904223;
      // Half of it in the lists, where it matters most.
      size_t at = (seed >> 8) % (k == 0 ? 180 : bytes.size());
      bytes[bytes.size() - 1 - at] = static_cast<uint8_t>(seed >> 3);
    }
    try {
      auto archive = Archive::Open(Save(bytes));
      for (size_t e = 0; e < archive->GetEntries().size(); ++e) archive->ReadEntry(e);
    } catch (const Exception&) {
    }
  }
}

TEST_F(ArchiveTest, SharedUntilTheFileChanges) {
  std::string path = Save(MakeZip({{"a", ToBytes("1")}}));
  auto first = Archive::OpenShared(path);
  EXPECT_EQ(Archive::OpenShared(path), first);
  File::ReplaceAllBytes(path, MakeZip({{"a", ToBytes("22")}}));
  EXPECT_EQ(Archive::OpenShared(path)->OpenEntry("a")->ReadToEnd(), ToBytes("22"));
  EXPECT_EQ(first->OpenEntry("a")->ReadToEnd(), ToBytes("1"));
  Archive::CloseShared();
}

TEST(Pack, GZip) {
  Bytes content = Content(500'000, 5);
  Bytes packed = GZip(content);
  EXPECT_LT(packed.size(), content.size());
  EXPECT_TRUE(IsGZip(packed));
  EXPECT_EQ(GUnzip(packed), content);
  EXPECT_EQ(GUnzip(GZip({})), Bytes());
  EXPECT_EQ(GUnzip(packed, content.size()), content);
  EXPECT_THROW(GUnzip(packed, content.size() - 1), InvalidDataException);
  EXPECT_THROW(GUnzip(std::span(packed).first(1000)), InvalidDataException);
  Bytes row = GZip(ToBytes("a"));
  row.insert(row.end(), packed.begin(), packed.end());
  EXPECT_EQ(GUnzip(row).size(), content.size() + 1);
  packed[packed.size() - 8] ^= 1;
  EXPECT_THROW(GUnzip(packed), InvalidDataException);
}

TEST(AppFolders, AddressesReachFilesFoldersAndPackages) {
  test::TempAppFolders app;
  std::string root = AppFolders::GetStreamingAssets();
  EXPECT_EQ(root, "jar:file://" + AppFolders::GetData() + "!/assets");
  EXPECT_TRUE(Directory::Exists(AppFolders::GetPersistentData()));
  app.Write("app/base.apk/assets/a#b%20.txt", "in a folder");
  app.Write("outside", "secret");
  auto read = [](const std::string& address) {
    Bytes bytes = FileAddress(address).ReadAllBytes();
    return std::string(bytes.begin(), bytes.end());
  };
  EXPECT_EQ(read(root + "/a%23b%20.txt"), "in a folder");
  EXPECT_THROW(read(root + "/../../../outside"), IOException);
  EXPECT_THROW(read(root + "/none"), FileNotFoundException);

  File::WriteAllBytes(app / "app/split.apk", MakeZip({{"assets/a#b%20.txt", ToBytes("in an archive")}}));
  EXPECT_EQ(read("jar:file://" + app / "app/split.apk" + "!/assets/a%23b%20.txt"), "in an archive");
  EXPECT_THROW(read("jar:file://" + app / "app/split.apk" + "!/assets/none"), FileNotFoundException);
  EXPECT_THROW(read("jar:file://" + app / "app/split.apk"), ArgumentException);
  app.Write("wow!/base.apk/assets/b!/c.txt", "behind the first mark");
  EXPECT_EQ(read("jar:file://" + app / "wow!/base.apk" + "!/assets/b!/c.txt"), "behind the first mark");

  std::string plain = app.Write("c%23d", "plain");
  EXPECT_EQ(read(plain), "plain");
  File::Move(plain, app / "c#d");
  EXPECT_EQ(read("file://" + plain), "plain");
  Archive::CloseShared();
}
