#include <random>

#include "engine/core/Describe.h"
#include "engine/scene/Layers.h"
#include "engine/scene/content/Copy.h"
#include "games-2d/shapes/MeshSprite.h"
#include "games-2d/shapes/ScreenEffects.h"
#include "games-2d/shapes/Slicer2D.h"
#include "tests/support/Scenery.h"

namespace {

// Deletes another shape as soon as it comes.
class Jealous : public rt::Behaviour {
  RT_OBJECT(Jealous)
  static inline rt::Ref<Kestrum::Modules::External::Slice2D::Slicer2D> rival;

 protected:
  void OnCreated() override {
    if (const auto other = std::exchange(rival, nullptr)) other->Delete();
  }
};

}  // namespace
RT_CLASS(Jealous, RT_BASES(rt::Behaviour));

namespace Kestrum::Modules {
namespace {

using External::Polygon;
using External::MathLib::Geometric;
using namespace External::Slice2D;
using rt::Vector2;
using rt::Vector3;

Polygon Box(float left, float bottom, float right, float top) {
  return {{left, bottom, 0}, {right, bottom, 0}, {right, top, 0}, {left, top, 0}};
}

class ShapesTest : public test::Scenery {
 protected:
  rt::Ref<SliceManager> manager = rt::New<rt::SceneObject>("manager")->AddComponent<SliceManager>();
  rt::Ref<rt::Texture2D> dots = MakeDots();

