#include "engine/core/StateReset.h"
#include "engine/graphics/GraphicsCapabilities.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "engine/ui/Canvas.h"
#include "games-2d/dynamic-atlas/DynamicPictures.h"
#include "tests/support/ColorPictures.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace ks::Moudule::DynamicAtlas {
namespace {

using Atlas = ::ks::Moudule::DynamicAtlas::DynamicAtlas;

struct DynamicAtlasTest : testing::Test {
  ~DynamicAtlasTest() override { rt::SceneManager::Reset(); }
  static rt::Ref<rt::Texture2D> Make(const std::string& name, int width, int height,
                                     rt::Color32 color = {255, 0, 0, 255}) {
    const rt::Image image{width, height, std::vector<rt::Color32>(size_t(width * height), color)};
    auto texture = rt::New<rt::Texture2D>(image);
    texture->SetName(name);
    return texture;
  }
  // Places the texture and returns "page x,y".
  std::string Place(const rt::Ref<rt::Texture>& texture) {
    std::string place;
    atlas->SetTexture(texture, [&](const rt::Ref<rt::Texture2D>& page, const rt::Rect& rect) {
      place = page ? fmt::format("{} {},{}", page->GetName().back(), rect.x, rect.y) : "none";
    });
    return place;
  }
  static std::string Areas(const DynamicAtlasPage& page) {
    std::string text;
    for (const IntegerRectangle& area : page.GetFreeAreasList())
      text += fmt::format("({},{},{},{})", area.x, area.y, area.width, area.height);
    return text;
  }

