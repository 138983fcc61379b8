#include "engine/files/FileReplacement.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include "engine/core/Exception.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "tests/support/TempFolder.h"

using namespace rt;

TEST(FileReplacement, TheOldFileStaysUntilTheNewOneIsCommitted) {
  test::TempFolder folder;
  std::string path = folder / "file";
  File::WriteAllText(path, "old");
  {
    FileReplacement first(path), second(path), unwritten(path);
    File::WriteAllText(first.GetPath(), "first");
    File::WriteAllText(second.GetPath(), "given up");
    EXPECT_THROW(unwritten.Commit(path + ".bak"), IOException);
    EXPECT_EQ(File::ReadAllText(path), "old");
    first.Commit(path + ".bak");
  }
  EXPECT_EQ(File::ReadAllText(path), "first");
  EXPECT_EQ(File::ReadAllText(path + ".bak"), "old");
  EXPECT_EQ(Directory::GetFiles(folder / "").size(), 2u);
}

TEST(FileReplacement, TakesTheLongestNames) {
  test::TempFolder folder;
  std::string chinese;
  while (chinese.size() < 255) chinese += "图";
  for (const std::string& name : {std::string(255, 'a'), chinese}) {
    File::WriteAllText(folder / name, "old");
    File::ReplaceAllText(folder / name, "new");
    EXPECT_EQ(File::ReadAllText(folder / name), "new");
  }
}

TEST(FileReplacement, DeletesWhatEndedProcessesHaveLeftAndNothingElse) {
  test::TempFolder folder;
  folder.Write("other.99999999-12.new", "");
  std::vector<std::string> innocent = {"a.new", "a.99999999.new", "a.99999999-1x.new",
                                       fmt::format("a.{}-0.new", getpid())};
  for (const std::string& name : innocent) folder.Write(name, "");
  File::ReplaceAllText(folder / "file", "new");
  EXPECT_FALSE(File::Exists(folder / "other.99999999-12.new"));
  for (const std::string& name : innocent) EXPECT_TRUE(File::Exists(folder / name)) << name;
}