  static rt::Ref<rt::Texture2D> MakeDots() {
    const auto texture = rt::New<rt::Texture2D>(400, 200);
    std::vector<rt::Color32> pixels;
    for (int y = 0; y < 200; ++y)
      for (int x = 0; x < 400; ++x)
        pixels.push_back((x / 40 + y / 40) % 2 ? rt::Color32{250, 180, 90, 255} : rt::Color32{90, 140, 250, 255});
    texture->SetPixels(pixels);
    return texture;
  }
  // A bar of 4 x 2 that does not fall.
  rt::Ref<rt::SceneObject> MakeBar(std::vector<Polygon> outlines = {Box(-2, -1, 2, 1)}, int layer = 0) {
    const auto bar = rt::New<rt::SceneObject>("bar");
    const auto body = bar->AddComponent<rt::RigidBody2D>();
    body->gravityScale = 0;
    body->linearDrag = 0.25f;
    const auto collider = bar->AddComponent<rt::PolygonCollider2D>();
    for (const Polygon& outline : outlines) {
      auto& path = collider->paths.emplace_back();
      for (Vector3 point : outline) path.push_back({point.x, point.y});
    }
    bar->SetLayer(layer);
    bar->AddComponent<Slicer2D>()->mainTexture = dots;
    loop.Step();
    return bar;
  }
  static std::vector<rt::Ref<Slicer2D>> GetPieces() { return rt::SceneManager::FindComponents<Slicer2D>(); }
  static float GetArea(const rt::Ref<Slicer2D>& piece) {
    float area = 0;
    for (const Polygon& outline : piece->GetFixtures())
      area = area == 0 ? Geometric::PolyArea(outline) : area - Geometric::PolyArea(outline);
    return area;
  }
  static float GetWholeArea() {
    float area = 0;
    for (const auto& piece : GetPieces()) area += GetArea(piece);
    return area;
  }
};

TEST_F(ShapesTest, ABarThatIsCutInTwoGivesTwoTexturedBodies) {
  const auto bar = MakeBar();
  bar->GetComponent<rt::RigidBody2D>()->velocity = {0, 0.5f};
  EXPECT_TRUE(manager->Slice(Box(-0.25f, -3, 0.25f, 3), "Default"));
  loop.Step();
  const auto pieces = GetPieces();
  ASSERT_EQ(pieces.size(), 2u);
  for (const auto& piece : pieces) {
    EXPECT_GT(piece->GetComponent<rt::RigidBody2D>()->velocity.y, 0.4f) << "it flies on";
    EXPECT_NEAR(GetArea(piece), 3.5f, 1e-3f);
    EXPECT_FLOAT_EQ(piece->GetComponent<rt::RigidBody2D>()->linearDrag, 0.25f);
    EXPECT_EQ(piece->GetComponent<rt::MeshRenderer>()->GetMaterial()->GetMainTexture(), dots);
    // Each piece shows its own part of the picture.
    const auto mesh = piece->GetComponent<rt::MeshFilter>()->mesh;
    const auto uvs = mesh->GetUVs(0);
    const auto vertices = mesh->GetVertices();
    ASSERT_FALSE(uvs.empty());
    for (size_t i = 0; i < uvs.size(); ++i) EXPECT_NEAR(uvs[i].x, vertices[i].x / 4 + 0.5f, 1e-4f);
  }
  EXPECT_TRUE(bar);  // one of them

  // A piece that has moved is cut where it is now, and keeps its picture.
  pieces[0]->GetTransform()->SetPosition({10, 4, 0});
  pieces[0]->GetComponent<rt::PolygonCollider2D>()->offset = {0, 1};
  EXPECT_TRUE(manager->Slice(Box(5, 5, 15, 9), 1));
  EXPECT_NEAR(GetWholeArea(), 3.5f + 1.75f, 1e-2f);
  EXPECT_FALSE(manager->Slice(Box(50, 50, 60, 60), 1));
}

TEST_F(ShapesTest, CutsInsideMakeHolesThatGrowTogether) {
  MakeBar();
  EXPECT_TRUE(manager->Slice(Box(-1.5f, -0.5f, -0.5f, 0.5f), 1));
  EXPECT_TRUE(manager->Slice(Box(0.5f, -0.5f, 1.5f, 0.5f), 1));
  ASSERT_EQ(GetPieces().size(), 1u);
  EXPECT_EQ(GetPieces()[0]->GetFixtures().size(), 3u);
  EXPECT_NEAR(GetWholeArea(), 6, 1e-3f);
  EXPECT_TRUE(manager->Slice(Box(-1, -0.25f, 1, 0.25f), 1));
  EXPECT_EQ(GetPieces()[0]->GetFixtures().size(), 2u);
  EXPECT_NEAR(GetWholeArea(), 5.5f, 1e-3f);
  // All of it.
  EXPECT_FALSE(manager->Slice(Box(-9, -9, 9, 9), 1));
  EXPECT_TRUE(GetPieces().empty());
  EXPECT_FALSE(manager->Slice(Box(-9, -9, 9, 9), 1));
}

// With the second outline as a hole, a cut along the third sets free what lies between them.
const Polygon kPlate = Box(-2, -1, 2, 1), kSlot = Box(-1.5f, -0.6f, -1, 0.6f);
const Polygon kAround = {{-1.2f, -0.5f, 0}, {1, -0.5f, 0},   {1, 0.5f, 0},     {-1.2f, 0.5f, 0},
                         {-1.2f, 0.3f, 0},  {0.8f, 0.3f, 0}, {0.8f, -0.3f, 0}, {-1.2f, -0.3f, 0}};

TEST_F(ShapesTest, ShapesGoByTheirLayersAndToppingsWithTheirPieces) {
  const auto dough = MakeBar({kPlate}, 8), carrot = MakeBar({kPlate}, 9);
  for (float x : {-1.f, 1.f}) {
    const auto topping = rt::New<rt::SceneObject>("topping");
    topping->GetTransform()->SetParent(dough->GetTransform());
    topping->GetTransform()->SetPosition({x, 0, 0});
  }
  EXPECT_TRUE(manager->Slice(Box(-0.25f, -3, 0.25f, 3), 1 << 8));
  EXPECT_EQ(GetPieces().size(), 3u);
  for (const auto& piece : GetPieces())
    EXPECT_EQ(piece->GetTransform()->GetChildCount(), piece->GetSceneObject() == carrot ? 0 : 1);
}

TEST_F(ShapesTest, WhatACutSurroundsFallsOut) {
  MakeBar({kPlate, kSlot});
  EXPECT_TRUE(manager->Slice(kAround, 1));
  loop.Step();
  ASSERT_EQ(GetPieces().size(), 2u);
  EXPECT_NEAR(GetWholeArea(), 8 - 2.6f + 1.08f, 1e-2f);
}

TEST_F(ShapesTest, APieceMayDeleteTheShapeThatItComesFrom) {
  for (const Polygon& cut : {Box(-0.25f, -3, 0.25f, 3), kAround}) {
    const auto bar = MakeBar({kPlate, kSlot});
    bar->AddComponent<Jealous>();
    Jealous::rival = bar->GetComponent<Slicer2D>();
    EXPECT_FALSE(manager->Slice(cut, 1));
    EXPECT_FALSE(bar);
    ASSERT_EQ(GetPieces().size(), 1u);
    loop.Step();
    GetPieces()[0]->Delete();
  }
}

// Cells of a hundredth of a unit squared, by their middles, over the bar.
struct Cells {
  static constexpr int kWidth = 40, kHeight = 20;
  static Vector3 Middle(int i) { return {(i % kWidth + 0.5137f) / 10 - 2, (i / kWidth + 0.4719f) / 10 - 1, 0}; }
  template <class F>
  explicit Cells(F isIn) {
    for (int i = 0; i < kWidth * kHeight; ++i) in.push_back(isIn(Middle(i)));
  }
  // Takes out all that hangs together with the cell, and returns their number.
  int TakeOut(int i) {
    if (i < 0 || i >= std::ssize(in) || !in[i]) return 0;
    in[i] = false;
    return 1 + TakeOut(i - kWidth) + TakeOut(i + kWidth) + (i % kWidth ? TakeOut(i - 1) : 0) +
           ((i + 1) % kWidth ? TakeOut(i + 1) : 0);
  }
  std::vector<bool> in;
};

// How often the outline runs round the point.
int Wind(const Polygon& outline, Vector3 point) {
  int turns = 0;
  for (size_t i = 0; i < outline.size(); ++i) {
    const Vector3 a = outline[i] - point, b = outline[(i + 1) % outline.size()] - point;
    if ((a.y <= 0) == (b.y <= 0)) continue;
    const bool isRight = (a.x * b.y - a.y * b.x > 0) == (b.y > a.y);
    if (isRight) turns += b.y > a.y ? 1 : -1;
  }
  return turns;
}

// Whatever a finger draws, a cut takes away what it covers, and small pieces, and nothing else.
TEST_F(ShapesTest, CutsOfChanceTakeAwayWhatTheyCover) {
  std::mt19937 random(5);
  auto draw = [&](float from, float to) { return std::uniform_real_distribution(from, to)(random); };
  auto look = [&] {
    std::vector<Polygon> outlines;
    for (const auto& piece : GetPieces()) std::ranges::copy(piece->GetFixtures(), std::back_inserter(outlines));
    return Cells([&](Vector3 point) {
      return std::ranges::count_if(outlines, [&](const Polygon& outline) { return Wind(outline, point) != 0; }) % 2 ==
             1;
    });
  };
  for (int i = 0; i < 300; ++i) {
    if (GetWholeArea() < 2) {
      for (const auto& piece : GetPieces()) piece->Delete();
      MakeBar()->GetComponent<rt::PolygonCollider2D>()->isTrigger = true;  // pieces do not push each other
    }
    Polygon stroke;
    const int corners = 3 + static_cast<int>(draw(0, 4));
    const float x = draw(-2.5f, 2.5f), y = draw(-1.5f, 1.5f), size = draw(0.1f, 1.5f);
    for (int k = 0; k < corners; ++k) {
      Vector3 corner{x + draw(-size, size), y + draw(-size, size), 0};
      // Many cuts run along the edges that are there.
      if (i % 3 == 0) corner = {std::round(corner.x * 2) / 2, std::round(corner.y * 2) / 2, 0};
      stroke.push_back(corner);
    }
    // Some of it is no stroke at all.
    if (i % 50 == 1) stroke.resize(100, stroke[0]);
    if (i % 50 == 2) stroke[1].x = std::numeric_limits<float>::quiet_NaN();
    if (i % 50 == 3) stroke[1].x = 1e30f;
    const bool isStroke = i % 50 != 2 && i % 50 != 3;
    const Cells before = look();
    manager->Slice(stroke, 1);
    loop.Step();
    const Cells after = look();
    Cells lost = after;
    for (int cell = 0; cell < std::ssize(after.in); ++cell) {
      const bool isCovered = isStroke && Wind(stroke, Cells::Middle(cell)) != 0;
      ASSERT_FALSE(after.in[cell] && (isCovered || !before.in[cell])) << i;
      lost.in[cell] = before.in[cell] && !after.in[cell] && !isCovered;
    }
    // Small pieces may have lain side by side.
    for (int cell = 0; cell < std::ssize(lost.in); ++cell) ASSERT_LT(lost.TakeOut(cell), 60) << i;
  }
}

TEST_F(ShapesTest, PlaneGeometry) {
  Polygon diamond{{0, 1, 0}, {1, 0, 0}, {0, -1, 0}, {-1, 0, 0}};
  using enum External::MathLib::PointWithPoly;
  // The ray of some of these goes through corners.
  const std::pair<Vector3, External::MathLib::PointWithPoly> places[] = {{{0, 0, 0}, INPOLY},
                                                                         {{-2, 0, 0}, OUTPOLY},
                                                                         {{-2, 1, 0}, OUTPOLY},
                                                                         {{0.5f, 0.5f, 0}, INEDGE},
                                                                         {{1, 0, 0}, INEDGE}};
  for (const auto& [point, place] : places) EXPECT_EQ(Geometric::PointInPoly(point, diamond), place) << point.x;
}

TEST_F(ShapesTest, MeshSpritesAreGridsThatScriptsBend) {
  const auto object = rt::New<rt::SceneObject>("flag");
  const auto flag = object->AddComponent<MeshSprite>();
  flag->SetTexture(dots);
  EXPECT_EQ(flag->vertices[0], (Vector3{-2, -1, 0})) << "the texture's size";
  const auto hidden = rt::New<rt::SceneObject>("hidden");
  hidden->SetActive(false);
  hidden->AddComponent<MeshSprite>()->SetTexture(dots);
  hidden->SetActive(true);
  EXPECT_EQ(hidden->GetComponent<MeshSprite>()->vertices[0], flag->vertices[0]);
  const auto sail = rt::New<rt::SceneObject>("sail")->AddComponent<MeshSprite>();
  sail->SetMeshData({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 0}, {1, 0}, {0, 1}}, {0, 1, 2});
  sail->SetTexture(dots);
  EXPECT_EQ(sail->vertices.size(), 3u) << "a mesh of the script's own";
  flag->SetMeshData(3, 2, 2, 1);
  EXPECT_EQ(flag->triangles, (std::vector{0, 3, 1, 1, 3, 4, 1, 4, 2, 2, 4, 5}));
  EXPECT_EQ(flag->vertices[0], (Vector3{-1, -0.5f, 0}));
  flag->SetAnchor(0, 0);
  EXPECT_EQ(object->GetComponent<rt::MeshFilter>()->mesh->GetVertices()[5], (Vector3{2, 1, 0}));
  for (auto [row, col] : {std::pair(1, 5), std::pair(0, 0), std::pair(1 << 30, 1 << 30)}) {
    EXPECT_THROW(flag->SetMeshData(row, col), rt::ArgumentOutOfRangeException);
  }
  EXPECT_EQ(flag->row, 3);

