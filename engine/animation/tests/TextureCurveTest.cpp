#include "engine/animation/TextureCurve.h"

#include <gtest/gtest.h>

#include "engine/math/Half.h"

namespace rt {

TEST(TextureCurve, BakesItsValuesAndLoopsOverItsBounds) {
  auto curve = New<TextureCurve>(std::vector<Keyframe>{}, 0.5f, true, Vector2{0, 2});
  auto texel = [&](int i) {
    const auto bytes = curve->GetTexture()->GetRawData();
    return HalfToFloat(bytes[i * 2] | bytes[i * 2 + 1] << 8);
  };
  EXPECT_EQ(texel(9), 0.5f);
  const Ref<Texture2D> old = curve->GetTexture();
  curve->SetKeys({{0.5f, 0}, {1.5f, 2}});
  EXPECT_FALSE(old);
  for (auto [i, value] : {std::pair{0, 1}, {32, 0}, {95, 2}, {127, 1}}) EXPECT_NEAR(texel(i), value, 0.01) << i;
}

}  // namespace rt