  rt::TestLoop loop;
  rt::LogCapture log;
  rt::Ref<Atlas> atlas = DynamicAtlasMgr::GetS()->GetDynamicAtlas(DynamicAtlasGroup::Size_256);
};

TEST_F(DynamicAtlasTest, FillsThePageFromTheLeft) {
  EXPECT_EQ(Place(Make("one", 100, 50)), "0 0,0");
  EXPECT_EQ(Areas(atlas->GetPageList()[0]), "(0,54,256,202)(104,0,152,256)");
  EXPECT_EQ(Place(Make("two", 100, 50)), "0 0,54");
  EXPECT_EQ(Place(Make("whole", 256, 256)), "1 0,0");
  EXPECT_EQ(atlas->GetPageList()[1].GetTexture()->GetName(), "DynamicAtlas-256*256-1");
  EXPECT_EQ(Areas(atlas->GetPageList()[1]), "");
  EXPECT_EQ(Place(Make("wide", 257, 1)), "none");
  EXPECT_TRUE(log.Contains("Texture is too big"));
  EXPECT_EQ(Place(nullptr), "none");
  auto other = rt::New<rt::Texture2D>(8, 8, rt::TextureFormat::RGB24);
  EXPECT_EQ(Place(other), "none");
  EXPECT_EQ(Place(Make("one", 9, 9)), "0 0,0");  // the name decides
  EXPECT_EQ(atlas->Find("one")->referenceCount, 2);
  const auto face = Make("face", 9, 9), double_ = Make("face", 9, 9);
  EXPECT_NE(Place(face), "none");
  EXPECT_EQ(Place(double_), "none") << "while the first one lives";
}

// Textures of many sizes never share a pixel, and keep their distance.
TEST_F(DynamicAtlasTest, NothingOverlaps) {
  struct Placed {
    int page;
    rt::Rect rect;
  };
  std::vector<Placed> all;
  for (int i = 0; i < 60; ++i) {
    const std::string name = std::to_string(i);
    Place(Make(name, 5 + i * 37 % 90, 5 + i * 53 % 70));
    const SaveTextureData& data = *atlas->Find(name);
    for (const Placed& other : all) {
      const rt::Rect padded{other.rect.x, other.rect.y, other.rect.width + 4, other.rect.height + 4};
      EXPECT_FALSE(other.page == data.texIndex && padded.Overlaps(data.rect)) << i;
      const rt::Rect own{data.rect.x, data.rect.y, data.rect.width + 4, data.rect.height + 4};
      EXPECT_FALSE(other.page == data.texIndex && own.Overlaps(other.rect)) << i;
    }
    EXPECT_LE(data.rect.x + data.rect.width, 256);
    EXPECT_LE(data.rect.y + data.rect.height, 256);
    all.push_back({data.texIndex, data.rect});
  }
  EXPECT_LE(atlas->GetPageList().size(), 5u);
}

TEST_F(DynamicAtlasTest, TheLastUserTakesThePictureAway) {
  Place(Make("red", 16, 16));
  Place(Make("red", 16, 16));
  const rt::Ref<rt::Texture2D> page = atlas->GetPageList()[0].GetTexture();
  auto alpha = [&](int x) { return rt::GraphicsDevice::Get().ReadPixels(page).pixels[size_t(x)].a; };
  EXPECT_EQ(alpha(15), 255);
  EXPECT_EQ(alpha(16), 255) << "its edge once more";
  EXPECT_EQ(alpha(17), 0);
  atlas->RemoveTexture("red", true);
  EXPECT_EQ(alpha(15), 255);
  atlas->RemoveTexture("red", true);
  EXPECT_EQ(alpha(15), 0);
  EXPECT_EQ(Place(Make("blue", 16, 16)), "0 0,20");
  atlas->GetTeture("no such texture", nullptr);
  EXPECT_TRUE(log.Contains("Failed To load Texture:no such texture"));
}

TEST_F(DynamicAtlasTest, TheNextGameHasItsOwnPictures) {
  Place(Make("icon", 16, 16));
  rt::StateReset::RunAll(rt::Until::GameEnds);
  atlas = DynamicAtlasMgr::GetS()->GetDynamicAtlas(DynamicAtlasGroup::Size_256);
  EXPECT_FALSE(atlas->Find("icon"));
}

TEST_F(DynamicAtlasTest, ImagesAndSpritesMoveIn) {
  const auto canvas = rt::New<rt::SceneObject>("canvas")->AddComponent<rt::Canvas>();
  const auto object = rt::New<rt::SceneObject>("image");
  object->GetTransform()->SetParent(canvas->GetTransform(), false);
  const auto image = object->AddComponent<DynamicImage>();
  image->SetSprite(rt::New<rt::Sprite>(Make("green", 10, 20, {0, 255, 0, 255}), rt::Rect(), rt::Vector2(), 50));
  image->atlasGroup = DynamicAtlasGroup::Size_256;
  image->SetImage();
  image->SetImage();  // it is there already
  EXPECT_EQ(image->GetSprite()->GetTexture(), atlas->GetPageList()[0].GetTexture());
  EXPECT_EQ(image->GetSprite()->GetRect(), (rt::Rect{0, 0, 10, 20}));
  EXPECT_EQ(image->GetSprite()->GetPixelsPerUnit(), 50);
  EXPECT_EQ(atlas->Find("green")->referenceCount, 1);
  const auto copy = rt::Copy(object, canvas->GetTransform())->GetComponent<DynamicImage>();
  EXPECT_EQ(copy->GetSprite(), image->GetSprite());
  EXPECT_EQ(atlas->Find("green")->referenceCount, 2);
  copy->RemoveImage(true);
  copy->RemoveImage(true);
  EXPECT_EQ(atlas->Find("green")->referenceCount, 1);
  image->RemoveImage(true);
  EXPECT_FALSE(atlas->Find("green"));
  image->SetImage();
  EXPECT_TRUE(atlas->Find("green"));

  // A part of a sheet stays that part.
  image->SetSprite(rt::New<rt::Sprite>(Make("sheet", 30, 10), rt::Rect{20, 4, 10, 6}, rt::Vector2()));
  image->SetImage();
  const rt::Rect sheet = atlas->Find("sheet")->rect;
  EXPECT_EQ(image->GetSprite()->GetRect(), (rt::Rect{sheet.x + 20, sheet.y + 4, 10, 6}));

  // A sprite looks the same out of its page.
  const auto thing = rt::New<rt::SceneObject>("thing");
  thing->AddComponent<rt::SpriteRenderer>()->sprite =
      rt::New<rt::Sprite>(Make("red", 100, 100), rt::Rect(), rt::Vector2{0, 0});
  const auto sprite = thing->AddComponent<DynamicSprite>();
  ASSERT_TRUE(sprite->newSprite);
  EXPECT_EQ(sprite->newSprite->GetName(), "red");
  const test::Picture picture = test::Look(test::MakeCamera(2), "atlas-sprite");
  EXPECT_EQ(picture.At(0.6f, 0.6f), 'r');
  EXPECT_EQ(picture.At(0.4f, 0.6f), 'k');

  const test::TempAppFolders app;
  app.Write("app/base.apk/assets/x", "");
  DynamicImage::SaveTextureToFile(Make("red", 3, 2), "red.png");
  EXPECT_TRUE(log.Contains("Texture saved to: " + app / "app/base.apk/assets/red.png"));
  EXPECT_THROW(DynamicSprite::SaveTextureToFile(Make("red", 3, 2), "../red.png"), rt::IOException);

  // Another texture of a placed one's name stays where it is, and takes nothing from that one.
  const rt::Ref<rt::Texture2D> placed = Make("twin", 10, 10), twin = Make("twin", 10, 10);
  image->SetSprite(rt::New<rt::Sprite>(placed, rt::Rect(), rt::Vector2()));
  image->SetImage();
  copy->SetSprite(rt::New<rt::Sprite>(twin, rt::Rect(), rt::Vector2()));
  copy->SetImage();
  EXPECT_EQ(copy->GetSprite()->GetTexture(), twin);
  copy->RemoveImage(true);
  EXPECT_TRUE(atlas->Find("twin"));

  // The atlas of a group stays while other scenes go. It goes with the last picture, and the next one is new.
  const auto mine = DynamicAtlasMgr::GetS()->GetDynamicAtlas(DynamicAtlasGroup::Size_2048);
  rt::SceneManager::UnloadSceneAsync(rt::SceneManager::CreateScene("popup"));
  loop.Pass(0.1);
  EXPECT_EQ(mine->GetPageList().size(), 1u);
  rt::SceneManager::LoadScene("__Empty__");
  EXPECT_EQ(mine->GetPageList().size(), 0u);
  EXPECT_NE(DynamicAtlasMgr::GetS()->GetDynamicAtlas(DynamicAtlasGroup::Size_2048), mine);
  EXPECT_EQ(atlas->GetPageList().size(), 0u);
}

}  // namespace
}  // namespace ks::Moudule::DynamicAtlas
