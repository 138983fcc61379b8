#include "play/drawmask/DrawMask.h"

#include "play/paint/tests/Pictures.h"

namespace Kestrum::Nimbo::DrawMask {
namespace {

using rt::RectInt, test::kRed, test::Picture;

class DrawMaskTest : public rt::UIFixture {
 protected:
  DrawMaskTest() {
    mask->Init(rt::Shader::Find("Kestrum/DrawMask"));
    mask->SetReadable(true);
  }
  rt::Ref<DrawMask> mask = rt::New<DrawMask>(256, 128, 1, 1920, 1080);
  rt::Ref<rt::Texture> square = test::MakePlain(4, 4);
};

TEST_F(DrawMaskTest, StampsHaveTheirPlaceAndSize) {
  auto stamp = [&](const rt::Ref<rt::Texture>& brush, rt::Vector2 position, float size) {
    mask->Reset();
    mask->Draw(brush, position, size);
    return Picture(mask->GetInternalTexture()).Around(kRed);
  };
  EXPECT_EQ(stamp(square, {60, 80}, 40), (RectInt{20, 30, 20, 20}));
  EXPECT_EQ(stamp(test::MakePlain(8, 4), {60, 80}, 40), (RectInt{20, 35, 20, 10}));
  EXPECT_EQ(stamp(square, {999, -999}, 40), (RectInt{118, 0, 10, 10}));
  EXPECT_EQ(stamp(square, {61, 81}, 0), (RectInt{30, 40, 1, 1}));
  mask->SetAdapterWidth(960);
  EXPECT_EQ(stamp(square, {60, 80}, 40), (RectInt{25, 30, 10, 20}));
}

TEST_F(DrawMaskTest, AStampsOneSideDoesNotShowAlongTheOther) {
  const auto bar = test::MakeTexture(4, 4, [](int x, int) { return x == 0 ? test::kWhite : test::kClear; });
  bar->SetFilterMode(rt::FilterMode::Bilinear);
  mask->Draw(bar, {60, 80}, 40);
  const Picture picture(mask->GetInternalTexture());
  EXPECT_EQ(std::pair(picture.At(20, 40).r, picture.At(39, 40).r), std::pair(uint8_t(255), uint8_t(0)));
}

TEST_F(DrawMaskTest, AFingerIsMeasuredInTheWholeMaskAndInBlocks) {
  const auto disc = test::MakeDisc(64);
  rt::InputFeed::TouchDown(0, {40, 64});
  for (float x = 42; x <= 122; x += 2) {
    loop.Step();
    mask->Draw(disc, rt::Input::GetTouch(0).position, 48);
    rt::InputFeed::TouchMove(0, {x, 64});
  }
  const Picture picture(mask->GetInternalTexture());
  picture.Show("mask");
  EXPECT_NEAR(picture.Count(kRed), 40 * 24 + rt::kPi * 12 * 12, 20);
  EXPECT_FLOAT_EQ(mask->GetPercent(0.5f), float(picture.Count(kRed)) / (128 * 64));
  EXPECT_EQ(mask->GetPercent(60, 50, 20, 20, 0.5f), 1);
  EXPECT_EQ(mask->GetPercent(60, 64, 20, 48, 0.5f), 0.5f);
  EXPECT_EQ(mask->GetPercent(60, -64, 20, 999, 0.5f), 0.375f);
  EXPECT_EQ(mask->GetPercent(300, 0, 20, 20, 0.5f), 0);
}

TEST_F(DrawMaskTest, ValuesAddUpAndWhatIsMissingDoesNothing) {
  for (float value : {0.3f, -1.0f, 0.3f}) mask->Add(value);
  EXPECT_EQ(mask->GetPercent(0.55f), 1);
  mask->Init(nullptr);
  mask->Add(1);
  mask->Draw(square, {60, 80}, 40);
  EXPECT_EQ(mask->GetPercent(0.65f), 0);
  mask->SetReadable(false);
  EXPECT_EQ(mask->GetPercent(0.1f), 0);
  mask->Dispose();
  mask->SetReadable(true);
  mask->Reset();
  EXPECT_FALSE(mask->GetReadable());
}

}  // namespace
}  // namespace Kestrum::Nimbo::DrawMask
