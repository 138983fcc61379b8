/*
 * Runs a ball and a strand machine together in a scene and checks numbers, objects and rendered
 * pictures. The ball is red and the strands are green, so a colour channel tells wound floss from
 * drifting floss. The fixture starts the machine's wait, but each test that needs layers calls the
 * ball's Initialize itself. Most timings follow from a strand leaving after 3 seconds and taking
 * one second to wind up.
 */
#include "engine/assets/Resources.h"
#include "engine/graphics/MeshShapes.h"
#include "engine/scene/content/Copy.h"
#include "play/candy-floss/CandyFlossSegmentUnit.h"
#include "tests/support/Scenery.h"

namespace App::Main::TinyModule::CandyFloss {
namespace {

using rt::Vector3;

class FlossTest : public test::Scenery {
 protected:
  FlossTest() {
    ball->SetUnitMesh(rt::MakeSphere());
    ball->SetUnitMaterial(rt::New<rt::Material>(rt::Resources::Load<rt::Shader>("CandyFloss/Layer")));
    ball->SetStartColor({1, 0, 0, 1});
    ball->SetEndColor({1, 0, 0, 1});
    ball->SetEntadSpeed(360);
    ball->OnBindFreeUnit = [this](const auto&) { ++caught; };
    // The turn sends the machine's z along the world's x, towards the ball. A height of 0.02
    // avoids the border between two slices at the ball's middle.
    machine->GetTransform()->SetPositionAndRotation({-1, 0.02f, 0}, rt::Quaternion::Euler(0, 90, 90));
    machine->GetColors() = {{0, 1, 0, 1}};
    const rt::Ref<rt::Mesh> strand = rt::MakeQuad();
    std::vector<Vector3> corners = strand->GetVertices();
    for (Vector3& corner : corners) corner = {corner.x, 0, corner.y - 0.5f};
    strand->SetVertices(corners);
    machine->SetFreeFlossMesh(strand);
    machine->SetFreeFlossMaterial(rt::New<rt::Material>(rt::Resources::Load<rt::Shader>("CandyFloss/Strand")));
    machine->SetMinSpawningInterval(3);
    machine->SetMaxSpawningInterval(3);
    machine->SetMinMoveSpeed(2);
    machine->SetMaxMoveSpeed(2);
    // The wait starts anew once the interval has been set.
    machine->Initialize();
  }
  ~FlossTest() override { rt::Resources::Clear(); }
  float See(const char* name, uint8_t rt::Color32::*channel) { return GetShare(Look(name), channel); }

