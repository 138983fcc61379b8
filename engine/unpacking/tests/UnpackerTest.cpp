#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/unpacking/ArchiveUnpacker.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestLoop.h"
#include "tests/support/Zip.h"

TEST(RepeatedEntries, TheLastSpellingOfAPathWins) {
  rt::TestLoop loop;
  test::TempFolder folder;
  folder.Write("a.zip", test::Zip({{"d/1", "1"}, {"d/./1", "2"}, {"x", "3"}, {"d//1", "4"}, {"./x", "5"}}));
  auto unpacker = rt::New<rt::ArchiveUnpacker>(rt::Archive::Open(folder / "a.zip"), folder / "out");
  loop.Run(unpacker->Run({}));
  EXPECT_EQ(unpacker->GetFiles().size(), 2u);
  EXPECT_EQ(rt::File::ReadAllText(folder / "out/d/1"), "4");
  EXPECT_EQ(rt::File::ReadAllText(folder / "out/x"), "5");
}

TEST(ArchiveUnpacker, ChangesNothingWhenItIsCancelledAlready) {
  rt::TestLoop loop;
  test::TempFolder folder;
  folder.Write("a.zip", test::Zip({{"old", "new"}, {"new/file", "new"}}));
  folder.Write("out/old", "old");
  auto unpacker = rt::New<rt::ArchiveUnpacker>(rt::Archive::Open(folder / "a.zip"), folder / "out");
  EXPECT_THROW(loop.Run(unpacker->Run(rt::CancelToken::Cancelled())), rt::OperationCanceledException);
  EXPECT_EQ(rt::File::ReadAllText(folder / "out/old"), "old");
  EXPECT_FALSE(rt::Directory::Exists(folder / "out/new"));
}

TEST(ArchiveUnpacker, RefusesLittleThatUnpacksToVeryMuch) {
  test::TempFolder folder;
  for (int megabytes : {9, 20}) {
    folder.Write("a.zip", test::Zip({{"film", std::string(megabytes << 20, 'x')}}));
    auto unpack = [&] { rt::New<rt::ArchiveUnpacker>(rt::Archive::Open(folder / "a.zip"), folder / "out"); };
    if (megabytes < 10)
      EXPECT_NO_THROW(unpack());
    else
      EXPECT_THROW(unpack(), rt::IOException);
  }
}