  flag->SetVertices(std::vector<Vector3>(6, {7, 0, 0}));
  const auto copy = rt::Copy(object)->GetComponent<MeshSprite>();
  copy->SetTexture(rt::New<rt::Texture2D>(1, 1));
  EXPECT_EQ(flag->GetMesh()->GetVertices()[0].x, 7);
  EXPECT_EQ(object->GetComponent<rt::MeshRenderer>()->GetSharedMaterial()->GetMainTexture(), dots);
}

TEST_F(ShapesTest, SpritesAreStampedOntoASurface) {
  const auto paper = rt::New<rt::SceneObject>("paper")->AddComponent<Effect::DrawTexture>();
  paper->size = {2, 1};
  const auto stamp = rt::New<rt::SceneObject>("stamp");
  const auto sprite = stamp->AddComponent<rt::SpriteRenderer>();
  sprite->sprite = rt::New<rt::Sprite>(dots, rt::Rect(), Vector2{0.5f, 0.5f}, 200);
  stamp->GetTransform()->SetLocalScale({0.4f, 0.4f, 1});
  paper->Draw(stamp);
  stamp->GetTransform()->SetPosition({0.6f, 0, 0});
  sprite->color = rt::Color{1, 0, 0, 0.5f};
  paper->Draw(stamp);
  stamp->SetActive(false);
  const rt::Image image = Look("stamps", {0, 0, -1.5f});
  // Two stamps of 0.8 x 0.4 overlap on the paper; the second hangs over neither edge.
  EXPECT_GT(GetShare(image, &rt::Color32::b), 0.02f);
  EXPECT_GT(GetShare(image, &rt::Color32::r), 0.05f);
  paper->Clear();
  EXPECT_EQ(GetShare(Look("clean", {0, 0, -1.5f}), &rt::Color32::r), 0);
  paper->Release();
  paper->Draw(stamp);  // nothing to draw on
}

TEST_F(ShapesTest, TouchesRaiseRipplesThatSettle) {
  const auto camera = rt::New<rt::SceneObject>("camera")->AddComponent<rt::Camera>();
  camera->GetSceneObject()->SetTag("MainCamera");
  camera->SetIsOrthographic(true);
  camera->SetOrthographicSize(1);
  camera->GetTransform()->SetPosition({0, 0, -5});
  const auto object = rt::New<rt::SceneObject>("pool");
  const auto pool = object->AddComponent<Effect::EffectRipple>();
  pool->SetTexture(dots);
  const auto mesh = object->GetComponent<rt::MeshFilter>()->mesh;
  const std::vector<Vector2> calm = mesh->GetUVs(0);
  ASSERT_EQ(calm.size(), 51u * 26);
  auto getUnrest = [&] {
    float unrest = 0;
    const auto now = mesh->GetUVs(0);
    for (size_t i = 0; i < calm.size(); ++i) unrest = std::max(unrest, (now[i] - calm[i]).Magnitude());
    return unrest;
  };
  const Vector3 middle = camera->WorldToScreenPoint({0.5f, 0.2f, 0});
  pool->DoTouch({middle.x, middle.y}, 512, 30);
  loop.Step(0.05);
  EXPECT_GT(getUnrest(), 0.01f);
  Look("ripples", {0, 0, -4});
  camera->GetSceneObject()->SetActive(false);
  loop.Pass(20);
  EXPECT_LT(getUnrest(), 0.01f);
  camera->GetSceneObject()->SetActive(true);
  auto isStill = [&] {
    pool->DoTouch({middle.x, middle.y}, 512, 30);
    loop.Pass(0.2);
    return mesh->GetUVs(0) == calm;
  };
  pool->rippleStrength = 0;
  EXPECT_TRUE(isStill());
  pool->rippleStrength = 1;
  pool->SetTexture(pool->texture);
  EXPECT_FALSE(isStill()) << "scenes say so";
  pool->SetRippleStrength(1);
  EXPECT_TRUE(isStill());
  // Scripts may say anything.
  for (float odd : {0.f, -1.f, 1e30f, std::numeric_limits<float>::quiet_NaN()}) {
    pool->DoTouch({odd, odd}, odd, odd);
    pool->gridSize = odd;
    try {
      pool->SetTexture(dots);
    } catch (const rt::ArgumentOutOfRangeException&) {
    }
    loop.Step(0.05);
  }
}

}  // namespace
}  // namespace Kestrum::Modules
