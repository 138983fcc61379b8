#include "sub-apps/downloads/tests/ContentServer.h"

namespace downloads_test {

class InstallTest : public test::ContentServer {};

TEST_F(InstallTest, AMissingSubAppInstalls) {
  Publish({"hall"}, "1.0.0");
  StartApp();
  ASSERT_FALSE(IsPlayable("hall"));
  auto entry = Add("hall");
  ASSERT_TRUE(Finish(entry)) << rt::ToText(entry->GetException());

  EXPECT_EQ(FindWrongFile("hall", "1.0.0"), "");
  EXPECT_TRUE(IsPlayable("hall"));
  EXPECT_EQ(entry->GetProgress(), 1);
  EXPECT_FALSE(Exists("subapp/hall/unsafe.mk"));
  auto hashes = SubAppManUtil::ReadIntegrityHashData(Data("subapp/hall"));
  ASSERT_TRUE(hashes);
  EXPECT_EQ(hashes->size(), 3u);
  for (const char* archive : {"default", "code", "en"}) EXPECT_EQ((*hashes)[archive], Md5(Zip(archive, "1.0.0")));
  ASSERT_EQ(GetRecords().size(), 1u);
  EXPECT_NE(GetRecords()[0].find("SUCCESS"), std::string::npos) << GetRecords()[0];
  EXPECT_TRUE(rt::Directory::GetFiles(rt::AppFolders::GetTemporaryCache() + "/dl_temp").empty());
  EXPECT_TRUE(queue->GetEntries().empty());

  // There is nothing left to fetch.
  files.ForgetRequests();
  auto again = Add("hall");
  EXPECT_TRUE(Finish(again));
  EXPECT_TRUE(files.GetRequests().empty());
  EXPECT_EQ(GetRecords().size(), 1u);
}

}  // namespace downloads_test
