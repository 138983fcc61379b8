#include <gtest/gtest.h>

#include "app-3d/hotfix-core/ComplexData.h"
#include "engine/core/Describe.h"
#include "tests/support/LogCapture.h"

namespace App::Main {
namespace {

TEST(ComplexData, TheFirstItemOfAKeyCountsAndABadKeyGetsAFallback) {
  rt::LogCapture log;
  const auto data = rt::New<ComplexData>();
  const std::vector<ColorItem> colors = {{"sky", {0, 0, 1, 1}}, {"sky", {1, 0, 0, 1}}, {" ", {1, 1, 1, 1}}};
  ComplexData::StaticType().FindField("colors")->Set(data.Get(), colors);
  EXPECT_EQ(data->GetColor("sky"), colors[0].value);
  for (const char* key : {"Sky", " "}) EXPECT_EQ(data->GetColor(key), (rt::Color{0, 0, 0, 1}));
  EXPECT_EQ(data->GetCurve("sky").Evaluate(0.5f), 1);
  EXPECT_EQ(log.Lines(rt::LogType::Error),
            (std::vector<std::string>{"[ComplexData] 不存在Key：Sky", "[ComplexData] 无效的Key： ",
                                      "[ComplexData] 不存在Key：sky"}));
}

}  // namespace
}  // namespace App::Main
