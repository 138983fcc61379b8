/*
 * Turns one server answer, given as JSON text, into the data model and checks that addresses are
 * completed, a blank version gets a default and unusable entries are dropped.
 */
#include <gtest/gtest.h>

#include "foundation/ksjson/KSJson.h"
#include "sub-apps/server-data/BundleSubAppResponseData.h"

namespace App::Main {

TEST(ServerAnswer, BecomesTheModel) {
  auto answer = ::Kestrum::Brio::KSJson::Deserialize<rt::Ref<BundleSubAppResponseData>>(R"({
    "picDomainList": ["https://pic/"],
    "fileDomainList": [{"cloudID": 1, "domainPathUrl": "https://old/"}, {"cloudID": 2, "domainPathUrl": "https://b/"},
                       {"cloudID": 1, "domainPathUrl": "https://a/"}],
    "subPackageData": [{
      "subPackageID": "g1", "packageIdent": "hall", "coverUrl": "hall.png", "clientTag": ",x,,额外片段,",
      "subPackageFileInfo": {
        "subPackageVerCode": "  ", "minGEVerCode": "1.2.0", "fileMD5": "AB", "fileSize": 5000000000,
        "fileUrlData": [{"cloudID": 2, "fileUrl": "d.zip"}, {"cloudID": 9, "fileUrl": "d.zip"},
                        {"cloudID": 1, "fileUrl": "d.zip"}]},
      "subPackageLangFileData": [{"lang": "en", "fileMD5": "C", "fileSize": 2,
                                  "fileUrlData": [{"cloudID": 1, "fileUrl": "en.zip"}]}]}]})");
  ASSERT_TRUE(answer);
  auto model = answer->ToDataModel();
  ASSERT_EQ(model->SubApps.size(), 1u);
  const SubAppModel& hall = *model->Find("hall");
  EXPECT_EQ(hall.CoverImageUrl, "https://pic/hall.png");
  // The answer's version is two blanks, which counts as no version at all.
  EXPECT_EQ(hall.VersionCode, "0.0.0");
  EXPECT_EQ(hall.LowestMainVersion, "1.2.0");
  // The size does not fit into 32 bits, so a narrower type on the way would cut it.
  EXPECT_EQ(hall.DefaultResource->FileSize, 5000000000);
  // The order is that of fileUrlData, so cloudID 2 leads. 9 has no domain and is left out, and of
  // the two domains for 1 the later one counts.
  EXPECT_EQ(hall.DefaultResource->DownloadUrls, (std::vector<std::string>{"https://b/d.zip", "https://a/d.zip"}));
  EXPECT_EQ(hall.LangResources.at(0)->DownloadUrls, std::vector<std::string>{"https://a/en.zip"});
  // Empty parts between the commas give no tag.
  EXPECT_EQ(hall.Tags, (std::vector<std::string>{"x", "额外片段"}));
  EXPECT_FALSE(hall.ExtraData);
  // Converting leaves the answer as it came.
  EXPECT_EQ(answer->ToDataModel()->SubApps[0]->CoverImageUrl, "https://pic/hall.png");
}

}  // namespace App::Main
