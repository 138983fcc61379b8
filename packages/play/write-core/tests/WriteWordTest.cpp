#include "play/write-core/WriteWord.h"

#include "engine/graphics/MeshShapes.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"
#include "engine/scene/content/Copy.h"
#include "play/paint/tests/Pictures.h"

namespace ChineseCharacters {
namespace {

using rt::New, rt::Ref, rt::RectInt, test::kBlue, test::kRed, test::kWhite, test::Picture;

// Five bars, one above the other, each 160 x 32 pixels on the screen.
class WriteWordTest : public rt::UIFixture {
 protected:
  WriteWordTest() {
    camera->SetIsOrthographic(true);
    camera->SetOrthographicSize(4);
    camera->GetTransform()->SetPosition({0, 0, -5});
    word->GetTransform()->SetPosition({9, 9, 9});
    for (int i = 0; i < 5; ++i) {
      auto bar = bars.emplace_back(New<rt::SceneObject>(std::to_string(i)));
      bar->GetTransform()->SetParent(word->GetTransform(), false);
      bar->GetTransform()->SetLocalPosition({0, 3 - 1.5f * float(i), 0});
      bar->GetTransform()->SetLocalScale({5, 1, 1});
      if (i == 0) bar->AddComponent<WordMesh>();  // authors may put it before the renderer
      bar->AddComponent<rt::MeshFilter>()->mesh = rt::MakeQuad();
      bar->AddComponent<rt::MeshRenderer>()->SetSharedMaterial(paper);
    }
    // Its lower half is clear.
    pen->SetMainTexture(test::MakeTexture(64, 64, [](int, int y) { return y < 32 ? test::kClear : kRed; }));
  }
  Ref<rt::Texture> TextureOf(int stroke) { return TextureOf(*word, stroke); }
  static Ref<rt::Texture> TextureOf(const WriteWord& word, int stroke) {
    return word.Strokes[stroke]->WordMeshRender->GetMaterial()->GetMainTexture();
  }