  const rt::Ref<CandyFlossSegmentUnitGroup> ball =
      rt::New<rt::SceneObject>("ball")->AddComponent<CandyFlossSegmentUnitGroup>();
  const rt::Ref<CandyFlossFreeUnitGroup> machine =
      rt::New<rt::SceneObject>("machine")->AddComponent<CandyFlossFreeUnitGroup>();
  int caught = 0;
};

TEST_F(FlossTest, EachStrandThatIsCaughtFillsALayerFromTheInsideOut) {
  ball->SetMaxDisplayUnitCount(2);
  ball->Initialize();
  const auto layers = ball->GetSceneObject()->GetComponentsInChildren<CandyFlossSegmentUnit>();
  ASSERT_EQ(layers.size(), 4u);
  EXPECT_EQ(layers[3]->GetTransform()->GetLocalScale(), Vector3(0.625f, 1, 0.625f));
  loop.Pass(3.1);
  EXPECT_TRUE(See("floss-drifting", &rt::Color32::g) > 0.002f && See("floss-drifting", &rt::Color32::r) == 0);
  ASSERT_TRUE(loop.RunUntil([&] { return caught == 1; }));
  loop.Pass(0.5);
  // Half a strand is five slices. Starting from slice 5 they fill in the order 5, 4, 6, 3, 7,
  // which gives the band round the middle that is looked for below.
  EXPECT_NEAR(layers[3]->GetPercent(), 0.5f, 0.03f);
  const rt::Image half = Look("floss-half");
  auto isRedAt = [&](float height) {
    return half.pixels[int(height * float(half.height)) * half.width + half.width / 2].r > 100;
  };
  EXPECT_TRUE(isRedAt(0.48f) && !isRedAt(0.38f) && !isRedAt(0.63f));

  // Strands leave at 3, 6 and 9 seconds, and this ends before the fourth at 12. Three of the four
  // layers are full by then.
  loop.Pass(7.5);
  EXPECT_NEAR(ball->GetPercent(), 0.75f, 0.001f);
  EXPECT_TRUE(caught == 3 && machine->GetTransform()->GetChildCount() == 0);
  EXPECT_TRUE(layers[2]->GetRenderer()->IsActiveAndEnabled() && !layers[3]->GetRenderer()->IsActiveAndEnabled());
  // This is the scale of layers[1], the outermost full layer.
  EXPECT_EQ(ball->GetTransform()->Find("Collider")->GetLocalScale().x, 0.875f);
  const float wound = See("floss-wound", &rt::Color32::r);
  EXPECT_GT(wound, 2 * GetShare(half, &rt::Color32::r));
  // A larger ball seen from further away has to cover the same share of the picture, so scale must
  // not change its look.
  ball->GetTransform()->SetLocalScale({4, 4, 4});
  EXPECT_NEAR(GetShare(Look("floss-large", {0, 0, -12}), &rt::Color32::r), wound, 0.002f);
  EXPECT_TRUE(log.Lines(rt::LogType::Exception).empty());
}

TEST_F(FlossTest, AFullLayerHasNoHole) {
  ball->SetUnitCount(1);
  ball->Initialize();
  const auto layer = ball->GetSceneObject()->GetComponentsInChildren<CandyFlossSegmentUnit>()[0];
  const auto strand = machine->Create();
  strand->GetTransform()->SetPosition({0, -0.4f, 0});
  layer->BindFreeUnit(strand);
  // This winds 9.995 slices, an average of 0.9995, which passes the limit of 0.999. The strand is
  // bound to slice 1, so slice 6 comes last and gets only 0.995. That gap near the middle is what
  // completion has to close.
  layer->GameUpdate(0.9995f, 360, 10);
  ASSERT_TRUE(layer->IsCompleted());
  loop.Pass(0.1);
  const rt::Image picture = Look("floss-full");
  int darkest = 255;
  for (int y = picture.height * 2 / 5; y < picture.height * 3 / 5; ++y)
    darkest = std::min<int>(darkest, picture.pixels[y * picture.width + picture.width / 2].r);
  EXPECT_GT(darkest, 100);
}

TEST_F(FlossTest, NoStrandIsLeftHangingWhenTheBallOrTheMachineGoes) {
  ball->Initialize();
  // The wait of 3 seconds is already running. The new interval only keeps a second strand from
  // following the first.
  machine->SetMinSpawningInterval(100);
  machine->SetMaxSpawningInterval(100);
  loop.Pass(3.1);
  ASSERT_TRUE(loop.RunUntil([&] { return caught == 1; }));
  ball->Clear();
  loop.Pass(0.1);
  EXPECT_EQ(machine->GetTransform()->GetChildCount(), 0);

  machine->SetMinSpawningInterval(0);
  machine->SetMaxSpawningInterval(0);
  machine->Initialize();
  // The machine is disabled from within its own creation of a strand, and that strand has to go
  // too.
  machine->OnCreateUnit = [this](const auto&) { machine->SetEnabled(false); };
  loop.Pass(0.1);
  EXPECT_TRUE(!machine->IsActiveAndEnabled() && machine->GetTransform()->GetChildCount() == 0);
}

TEST_F(FlossTest, AListenerMayDestroyTheBallThatCatches) {
  ball->Initialize();
  // The ball goes at once, while its layer is still in BindFreeUnit.
  ball->OnBindFreeUnit = [this](const auto&) { ball->GetSceneObject()->DestroyImmediate(); };
  loop.Pass(4);
  EXPECT_TRUE(!ball && log.Lines(rt::LogType::Exception).empty());
}

TEST_F(FlossTest, AStrandIsPulledOntoTheMovingStick) {
  const auto strand = machine->Create();
  EXPECT_EQ(strand->Reduce(1, {}, {}), 0);
  EXPECT_TRUE(strand->SetTarget({0, -1, 0}, {0, 1, 0}, 0.05f) && !strand->SetTarget({}, {}, 1));
  // Asking for 9 yields only the length that the strand has. The cylinder has moved to z = 2, and
  // the vertices have to end up on its surface there.
  EXPECT_EQ(strand->Reduce(9, {0, 0, 2}, {0, 0, 2}), strand->GetInitLength());
  for (const Vector3 vertex : strand->GetComponent<rt::MeshFilter>()->mesh->GetVertices()) {
    const Vector3 place = strand->GetTransform()->TransformPoint(vertex);
    EXPECT_NEAR(std::hypot(place.x, place.z - 2), 0.05f, 1e-4f);
  }
  // The object is destroyed only with the next step, so its mesh could still be read above.
  loop.Step();
  EXPECT_FALSE(strand);
}

TEST_F(FlossTest, WithoutLayersStrandsDriftByAndWithAWrongColourNoneIsMade) {
  ball->Initialize();
  ball->Clear();
  // The negative height has to act as 0, which the local y below shows.
  machine->GetSceneObject()->AddComponent<CandyFlossSpawingBoxArea>()->SetSpawningAreaSize({0.1f, -1, 0.1f});
  machine->SetMinLifeTime(2);
  machine->SetMaxLifeTime(2);
  // The strand leaves at 3 seconds and lives for 2, so it is there at 4.9 and gone at 5.1, before
  // the next one at 6.
  loop.Pass(4.9);
  EXPECT_NEAR(machine->GetTransform()->GetChild(0)->GetLocalPosition().y, 0, 1e-4f);
  loop.Pass(0.2);
  EXPECT_TRUE(caught == 0 && machine->GetTransform()->GetChildCount() == 0 &&
              log.Lines(rt::LogType::Exception).empty());
  // The palette holds one colour, so index 1 is out of range. The failed call must leave no
  // half-made child behind.
  machine->SetColorEndIndex(1);
  EXPECT_THROW(machine->Create(), rt::ArgumentOutOfRangeException);
  EXPECT_EQ(machine->GetTransform()->GetChildCount(), 0);
  machine->GetColors().clear();
  const auto mesh = machine->Create()->GetComponent<rt::MeshFilter>()->mesh;
  EXPECT_EQ(mesh->GetColors().at(0), rt::Color::White().To32());
}

TEST_F(FlossTest, ACopyHasNothingOfWhatItsOriginalHasBuilt) {
  ball->Initialize();
  loop.Pass(3.1);
  ASSERT_EQ(machine->GetTransform()->GetChildCount(), 1);
  const auto nextBall = rt::Copy(ball);
  const auto nextMachine = rt::Copy(machine);
  EXPECT_TRUE(nextMachine->GetComponentsInChildren<CandyFlossFreeUnit>().empty());
  // The copied ball needs this time to lose the copied children. It should then have its own four
  // layers and one collider, not twice as many.
  loop.Pass(0.1);
  EXPECT_EQ(nextBall->GetTransform()->GetChildCount(), ball->GetTransform()->GetChildCount());
  EXPECT_EQ(nextMachine->GetTransform()->GetChildCount(), 0);
}

}  // namespace
}  // namespace App::Main::TinyModule::CandyFloss
