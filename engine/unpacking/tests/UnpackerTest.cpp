#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/ZipWriter.h"
#include "engine/unpacking/ArchiveUnpacker.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestLoop.h"

TEST(RepeatedEntries, TheLastSpellingOfAPathWins) {
  rt::TestLoop loop;
  test::TempFolder folder;
  rt::ZipWriter zip(rt::New<rt::FileStream>(folder / "a.zip", rt::FileMode::Create, rt::FileAccess::Write));
  uint8_t number = 0;
  for (const char* name : {"d/1", "d/./1", "x", "d//1", "./x"}) zip.Add(name, std::vector<uint8_t>(3, ++number));
  zip.Finish();
  auto unpacker = rt::New<rt::ArchiveUnpacker>(rt::Archive::Open(folder / "a.zip"), folder / "out");
  loop.Run(unpacker->Run({}));
  EXPECT_EQ(unpacker->GetFiles().size(), 2u);
  EXPECT_EQ(rt::File::ReadAllText(folder / "out/d/1"), "\4\4\4");
  EXPECT_EQ(rt::File::ReadAllText(folder / "out/x"), "\5\5\5");
}

TEST(ArchiveUnpacker, ChangesNothingWhenItIsCancelledAlready) {
  rt::TestLoop loop;
  test::TempFolder folder;
  rt::ZipWriter zip(rt::New<rt::FileStream>(folder / "a.zip", rt::FileMode::Create, rt::FileAccess::Write));
  for (const char* name : {"old", "new/file"}) zip.Add(name, std::vector<uint8_t>(3, 'n'));
  zip.Finish();
  folder.Write("out/old", "old");
  auto unpacker = rt::New<rt::ArchiveUnpacker>(rt::Archive::Open(folder / "a.zip"), folder / "out");
  EXPECT_THROW(loop.Run(unpacker->Run(rt::CancelToken::Cancelled())), rt::OperationCanceledException);
  EXPECT_EQ(rt::File::ReadAllText(folder / "out/old"), "old");
  EXPECT_FALSE(rt::Directory::Exists(folder / "out/new"));
}