  Ref<rt::Camera> camera = New<rt::SceneObject>("camera")->AddComponent<rt::Camera>();
  Ref<WriteWord> word = New<rt::SceneObject>("word")->AddComponent<WriteWord>();
  std::vector<Ref<rt::SceneObject>> bars;
  Ref<rt::Material> paper = New<rt::Material>(rt::Shader::Find("Unlit/Texture"));
  Ref<rt::Material> pen = New<rt::Material>(rt::Shader::Find("Custom/Painting"));
};

TEST_F(WriteWordTest, TracingStampsIntoThatStrokeAloneAndCompletingFloodsIt) {
  word->InitBase();
  EXPECT_THROW(word->Strokes[0]->Write({}, pen), rt::InvalidOperationException);
  EXPECT_THROW(word->Strokes[0]->CompleteWrite({}), rt::InvalidOperationException);
  word->Init(paper, {});
  EXPECT_THROW(word->Strokes[0]->DrawBrush({}, nullptr, pen, 1), rt::ArgumentNullException);
  rt::InputFeed::TouchDown(0, {128, 176});
  loop.Step();
  const rt::Vector2 finger = rt::Input::GetTouch(0).position;
  const auto hit = rt::Physics::Raycast(camera->ScreenPointToRay({finger.x, finger.y, 0}));
  ASSERT_TRUE(hit);
  hit->collider->GetComponent<WordMesh>()->Write({&hit->textureCoord, 1}, pen);
  word->Strokes[0]->CompleteWrite({0, 0, 1, 1});
  EXPECT_EQ(Picture(TextureOf(1)).Around(kRed), (RectInt{51, 64, 26, 13}));
  EXPECT_EQ(Picture(TextureOf(1)).Count(kWhite), 128 * 128 - 26 * 13);
  for (int i : {2, 3, 4}) EXPECT_EQ(Picture(TextureOf(i)).Count(kWhite), 128 * 128);
  DrawFrame();
  const Picture screen(rt::TargetId::CameraTarget());
  screen.Show("word");
  EXPECT_EQ(screen.Around(kBlue), (RectInt{48, 208, 160, 32}));
  EXPECT_EQ(screen.At(128, 176), kRed);

  // Another shader gets the same texture.
  const Ref<rt::Texture> texture = TextureOf(1);
  word->Init(1, New<rt::Material>(rt::Shader::Find("Unlit/Transparent")), {1, 0, 0, 0});
  EXPECT_EQ(word->Strokes[1]->WordMeshRender->GetMaterial()->GetShader()->GetName(), "Unlit/Transparent");
  EXPECT_EQ(TextureOf(1), texture);
  EXPECT_EQ(Picture(texture).Count({255, 0, 0, 0}), 128 * 128);
  EXPECT_THROW(word->Init(5, paper, {}), rt::IndexOutOfRangeException);
}

TEST_F(WriteWordTest, ACopyKeepsWhatWasWrittenWhileItsOriginalIsWrittenAnew) {
  word->InitBase();
  word->Init(paper, {});
  word->Strokes[0]->CompleteWrite({1, 0, 0, 1});
  word->Strokes[0]->CopyPoints(std::make_shared<std::vector<rt::Vector3>>(2, rt::Vector3::Up()));
  word->Strokes[0]->PathPointDatas.push_back({.Index = 7});
  const Ref<WriteWord> original = word;
  word = rt::Copy(word);
  word->Strokes[0]->PathPoints->pop_back();
  EXPECT_EQ(*original->Strokes[0]->PathPoints, std::vector(2, rt::Vector3::Up()));
  EXPECT_EQ(word->Strokes[0]->PathPointDatas.at(0).Index, 7);
  original->Init(paper, {});
  EXPECT_EQ(Picture(TextureOf(*original, 0)).Count(kWhite), 128 * 128);
  original->GetSceneObject()->DestroyImmediate();
  EXPECT_EQ(Picture(TextureOf(0)).Count(kRed), 128 * 128);
  const rt::Vector2 middle{0.5f, 0.5f};
  word->Strokes[2]->Write({&middle, 1}, pen);
  EXPECT_EQ(Picture(TextureOf(2)).Around(kRed), (RectInt{51, 64, 26, 13})) << "a copy can be written on";
  word->Strokes[1]->CompleteWrite({0, 0, 1, 1});
  EXPECT_EQ(Picture(TextureOf(1)).Count(kBlue), 128 * 128);
  for (bool isBlank : {false, true}) {
    word->GetSceneObject()->SetActive(false);
    word = rt::Copy(word);
    if (isBlank) word->Init(paper, {});
    word->GetSceneObject()->SetActive(true);
    EXPECT_EQ(Picture(TextureOf(1)).Count(isBlank ? kWhite : kBlue), 128 * 128) << "a copy of a hidden word";
  }
}

TEST_F(WriteWordTest, TheMeshesOfOneStrokeFollowItsFirst) {
  const auto muti = bars[1]->AddComponent<WordMeshMuti>();
  muti->SubStrokes = {bars[1]->AddComponent<WordMesh>(), bars[4]->AddComponent<WordMesh>()};
  bars[0]->AddComponent<WordMeshMuti>();
  for (int i = 0; i < 2; ++i) word->InitBase();
  std::string order;
  for (const auto& stroke : word->Strokes) order += stroke->GetName();
  EXPECT_EQ(order, "01423");
  muti->SubStrokesWriteEnd = {true, true};
  word->Init(3, paper, {});
  EXPECT_TRUE(muti->SubStrokesWriteEnd[0]);
  word->Init(2, paper, {});
  EXPECT_EQ(muti->SubStrokesWriteEnd, std::vector(2, false));
}

TEST(WriteUtility, TheSplineFollowsLinesAndParabolas) {
  for (float t : {0.0f, 0.25f, 1.0f})
    EXPECT_EQ(WriteUtility::CatmullRomPoint({-1, 1, 3}, {0, 0, 3}, {1, 1, 3}, {2, 4, 3}, t),
              (rt::Vector3{t, t * t, 3}));
}

}  // namespace
}  // namespace ChineseCharacters
