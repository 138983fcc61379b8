/*
 * Checks small helpers of the simulated world: text comparison, the search for entities among
 * children, layers set down a chain of objects, and waiting for copies. The tests pass nothing on
 * to one another. Those that make scene objects reset the scene manager as their last step, since
 * it is reached statically and could carry them over.
 */
#include "world/simworld/Utilities.h"

#include <unordered_set>

#include "engine/scene/SceneManager.h"
#include "tests/support/TestLoop.h"
#include "world/simworld/SimWorldUtil.h"
#include "world/simworld/entity/SWEntity.h"

namespace Kestrum::Nimbo::SimWorld {
namespace {

using rt::New;
using rt::Ref;

TEST(SimWorldUtilities, TextsAreComparedWithoutRegardToCase) {
  using Comparer = StringOrdinalIgnoreCaseComparer;
  // One type serves as both hash and equality, so texts that compare equal must also hash equal,
  // or the lookup of aPPLe would miss. Six entries go in and four stay.
  const std::unordered_set<RecordText, Comparer, Comparer> names = {"Apple", "APPLE", "Ärger",
                                                                    "ärger", "",      std::nullopt};
  EXPECT_EQ(names.size(), 4u);
  EXPECT_TRUE(names.contains("aPPLe"));
  EXPECT_FALSE(names.contains("apples"));
}

TEST(SimWorldUtilities, EntitiesAreFoundAmongAnObjectsChildren) {
  const rt::TestLoop loop;
  const auto pond = New<rt::SceneObject>("pond");
  const auto owner = pond->AddComponent<SWEntity>();
  auto add = [&](const char* name) {
    auto child = New<rt::SceneObject>(name);
    child->GetTransform()->SetParent(pond->GetTransform());
    return child;
  };
  const auto first = add("fish")->AddComponent<SWEntity>();
  add("stone");
  // This refers to the pond's own entity. The expected list holds neither it nor the owner, just
  // the entities that sit on children, in the order the children were added.
  add("rim")->AddComponent<SWEntityRef>()->refEntity = owner;
  const auto second = add("frog")->AddComponent<SWEntity>();
  std::vector<Ref<SWEntity>> found;
  for (const Ref<SWEntity>& entity : TransformEntityEnumerable(pond->GetTransform())) found.push_back(entity);
  EXPECT_EQ(found, (std::vector{first, second}));
  // Once it has run out, an enumerator stays at its end until it is reset.
  TransformEntityEnumerator steps(pond->GetTransform());
  while (steps.MoveNext()) continue;
  EXPECT_FALSE(steps.MoveNext());
  steps.Reset();
  EXPECT_TRUE(steps.MoveNext());
  EXPECT_EQ(steps.GetCurrent(), first);
  rt::SceneManager::Reset();
}

TEST(SimWorldUtilities, LayersReachAsFarDownAsTheyAreTold) {
  // Each digit is the layer of one link, from the top down. Depth 0 changes the first link alone
  // and 1 its child too; -1 stops at the fourth link, just as 3 does.
  const std::pair<int, const char*> cases[] = {{0, "70000"}, {1, "77000"}, {3, "77770"}, {-1, "77770"}};
  for (const auto& [depth, expected] : cases) {
    std::vector<Ref<rt::SceneObject>> chain;
    for (int i = 0; i < 5; ++i) {
      chain.push_back(New<rt::SceneObject>("link"));
      if (i > 0) chain[i]->GetTransform()->SetParent(chain[i - 1]->GetTransform());
    }
    SimWorldUtil::TransformSetLayer(chain[0]->GetTransform(), 7, depth);
    std::string layers;
    for (const auto& object : chain) layers += std::to_string(object->GetLayer());
    EXPECT_EQ(layers, expected) << depth;
  }
  SimWorldUtil::TransformSetLayer(nullptr, 7, 1);
  rt::SceneManager::Reset();
}

TEST(SimWorldUtilities, CopiesThatAreBeingMadeCanBeAwaited) {
  rt::TestLoop loop;
  const auto fish = New<rt::SceneObject>("fish");
  const auto copies = loop.Run(AsyncInitializeOperationExtensions::GetAwaiter(rt::CopyAsync(fish)));
  ASSERT_EQ(copies.size(), 1u);
  EXPECT_EQ(copies[0]->GetName(), "fish");
  rt::SceneManager::Reset();
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld
