/*
 * Checks two promises of the text store: equal saves that are still waiting end as one write
 * holding the newest value, and an action begun inside another fails without leaving the lock
 * taken.
 */
#include "saving/keelmoor/collections/tests/Tree.h"

namespace Keelmoor::Test {

TEST(Serializer, EqualSavesWriteOnceAndAreReadBack) {
  Tree tree;
  tree.store->queues = true;
  // The owner, the name and the type stay the same while the value changes.
  for (int value : {1, 2, 3}) {
    tree.root->SetValue(value);
    KmHelper::TrySave(tree.root, "Value", value, rt::TypeOf<int>(), {}, {});
  }
  auto read = tree.store->FreshReadSync("root", Node::StaticType()).Get<rt::Ref<Node>>();
  EXPECT_EQ(tree.store->written.size(), 1u);
  EXPECT_EQ(read->GetValue(), 3);
  EXPECT_EQ(read->GetKmId(), "root");
  EXPECT_FALSE(read->GetIsDirty());
}

TEST(Serializer, ANestedActionFailsAndFreesTheLock) {
  Tree tree;
  auto save = [&] { tree.store->FreshSaveSync(tree.root, Root::StaticType()); };
  EXPECT_THROW(tree.store->FreshActionSync(tree.root, [&](SerializeContext&) { save(); }), KeelmoorSerializeException);
  EXPECT_NO_THROW(save());
}

}  // namespace Keelmoor::Test
