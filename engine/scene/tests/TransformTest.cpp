/*
 * Checks where transforms stand, how they turn and how they order their children, mostly with a
 * table that is moved, turned and scaled so that a mistake in any of the three shows in the
 * numbers. Local values are set and world values read, or the reverse. Later tests change a parent
 * after a first read, so that a stale answer would be noticed.
 */
#include <gtest/gtest.h>

#include "engine/core/Log.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/SignedAngles.h"
#include "engine/scene/content/Authored.h"
#include "engine/scene/content/Copy.h"
#include "tests/support/LogCapture.h"

namespace scene_tests {
namespace {

using namespace rt;

// Takes the three expected numbers unwrapped and allows a distance of a thousandth.
#define EXPECT_CLOSE(a, ...) EXPECT_LT(Distance(a, Vector3{__VA_ARGS__}), 1e-3f)

class TransformTest : public testing::Test {
 protected:
  // At (10, 0, 0), looking along +x, twice the size.
  TransformTest() {
    table->SetPosition({10, 0, 0});
    table->SetEulerAngles({0, 90, 0});
    table->SetLocalScale({2, 2, 2});
  }
  ~TransformTest() override { SceneManager::Reset(); }
  static Ref<Transform> Make(const std::string& name, const Ref<Transform>& parent = nullptr) {
    Ref<Transform> made = New<SceneObject>(name)->GetTransform();
    // Keeps the local placement, so a new child starts exactly where its parent is.
    made->SetParent(parent, false);
    return made;
  }
  Ref<Transform> table = Make("table");
};

TEST_F(TransformTest, PlacesItselfWithinItsParent) {
  auto cup = Make("cup", table);
  cup->SetLocalPosition({0, 1, 3});
  cup->SetLocalScale({1, 2, 3});
  // Doubled, (0, 1, 3) becomes (0, 2, 6); the quarter turn brings +z to +x, giving (6, 2, 0), and
  // the table adds 10.
  EXPECT_CLOSE(cup->GetPosition(), 16, 2, 0);
  EXPECT_CLOSE(cup->GetLossyScale(), 2, 4, 6);
  EXPECT_CLOSE(cup->GetForward(), 1, 0, 0);
  EXPECT_CLOSE(cup->GetRight(), 0, 0, -1);
  // Scaled and shifted by the cup this is (1, 3, 6), doubled (2, 6, 12), turned (12, 6, -2), and
  // then 10 is added to x.
  EXPECT_CLOSE(cup->TransformPoint({1, 1, 1}), 22, 6, -2);
  EXPECT_CLOSE(cup->InverseTransformPoint({22, 6, -2}), 1, 1, 1);
  EXPECT_CLOSE(cup->GetWorldToLocalMatrix().MultiplyPoint3x4({22, 6, -2}), 1, 1, 1);
  // Directions turn but do not scale, so the length stays 2.
  EXPECT_CLOSE(cup->TransformDirection({0, 0, 2}), 2, 0, 0);
  EXPECT_CLOSE(cup->InverseTransformDirection({2, 0, 0}), 0, 0, 2);

  cup->SetPosition({10, 0, 4});
  cup->SetEulerAngles({0, 0, 0});
  EXPECT_CLOSE(cup->GetLocalPosition(), -2, 0, 0);
  EXPECT_CLOSE(cup->GetLocalEulerAngles(), 0, 270, 0);

  table->Rotate({30, 0, 0});
  EXPECT_CLOSE(table->GetEulerAngles(), 30, 90, 0);
  table->Rotate({0, 20, 0}, Space::World);
  EXPECT_CLOSE(table->GetEulerAngles(), 30, 110, 0);
}

TEST_F(TransformTest, TellsItsRotationByTheAnglesThatMadeIt) {
  auto lid = Make("lid", table);
  lid->SetLocalEulerAngles({120, -30, 720});
  // Angles that were set are read back as given, brought into 0 to 360. Worked out from the
  // rotation, the first could not be 120.
  EXPECT_CLOSE(lid->GetLocalEulerAngles(), 120, 330, 0);
  EXPECT_CLOSE(GetSignedAngles(*lid, Space::Self), 120, -30, 0);
  lid->SetEulerAngles({-200, 0, 0});
  EXPECT_CLOSE(lid->GetEulerAngles(), 160, 0, 0);
  table->Rotate({0, 90, 0});
  // The parent's turn voids the remembered world angles, so they come from the rotation: (160, 90,
  // 0) is the same as (20, 270, 180).
  EXPECT_CLOSE(lid->GetEulerAngles(), 20, 270, 180);
  EXPECT_CLOSE(GetSignedAngles(*lid, Space::World), 20, 270, 180);
  lid->SetLocalRotation(Quaternion::Euler(120, 0, 0));
  EXPECT_CLOSE(lid->GetLocalEulerAngles(), 60, 180, 180);
  lid->SetLocalEulerAngles({120, 10, 20});
  // Compared exactly, since the copy takes over the remembered angles instead of working them out
  // anew.
  EXPECT_EQ(Copy(lid->GetSceneObject())->GetTransform()->GetLocalEulerAngles(), lid->GetLocalEulerAngles());
}

TEST_F(TransformTest, ChangesItsParentKeepingWorldOrLocalPlacement) {
  auto cup = Make("cup");
  cup->SetPosition({12, 0, 0});
  cup->SetParent(table);
  // Two units ahead of the table, halved by its scale.
  EXPECT_CLOSE(cup->GetLocalPosition(), 0, 0, 1);
  EXPECT_CLOSE(cup->GetLocalEulerAngles(), 0, 270, 0);
  EXPECT_CLOSE(cup->GetLocalScale(), 0.5f, 0.5f, 0.5f);
  LogCapture log;
  // The cup is already below the table, so this would close a ring; it is refused and the table
  // stays a root.
  table->SetParent(cup);
  EXPECT_FALSE(table->GetParent());

  cup->SetParent(nullptr, false);
  EXPECT_CLOSE(cup->GetPosition(), 0, 0, 1);
  EXPECT_EQ(SceneManager::GetActiveScene()->GetRootObjects().back(), cup->GetSceneObject());
}

TEST_F(TransformTest, IsTurnedAsItLooksBelowAMirroredParent) {
  table->SetLocalScale({-2, 2, 2});
  auto arm = Make("arm", table), hand = Make("hand", arm);
  arm->SetLocalEulerAngles({0, 0, 40});
  arm->SetLocalScale({1, 1, -1});
  hand->SetLocalEulerAngles({10, 20, 30});
  auto look = [&](Vector3 point) { return hand->GetLocalToWorldMatrix().MultiplyPoint3x4(point); };
  const Vector3 place = hand->GetPosition(), corner = look({1, 2, 3});
  // Position, rotation and scale read separately must together give the same point as the matrix,
  // mirrored or not.
  EXPECT_CLOSE(place + hand->GetRotation() * (hand->GetLossyScale() * Vector3{1, 2, 3}) - corner, 0, 0, 0);
  hand->SetParent(nullptr);
  EXPECT_CLOSE(look({1, 2, 3}) - corner, 0, 0, 0);
  hand->SetParent(arm);
  EXPECT_CLOSE(look({1, 2, 3}) - corner, 0, 0, 0);
  hand->LookAt(place + Vector3{3, 4, 0});
  // Multiplying by the scale's own sign keeps the point in front when z is mirrored. The offset
  // (3, 4, 0) has length 5, hence 0.6 and 0.8.
  EXPECT_CLOSE((look({0, 0, hand->GetLossyScale().z}) - place).Normalized(), 0.6f, 0.8f, 0);
}

TEST_F(TransformTest, KeepsTheOrderOfItsChildren) {
  auto order = [&] {
    std::string names;
    for (int i = 0; i < table->GetChildCount(); ++i) names += table->GetChild(i)->GetName();
    return names;
  };
  auto a = Make("a", table), b = Make("b", table), c = Make("c", table), d = Make("d", table);
  DestroyImmediate(b->GetSceneObject());
  EXPECT_EQ(d->GetSiblingIndex(), 2);
  d->SetAsFirstSibling();
  a->SetAsLastSibling();
  // From a, c, d, moving d to the front gives d, a, c, and a to the end gives d, c, a.
  EXPECT_EQ(order(), "dca");
  d->SetSiblingIndex(1);
  EXPECT_EQ(order(), "cda");
  EXPECT_THROW(table->GetChild(3), ArgumentOutOfRangeException);
}

class OtherTransform : public Transform {
  RT_LOCAL_OBJECT(OtherTransform, Transform)
};

// Asks where it is while its copy has no parent yet.
class Curious : public Behaviour, public ISaveCallbacks {
  RT_LOCAL_OBJECT(Curious, Behaviour, ISaveCallbacks)
  void BeforeSave() override {}
  void AfterLoad() override { GetTransform()->GetLocalToWorldMatrix(); }
};

TEST_F(TransformTest, NeverAnswersWithAnOldPlace) {
  auto cup = Make("cup", table), spoon = Make("spoon", cup);
  // This read matters: whatever it leaves stored has to be outdated by a move two levels up.
  EXPECT_CLOSE(spoon->GetPosition(), 10, 0, 0);
  table->SetPosition({20, 0, 0});
  EXPECT_CLOSE(spoon->GetPosition(), 20, 0, 0);
  // Another transform class on the object in between must not cut the spoon off from the table's
  // moves.
  cup->GetSceneObject()->AddComponent<OtherTransform>();
  table->SetPosition({30, 0, 0});
  EXPECT_CLOSE(spoon->GetPosition(), 30, 0, 0);

  auto original = New<SceneObject>("plate");
  original->AddComponent<Curious>();
  auto copy = Copy(original, table);
  ASSERT_TRUE(copy->GetComponent<Curious>());
  // The copy was asked for its matrix before it had a parent, and that answer must not outlive the
  // attachment.
  EXPECT_CLOSE(copy->GetTransform()->GetPosition(), 30, 0, 0);
}

}  // namespace
}  // namespace scene_tests
