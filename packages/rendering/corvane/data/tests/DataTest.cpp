/*
 * Checks the parameters' flags and limits, the byte layout of written numbers, and the path
 * helpers. Streams live in memory, while the file name checks use a temporary folder.
 */
#include <gtest/gtest.h>

#include "engine/core/Exception.h"
#include "engine/files/MemoryStream.h"
#include "rendering/corvane/data/FilePathUtils.h"
#include "rendering/corvane/data/Persistent.h"
#include "rendering/corvane/data/StateParameter.h"
#include "tests/support/TempFolder.h"

namespace Corvane::Data {

TEST(StateParameter, AWrittenValueShowsOnlyUnderItsFlagAndItsGroup) {
  BooleanStateParameter parameter(true);
  // This kind starts with its flag off, so the written false stays hidden behind the default true
  // until SetState. A group state of false hides it again, whatever the flag.
  parameter.SetValue(false);
  EXPECT_TRUE(parameter.GetValue());
  parameter.SetState(true);
  EXPECT_FALSE(parameter.GetValue());
  EXPECT_TRUE(parameter.GetValue(false));
}

TEST(StateParameter, EachKindKeepsToItsLimits) {
  MinimumFloatStateParameter minimum(-1, 0, true);
  EXPECT_EQ(minimum.GetDefault(), 0);
  minimum.SetValue(-5);
  EXPECT_EQ(minimum.GetValue(), 0);
  ClampedFloatStateParameter clamped(3, 0, 1, true);
  EXPECT_EQ(clamped.GetValue(), 3);
  // The constructor kept 3 above the maximum of 1, but SetValue limits it. NAN fails the
  // comparison with the minimum and so becomes 0.
  for (auto [written, stored] : {std::pair{3.0f, 1.0f}, {NAN, 0}, {0.5f, 0.5f}, {-1, 0}}) {
    clamped.SetValue(written);
    EXPECT_EQ(clamped.GetValue(), stored);
  }
  // 9 becomes 4 for the value and the default alike; the later 0 is raised to 1 in the value
  // alone.
  ClampedIntStateParameter whole(9, 1, 4, true);
  whole.SetValue(0);
  EXPECT_EQ(std::pair(whole.GetValue(), whole.GetDefault()), std::pair(1, 4));
}

TEST(StateParameter, ACurveIsResetToACopyOfItsDefault) {
  TextureCurveStateParameter parameter({{0, 0.25f}}, 0, false, {0, 1}, true);
  parameter.GetValue()->SetKeys({{0, 1}});
  const rt::Ref<rt::Texture2D> edited = parameter.GetValue()->GetTexture();
  parameter.Reset();
  // A reference reads as empty once its object is destroyed, which shows that Reset freed the
  // edited curve's texture.
  EXPECT_FALSE(edited);
  EXPECT_NE(parameter.GetValue(), parameter.GetDefault());
  EXPECT_EQ(parameter.GetValue()->Evaluate(0), 0.25f);
  const rt::Ref<rt::Texture2D> own = parameter.GetValue()->GetTexture(), usual = parameter.GetDefault()->GetTexture();
  parameter.Dispose();
  EXPECT_FALSE(own || usual);
}

TEST(PersistentData, NumbersFollowEachOtherLowestByteFirst) {
  auto stream = rt::New<rt::MemoryStream>();
  PersistentDataWriter writer(stream);
  writer.Write(-2);
  writer.Write(1.0f);
  // -2 is 0xFFFFFFFE and 1.0f is 0x3F800000, each with its lowest byte first.
  EXPECT_EQ(stream->GetBytes(), (std::vector<uint8_t>{0xFE, 0xFF, 0xFF, 0xFF, 0, 0, 0x80, 0x3F}));
  writer.Write(rt::Vector4{1, 2, 3, 4});
  writer.Write(rt::Vector3{5, 6, 7});
  stream->SetPosition(0);
  PersistentDataReader reader(stream);
  EXPECT_EQ(reader.ReadInt(), -2);
  EXPECT_EQ(reader.ReadFloat(), 1);
  EXPECT_EQ(reader.ReadQuaternion(), (rt::Quaternion{1, 2, 3, 4}));
  EXPECT_EQ(reader.ReadVector2(), (rt::Vector2{5, 6}));
  // Only the 7 is left, four bytes where eight are needed.
  EXPECT_THROW(reader.ReadVector2(), rt::EndOfStreamException);
}

TEST(FilePathUtils, FindsFreeNamesAndBases) {
  test::TempFolder folder;
  folder.Write("b.png/a.png", "");
  EXPECT_EQ(FilePathUtils::GetFileName(folder.GetPath(), "a", "png"), "a.png");
  // Here b.png is a folder, and only files take a name.
  EXPECT_EQ(FilePathUtils::GetFileName(folder.GetPath(), "b", "png"), "b.png");
  folder.Write("a.png", "");
  folder.Write("a 0.png", "");
  EXPECT_EQ(FilePathUtils::GetFileName(folder.GetPath(), "a", "png"), "a 1.png");
  for (const char* base : {"/a/bc/d", "/a/bc/", "/a", "/"})
    EXPECT_TRUE(FilePathUtils::IsBaseOf("/a/bc/d", base)) << base;
  // "/a/b" is a prefix as text but no folder above, and letter case counts.
  for (const char* other : {"/a/b", "/a/BC", "/a/bc/d/e"})
    EXPECT_FALSE(FilePathUtils::IsBaseOf("/a/bc/d", other)) << other;
}

}  // namespace Corvane::Data
