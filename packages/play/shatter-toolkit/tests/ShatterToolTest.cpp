/*
 * Splits a block through ShatterTool and checks what becomes of it: the pieces' place, mass,
 * motion and number, the messages sent before and after, and the cases in which nothing is split.
 * The fixture gives the block a body, a collider and a tool but no UvMapper, so the tests attach
 * one themselves. A split block is gone by the next step of the loop, so `loop.Step(0)` comes
 * before the checks on what is left.
 */
#include "engine/core/Describe.h"
#include "engine/graphics/MeshShapes.h"
#include "engine/physics/MeshCollider.h"
#include "engine/physics/Physics.h"
#include "play/shatter-toolkit/ShatterTool.h"
#include "tests/support/Scenery.h"

namespace Kestrum::Nimbo::ShatterToolkit {

// Both messages add to one string, so it shows their order as well as their counts. A destructive
// witness removes its own object while Split is still running.
struct Witness : rt::Behaviour {
  RT_OBJECT(Witness)
  void PreSplit(std::vector<rt::Plane> planes) {
    heard += std::to_string(planes.size()) + " planes ";
    if (isDestructive) GetSceneObject()->DestroyImmediate();
  }
  void PostSplit(ShatterTool::Pieces pieces) { heard += std::to_string(pieces.size()) + " pieces"; }
  std::string heard;
  bool isDestructive = false;
};

namespace {

using rt::Plane;
using rt::Vector3;

// A weightless block of 2 by 1 by 1, with a mass of 8.
class ShatterToolTest : public test::Scenery {
 protected:
  ShatterToolTest() {
    block->GetTransform()->SetLocalScale({2, 1, 1});
    block->AddComponent<rt::MeshCollider>()->mesh = block->GetComponent<rt::MeshFilter>()->mesh;
    body->useGravity = false;
    body->mass = 8;
    loop.Step(0);
  }
  const rt::Ref<rt::SceneObject> block = AddMesh(rt::MakeCube(), {1, 0, 0, 1}, {0.5f, 0, 0});
  const rt::Ref<rt::RigidBody> body = block->AddComponent<rt::RigidBody>();
  const rt::Ref<ShatterTool> tool = block->AddComponent<ShatterTool>();
  const std::vector<Plane> planes{Plane::Through(Vector3::Right(), {1, 0, 0}), Plane::Through(Vector3::Up(), {})};
};

TEST_F(ShatterToolTest, PiecesShareTheBlocksPlaceMassAndMotion) {
  // No mapper is attached yet: the split gives nothing and leaves the block whole for the real one
  // below.
  EXPECT_TRUE(tool->Split(planes).empty() && log.Contains("thing has no UvMapper attached!"));
  block->AddComponent<WorldUvMapper>();
  const auto witness = block->AddComponent<Witness>();
  tool->SetSendPreSplitMessage(true);
  tool->SetSendPostSplitMessage(true);
  const float whole = GetShare(Look("block"), &rt::Color32::r);
  body->velocity = {0, 0, 1};
  body->angularVelocity = {0, 0, 2};
  const auto pieces = tool->Split(planes);
  ASSERT_EQ(pieces.size(), 4u);
  EXPECT_EQ(witness->heard, "2 planes 4 pieces");
  // The block reaches from -0.5 to 1.5 in x, so the plane at 1 parts it into lengths of 0.5 and
  // 1.5. The pieces on the normal's side come first: halved in height, they weigh 8 * 0.25 / 2 = 1
  // and the others 8 * 0.75 / 2 = 3.
  for (size_t i = 0; i < 4; ++i) EXPECT_FLOAT_EQ(pieces[i]->GetComponent<rt::RigidBody>()->mass, i < 2 ? 1 : 3);
  // The first piece has its centre at (1.25, 0.25, 0), which is (0.75, 0.25) from the block's.
  // Turning at 2 around z adds (-2 * 0.25, 2 * 0.75) to the block's own velocity.
  EXPECT_TRUE(rt::NearlyEqual(pieces[0]->GetComponent<rt::RigidBody>()->velocity, {-0.5f, 1.5f, 1}));
  loop.Step(0);
  EXPECT_FALSE(block);
  EXPECT_NEAR(GetShare(Look("pieces"), &rt::Color32::r), whole, 1e-4f);
  // The ray meets the piece below both planes, the last of the four.
  EXPECT_EQ(rt::Physics::Raycast({{0, -0.2f, -5}, Vector3::Forward()})->collider->GetSceneObject()->GetName(), "3");
}

TEST_F(ShatterToolTest, AReceiverMayDestroyTheBlockBeforeItIsSplit) {
  block->AddComponent<WorldUvMapper>();
  block->AddComponent<Witness>()->isDestructive = true;
  tool->SetSendPreSplitMessage(true);
  EXPECT_TRUE(tool->Split(planes).empty() && !block);
}

TEST_F(ShatterToolTest, PiecesBreakAgainUpToTheLimit) {
  block->AddComponent<TargetUvMapper>();
  tool->SetCuts(0);
  // The first two rounds break each piece in two, from 1 to 2 to 4, and the third must change
  // nothing.
  for (const size_t expected : {2, 4, 4}) {
    for (const auto& piece : rt::SceneManager::FindComponents<ShatterTool>()) {
      // The mean of its vertices lies well within it.
      const std::vector<Vector3> vertices = piece->GetComponent<rt::MeshFilter>()->mesh->GetVertices();
      Vector3 mean;
      for (const Vector3 vertex : vertices) mean += vertex / float(vertices.size());
      // The mean is in the piece's own space, so it is taken into the world first.
      piece->Shatter(piece->GetTransform()->TransformPoint(mean));
    }
    loop.Step(0);
    EXPECT_EQ(rt::SceneManager::FindComponents<ShatterTool>().size(), expected);
  }
}

TEST_F(ShatterToolTest, AnIngredientStaysAndItsSliceIsPushedAway) {
  block->AddComponent<TargetUvMapper>();
  body->isKinematic = tool->IsAddForce = true;
  tool->retainComponentType = RetainComponentType::移除MeshCollider;
  tool->SetDataInSpecial(false, 600);
  const auto pieces = tool->SplitIngredient({planes[0]});
  loop.Pass(0.1);
  // The block itself stays but has lost its mesh, and another SplitIngredient must then give
  // nothing.
  EXPECT_TRUE(block && !block->GetComponent<rt::MeshFilter>()->mesh && tool->SplitIngredient(planes).empty());
  EXPECT_TRUE(pieces.at(0)->GetComponent<rt::RigidBody>()->isKinematic &&
              !pieces[0]->GetComponent<rt::MeshCollider>()->mesh);
  EXPECT_NEAR(pieces.at(1)->GetComponent<rt::RigidBody>()->velocity.x, 2, 0.01f);
}

TEST_F(ShatterToolTest, TheCutLiesInThePlaneAlsoBelowAStretchedParent) {
  block->AddComponent<TargetUvMapper>();
  const auto parent = rt::New<rt::SceneObject>("parent");
  parent->GetTransform()->SetLocalScale({1, 3, 1});
  block->GetTransform()->SetParent(parent->GetTransform(), false);
  block->GetTransform()->SetEulerAngles({0, 0, 30});
  // The stretched parent skews the turned block, and under such a scale a normal does not turn as
  // a direction does. A plane taken over wrongly would leave vertices on the far side.
  const Plane slanted = Plane::Through(Vector3{1, 1, 0}.Normalized(), block->GetTransform()->GetPosition());
  const auto pieces = tool->Split({slanted});
  ASSERT_EQ(pieces.size(), 2u);
  for (const int side : {0, 1})
    for (const Vector3 vertex : pieces[side]->GetComponent<rt::MeshFilter>()->mesh->GetVertices()) {
      const Vector3 place = pieces[side]->GetTransform()->TransformPoint(vertex);
      const float height = Dot(slanted.normal, place) + slanted.distance;
      EXPECT_GT(side == 0 ? height : -height, -1e-3f);
    }
}

// A mesh in small units breaks like any other. A sheet without thickness cannot be cut along itself, and stays.
TEST_F(ShatterToolTest, ASmallThingBreaksAndWhatCannotBreakStays) {
  // Both are 0.005 thick, yet only the cube breaks, so thickness alone must not decide what is too
  // thin to cut.
  for (const auto& [size, pieces] : {std::pair{Vector3{0.005f, 0.005f, 0.005f}, 2u}, {Vector3{1, 0.005f, 1}, 0u}}) {
    const auto mesh = rt::MakeCube();
    std::vector<Vector3> vertices = mesh->GetVertices();
    for (Vector3& vertex : vertices) vertex = vertex * size;
    mesh->SetVertices(vertices);
    const auto thing = AddMesh(mesh, {1, 0, 0, 1}, {});
    thing->AddComponent<TargetUvMapper>();
    const auto breaking = thing->AddComponent<ShatterTool>();
    loop.Step(0);
    EXPECT_EQ(breaking->Split({Plane::Through(Vector3::Up(), {})}).size(), pieces);
    loop.Step(0);
    EXPECT_EQ(bool(thing), pieces == 0);
  }
}

}  // namespace

RT_CLASS(Witness, RT_BASES(rt::Behaviour), RT_METHOD(PreSplit), RT_METHOD(PostSplit));

}  // namespace Kestrum::Nimbo::ShatterToolkit
