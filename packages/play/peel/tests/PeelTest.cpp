/*
 * Drives a knife over a ball and checks how much skin goes, when a strip comes off as a piece, and
 * what is drawn. The fixture's Drag makes the cuts one by one, while payload and the pieces
 * gathered by OnDetach carry the results from one drag to the next, so the order of drags within a
 * test matters. The last tests call SourcePeel and the array helpers directly.
 */
#include "engine/graphics/MeshShapes.h"
#include "play/peel/NativeArrayUtils.h"
#include "play/peel/PeelComponent.h"
#include "tests/support/Scenery.h"

namespace App::Main::TinyModule::Peel {
namespace {

using rt::Vector3;

// A red skin of radius 1, whose strips are green.
class PeelTest : public test::Scenery {
 protected:
  // The component is built before this body runs, so the apple gets its parent and scale
  // afterwards. The two scales multiply to (-2, 2, 2).
  PeelTest() {
    const auto table = rt::New<rt::SceneObject>("table")->GetTransform();
    table->SetLocalScale({-4, 4, 4});  // neither its size nor its mirror makes a difference
    apple->GetTransform()->SetParent(table, false);
    apple->GetTransform()->SetLocalScale(Vector3::One() / 2);
    peel.OnDetach = [this](const auto& piece) { pieces.push_back(piece); };
  }
  // Moves the knife over the side that is seen, by degrees to the right of its middle.
  void Drag(float from, float to, float height = 0) {
    const float step = to > from ? pace : -pace;
    // The end is included: -60 to 30 at a pace of 3 makes 31 cuts, and equal ends make exactly
    // one.
    for (float angle = from; (to - angle) * step >= 0; angle += step) {
      // The sign flips at each cut, so the knife goes above and below its line by turns.
      tremble = -tremble;
      config.Center = config.Normal = rt::Quaternion::Euler(height + tremble, -angle, 0) * Vector3{0, 0, -1};
      peel.Cull(config, payload);
      peel.SetSubPosition(config.Center * (1 + config.Radius));
    }
  }

