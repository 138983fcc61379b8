/*
 * Checks the small value types behind the registry: keys that name a segment, version numbers and
 * the struct data with its hashes. No files or services are needed, as each test builds its values
 * in memory and compares the answers, including those for malformed input.
 */
#include <gtest/gtest.h>

#include "sub-apps/sub-app-system/registry/SubAppManUtil.h"

namespace sub_app_values_test {
using namespace Kestrum::Nimbo::SubAppSys;

TEST(SegmentKey, IsReadAndBuilt) {
  SegmentKeyInfo key("default[s$intro]");
  EXPECT_EQ(key.GetLanguage(), "default");
  EXPECT_EQ(key.GetSegmentType(), "s");
  EXPECT_EQ(key.GetSegmentName(), "intro");
  EXPECT_EQ(SubAppManUtil::BuildSegmentIdentifier("intro"), "default[s$intro]");
  EXPECT_EQ(SubAppManUtil::BuildSegmentIdentifier("intro", "en"), "en[s$intro]");
  // The segment type is matched without regard to case. An empty type is no wildcard, so the next
  // line gets an empty name.
  EXPECT_EQ(SubAppManUtil::GetSectionName("en[S$intro]", "s"), "intro");
  EXPECT_EQ(SubAppManUtil::GetSectionName("en[v$intro]", ""), "");
  EXPECT_TRUE(SubAppManUtil::MatchSectionName("en[s$intro]", "s", "INTRO"));
  // A key with an empty name is well formed. The texts below fail because a separator is missing
  // or out of order.
  EXPECT_TRUE(SegmentKeyInfo::IsValidSegmentFormat("en[s$]"));
  for (const char* text : {"en[s-intro]", "en$s[intro]", "en]s$[", "intro", ""}) {
    EXPECT_FALSE(SegmentKeyInfo::IsValidSegmentFormat(text)) << text;
    EXPECT_TRUE(SubAppManUtil::GetSegmentInfo(text).IsEmpty()) << text;
  }
  // The constructor throws on a malformed key, whereas GetSegmentInfo returns an empty value.
  EXPECT_THROW(SegmentKeyInfo("intro"), rt::InvalidCastException);
}

TEST(SubAppVersionInfo, KnowsTheNewerOne) {
  // Parts are compared as numbers, so 1.10.0 is above 1.9.9, and the version decides before the
  // revision does. A missing part ranks below a zero, which puts 1.2.0 above 1.2. With equal
  // versions, revision 12 beats 9, but x1 does not beat 0.
  struct {
    const char *version, *revision, *other, *otherRevision;
    bool byVersion, byRevision;
  } cases[] = {
      {"1.10.0", "0", "1.9.9", "7", true, true},   {"1.2", "0", "1.2.0", "0", false, false},
      {"1.2.0", "0", "1.2", "0", true, true},      {"1.2.0", "12", "1.2.0", "9", false, true},
      {"1.2.0", "x1", "1.2.0", "0", false, false}, {"junk", "1", "junk", "2", false, false},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(std::string(c.version) + " (" + c.revision + ") over " + c.other);
    auto mine = rt::New<SubAppVersionInfo>(c.version, c.revision);
    auto other = rt::New<SubAppVersionInfo>(c.other, c.otherRevision);
    EXPECT_EQ(mine->GreaterThan(other, false), c.byVersion);
    if (std::string(c.version) != "junk") EXPECT_EQ(mine->GreaterThan(other, true), c.byRevision);
  }
  auto junk = rt::New<SubAppVersionInfo>("1.2-beta", "0");
  // Two equal texts gave false above although neither is a version. Here the texts differ, and the
  // malformed one throws.
  EXPECT_THROW((void)junk->GreaterThan(rt::New<SubAppVersionInfo>(), false), rt::FormatException);
  EXPECT_TRUE(rt::New<SubAppVersionInfo>()->GreaterThan(nullptr, true));
  EXPECT_EQ(rt::New<SubAppVersionInfo>("", "")->ToString(), "0.0.0 (0)");
  EXPECT_EQ(rt::New<SubAppVersionInfo>("1.2.3", "7", "release")->ToString(), "1.2.3 (7)@release");
}

TEST(SubAppStructInfo, AnswersForHashesAndPackageParts) {
  auto kept = rt::New<SubAppStructInfo>();
  SubAppStructInfo& info = *kept;
  info.resourceType = "partial";
  info.languages = {"en"};
  info.embededSegments = {"Intro"};
  // Keys and values are paired by position: x2_default has AA and x4_default has BB. The last key
  // has no value, so its hash is empty.
  info.presetFileHashKeys = {"code", "x2_default", "x4_default", "x2_en"};
  info.presetFileHashValues = {"C0", "AA", "BB"};
  EXPECT_EQ(info.GetFileHash("code"), "C0");
  EXPECT_EQ(info.GetFileHash("default", true), "AA");
  EXPECT_EQ(info.GetFile2Hashes("default"), std::pair(std::string("AA"), std::string("BB")));
  EXPECT_EQ(info.GetFileHash("x2_en"), "");
  // "default" exists only with a prefix, so it has to be asked for as a pair or with the flag that
  // selects x2.
  EXPECT_THROW(info.GetFileHash("default"), rt::InvalidOperationException);
  EXPECT_THROW(info.GetFile2Hashes("x2_default"), rt::InvalidOperationException);

  // Either hash of the pair matches, in any case. A language without a hash, such as zh, matches
  // everything.
  EXPECT_TRUE(info.CheckHashMatches("default", "bb"));
  EXPECT_FALSE(info.CheckHashMatches("default", "C0"));
  EXPECT_TRUE(info.CheckHashMatches("zh", "any"));

  // Languages and segment names are found without regard to case, so "EN" and "intro" fit "en" and
  // "Intro".
  for (const char* key : {"code", "EN", "_segment", "en[s$intro]", "intro"})
    EXPECT_TRUE(info.IsEmbeddedResource(key)) << key;
  EXPECT_FALSE(info.IsEmbeddedResource("default[s$end]"));
  EXPECT_TRUE(info.CheckEmbeddedHashMatches("default", "?"));
  // Nothing counts as embedded once the type is no longer partial, even with the same lists.
  info.resourceType = "normal";
  EXPECT_FALSE(info.IsEmbeddedResource("code"));
}

}  // namespace sub_app_values_test
