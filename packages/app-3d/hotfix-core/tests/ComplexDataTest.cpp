/*
 * Loads a small palette from text and checks what a lookup gives for a key that is there twice, in
 * another case, blank or without a curve, and which error it logs.
 */
#include <gtest/gtest.h>

#include "app-3d/hotfix-core/ComplexData.h"
#include "engine/scene/content/ContentText.h"
#include "tests/support/LogCapture.h"

namespace App::Main {
namespace {

TEST(ComplexData, TheFirstItemOfAKeyCountsAndABadKeyGetsAFallback) {
  rt::LogCapture log;
  const rt::ContentText text(
      "App.Main.ComplexData Palette\n  colors: [{key: sky value: (0 0 1)} {key: sky value: (1 0 0)}]\n", "palette");
  const auto data = rt::Cast<ComplexData>(rt::DataAsset::Load(text, nullptr));
  EXPECT_EQ(data->GetColor("sky"), (rt::Color{0, 0, 1, 1}));
  for (const char* key : {"Sky", " "}) EXPECT_EQ(data->GetColor(key), (rt::Color{0, 0, 0, 1}));
  // "sky" is only a color here, so the curve is a fallback that gives 1.
  EXPECT_EQ(data->GetCurve("sky").Evaluate(0.5f), 1);
  EXPECT_EQ(log.Lines(rt::LogType::Error),
            (std::vector<std::string>{"[ComplexData] 不存在Key：Sky", "[ComplexData] 无效的Key： ",
                                      "[ComplexData] 不存在Key：sky"}));
}

}  // namespace
}  // namespace App::Main