  // Has to be declared before peel, whose initializer uses it.
  const rt::Ref<rt::SceneObject> apple = AddMesh(rt::MakeSphere(), {1, 0, 0, 1});
  PeelComponent peel{apple, 2, 0.01f};
  PeelComponent::Config config{.PeelMaterial = MakeMaterial({0, 1, 0, 1}), .CameraZPlane = {Vector3::Forward()}};
  PeelComponent::Payload payload;
  std::vector<rt::Ref<rt::MeshFilter>> pieces;
  float pace = 3, tremble = 0;
};

TEST_F(PeelTest, ADragTakesAStripThatRollsUpAndComesOffAtItsFullLength) {
  config.MaxTotalCullLength = 0.9f;
  Drag(-60, -60);
  EXPECT_TRUE(!payload.Valid && peel.GetPrecent() == 0);
  Drag(-60, 30);
  // A quarter turn of a band of 0.4, with round ends, is 6 % of the ball. The small triangles at its rim go whole.
  EXPECT_NEAR(peel.GetPrecent(), 0.07f, 0.01f);
  // At 30 degrees the way to the right has an x of cos 30, about 0.87.
  EXPECT_TRUE(payload.Valid && payload.Forward.x > 0.8f && pieces.empty());
  const rt::Image picture = Look("peel");
  // The middle pixel. From it the next line looks an eighth of the height to the left, where the
  // skin is gone, and a fifth of the height across the strip, where it is still red.
  const rt::Color32* row = &picture.pixels[picture.height / 2 * picture.width + picture.width / 2];
  EXPECT_TRUE(row[-picture.height / 8].r == 0 && row[picture.width * (picture.height / 5)].r > 200);
  EXPECT_GT(GetShare(picture, &rt::Color32::g), 0.01f);
  const auto roll = rt::SceneObject::Find("Sub Peel")->GetComponent<rt::MeshFilter>();
  float innermost = 1;
  for (const Vector3 vertex : roll->mesh->GetVertices()) {
    ASSERT_TRUE(std::hypot(vertex.y, vertex.z) < 0.12f && std::abs(vertex.x) < 0.13f);
    innermost = std::min(innermost, std::hypot(vertex.y, vertex.z));
  }
  // The reach in SubPeel::Apply shrinks along the way, so a strip near its full length has its
  // oldest end close to the axis.
  EXPECT_LT(innermost, 0.02f);
  // Goes on one step after the last cut, to 108 degrees in all. The limit must fall between 90,
  // where no piece had come off, and here.
  Drag(33, 48);
  EXPECT_TRUE(pieces == std::vector{roll} && roll);
}

TEST_F(PeelTest, ASlowAndTremblingDragTakesOneStripToo) {
  // Each cut goes 0.3 degrees on but 0.4 up or down, so the way between two neighbouring cuts runs
  // more across the strip than along it.
  pace = 0.3f;
  tremble = 0.2f;
  Drag(-60, 30);
  EXPECT_TRUE(pieces.empty());
  EXPECT_GT(GetShare(Look("slow-peel"), &rt::Color32::g), 0.01f);
}

TEST_F(PeelTest, ATurnOrBareFruitEndsAPieceAndASmallStepBackDoesNot) {
  Drag(-30, 0);
  const float peeled = peel.GetPrecent();
  // Goes back over skin that is already bare, so neither the share nor the pieces may change.
  Drag(0, -21);
  EXPECT_TRUE(pieces.empty() && peel.GetPrecent() == peeled);
  // A single cut beyond the start at -30, where there is fresh skin again. It ends the first piece
  // and begins a second.
  Drag(-45, -45);
  ASSERT_EQ(pieces.size(), 1u);
  EXPECT_TRUE(pieces[0] && peel.GetPrecent() > peeled);

  // Far outside the ball, so this cut finds nothing, and that ends the second piece.
  config.Center = {5, 0, 0};
  peel.Cull(config, payload);
  EXPECT_EQ(pieces.size(), 2u);
}

TEST_F(PeelTest, APieceThatStaysSmallIsNeitherDrawnNorKept) {
  // The assignment below replaces the whole component, its listener included.
  const auto listener = peel.OnDetach;
  peel = PeelComponent(apple, 2, 1);
  peel.OnDetach = listener;
  Drag(0, 9);
  const auto crumb = rt::SceneObject::Find("Sub Peel");
  EXPECT_EQ(crumb->GetComponent<rt::MeshFilter>()->mesh->GetVertexCount(), 0);
  peel.Detach();
  loop.Step();
  // The listener is still told of the end, but gets a null piece.
  EXPECT_TRUE(!crumb && pieces.size() == 1 && pieces[0].IsNull());
}

TEST_F(PeelTest, AStalkOfTheSameMeshStays) {
  const auto mesh = rt::MakeSphere();
  const std::vector<int> all = mesh->GetTriangles();
  mesh->SetSubMeshCount(2);
  mesh->SetTriangles(std::span(all).subspan(30), 0);
  mesh->SetTriangles(std::span(all).first(30), 1);
  apple->GetComponent<rt::MeshFilter>()->mesh = mesh;
  peel = PeelComponent(apple, 2, 0.01f);
  Drag(-30, 30);
  const auto peeled = apple->GetComponent<rt::MeshFilter>()->mesh;
  ASSERT_EQ(peeled->GetTriangles(1).size(), 30u);
  // Write numbers the vertices anew, so the stalk is compared by the places its indices lead to,
  // not by the indices.
  EXPECT_EQ(peeled->GetVertices()[peeled->GetTriangles(1)[7]], mesh->GetVertices()[all[7]]);
}

TEST_F(PeelTest, CutsLoseNoArea) {
  SourcePeel skin;
  skin.Read(rt::MakeQuad());
  // Within one triangle, touching none of its edges.
  const float inner = SourcePeel::GetArea(skin.Cull({0.3f, 0.01f, 0}, 0.15f, 5));
  EXPECT_NEAR(inner, rt::kPi * 0.15f * 0.15f, 0.02f);
  // The plane is 1 away and the radius only 0.9, so nothing is touched.
  EXPECT_TRUE(skin.Cull({0, 0, 1}, 0.9f, 2).empty());
  // Quarters left at the rim of the first cut go whole now, even where they stick out, so the sum
  // exceeds the circle of 0.16.
  const float wider = SourcePeel::GetArea(skin.Cull({0.3f, 0.01f, 0}, 0.16f, 5));
  EXPECT_GT(inner + wider, rt::kPi * 0.16f * 0.16f);
  EXPECT_FLOAT_EQ(inner + wider + skin.GetMeshArea(), 1);

  const auto bare = rt::MakeQuad();
  bare->SetUVs(0, std::span<const rt::Vector2>());
  EXPECT_THROW(skin.Read(bare), rt::ArgumentException);
  EXPECT_THROW(PeelComponent(rt::New<rt::SceneObject>("nothing"), 1, 0), rt::NullReferenceException);
}

TEST(NativeArrayUtilsTest, CopyFromAppendsToWhatHasGrown) {
  using namespace Internal::NativeArrayExtension;
  const rt::ScopedArray<int> two(rt::NativeArray<int>(std::vector{1, 2}, rt::Allocator::Temp));
  rt::ScopedArray<int> all(1);
  // Two elements do not fit into an array of one. After Expand they land behind the element that
  // was there.
  EXPECT_THROW(CopyFrom(all, two, 0, 2), rt::IndexOutOfRangeException);
  EXPECT_TRUE(Expand(all, 3, rt::Allocator::Persistent) && CopyFrom(all, two, 1, 2) == 2);
  EXPECT_TRUE(std::ranges::equal(all, std::array{0, 1, 2}));
}

}  // namespace
}  // namespace App::Main::TinyModule::Peel
