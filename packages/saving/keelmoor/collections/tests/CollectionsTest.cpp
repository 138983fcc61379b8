/*
 * Puts observable lists, arrays and dictionaries through changes, saves, reloads and failures, and
 * compares what a test store then holds with literal paths and texts. Most tests hang a collection
 * under a root record; owned with true, it has records of its own below its owner, such as
 * root.Apart/0, while one owned with false shows no path of its own. Three things are watched: the
 * store's records, the paths handed over by TakeWritten since its last call, and the count of
 * actions. Failures are switched on and off through the store, by path with failsAt or for a whole
 * commit with failsToCommit, so the order of switch and change decides what a test proves.
 */
#include <fmt/format.h>

#include <climits>
#include <cmath>

#include "saving/keelmoor/collections/tests/Tree.h"
#include "saving/stowbin-hybrid/StowbinSerializer.h"
#include "tests/support/LogCapture.h"

namespace Keelmoor::Test {
namespace {

using Nodes = ObservableListSavable<rt::Ref<Node>>;
using OrderedNodes = ObservableListSavable<rt::Ref<OrderedNode>>;
using Numbers = ObservableList<int>;
using Table = ObservableDictionary<std::string, int>;

// The nodes hold 1, 2 and 3, so the text of a record tells which of them wrote it.
struct Collections : testing::Test, Tree {
  void SaveRoot() { store->FreshSaveByPolicy(root); }
  Texts TakeWritten() { return store->TakeWritten(); }
  rt::Ref<Node> a = rt::New<Node>(1), b = rt::New<Node>(2), c = rt::New<Node>(3);
};

TEST_F(Collections, OneChildOfTenThousandRewritesOneRecord) {
  Children& children = root->GetChildren();
  for (int key = 0; key < 10'000; ++key) children.Add(key, rt::New<Node>(key));
  ASSERT_EQ(TakeWritten().size(), 10'000u);
  // The copy lets the last check show that the other 9,999 records are untouched, which a count of
  // writes alone would not.
  Records expected = store->records;
  expected["root.Children/4711"] = "-1";
  store->actions = 0;

  children.Get(4711)->SetValue(-1);
  EXPECT_EQ(TakeWritten(), Texts{"root.Children/4711"});
  EXPECT_EQ(store->actions, 1);
  EXPECT_TRUE(store->records == expected);
}

TEST_F(Collections, AChangeClimbsToTheOwnerBeforeListenersHearIt) {
  auto list = rt::New<Nodes>("Items", ListOf<rt::Ref<Node>>({a}), false);
  Texts heard;
  list->AddPropertyChanged([&](rt::Ref<ISavable> sender, std::string_view name) {
    EXPECT_EQ(sender, list);
    heard.push_back(fmt::format("{} holds {}", name, list->GetCount()));
  });
  list->AddCollectionChanged([&](const Nodes::Info& change) {
    heard.push_back(fmt::format("action {} at {}", static_cast<int>(change.GetAction()), list->GetCount()));
    // The link to the list must stand while listeners run, for an item that comes as well as for
    // one that goes.
    for (auto& item : {change.GetOldItem(), change.GetNewItem()}) {
      if (item) EXPECT_EQ(item->GetKmParent(), list);
    }
  });
  list->Add(b);
  EXPECT_EQ(std::exchange(heard, {}), Texts{"action 0 at 2"}) << "outside a tree the owner is not told";

  // The new id does not alter the name that is reported: it stays Items, as given at construction.
  list->SetKmId("Other");
  KmHelper::SetChild(root, list);
  // RemoveAt gives the first two texts. The change of a is silent, as a has left, and that of b
  // gives the next two. Clear reverses the pair: the listener runs while the count is still 1, the
  // owner hears of it at 0.
  list->RemoveAt(0);
  a->SetValue(7);
  b->SetValue(7);
  list->Clear();
  b->SetValue(8);
  // The owner, who writes the list, must see it cleared; listeners still see what goes.
  EXPECT_EQ(heard, (Texts{"Items holds 1", "action 2 at 1", "Items holds 1", "action 1 at 1", "action 3 at 1",
                          "Items holds 0"}));
  EXPECT_FALSE(a->GetKmParent() || b->GetKmParent());
  // Leaving the list does not wipe the id that b got when it was added at index 1.
  EXPECT_EQ(b->GetKmId(), "1");
  EXPECT_EQ(store->actions, 0);
}

TEST_F(Collections, TheOwnersSaveWritesWhatIsDirty) {
  // The null takes up index 1 without having a record, so the paths go from 0 to 2.
  auto apart = root->Own<Nodes>("Apart", ListOf<rt::Ref<Node>>({a, nullptr, b}), true);
  auto inside = root->Own<Numbers>("Inside", ListOf<int>({1}), false);
  PathBuilder path;
  SerializeContext ctx;
  ctx.Path = &path.Push("root", PathBuilder::Type::Property);
  store->failsAt = "";
  EXPECT_THROW(apart->TrySave(nullptr, ctx), rt::IOException);
  // A save that throws must take back whatever it pushed on the path, or a later save with the
  // same context would write below the wrong place. The flag has to stay up too, since nothing was
  // stored.
  EXPECT_EQ(path.ToString(), "root");
  EXPECT_TRUE(apart->GetIsDirty());

  store->failsAt.reset();
  SaveRoot();
  EXPECT_EQ(TakeWritten(), (Texts{"root", "root.Apart/0", "root.Apart/2"}));
  EXPECT_FALSE(apart->GetIsDirty() || inside->GetIsDirty());
  // A removal that finds nothing must not make the list dirty, so the save after it writes the
  // root alone.
  EXPECT_FALSE(apart->Remove(c));
  SaveRoot();
  EXPECT_EQ(TakeWritten(), Texts{"root"});
  // Invalidate writes the list's records by itself, without a save of the root.
  apart->Invalidate(false);
  EXPECT_EQ(TakeWritten(), (Texts{"root.Apart/0", "root.Apart/2"}));

  // The owner c was not put below the root, so the save has to leave the list dirty, to be written
  // once c has a place.
  auto loose = c->Own<Numbers>("Loose", ListOf<int>({1}), true);
  loose->TrySave(nullptr, ctx);
  EXPECT_TRUE(loose->GetIsDirty());
}

TEST_F(Collections, ListItemsKeepTheirRecordsOverARemovalAndAReload) {
  auto list = root->Own<Nodes>("Items", ListOf<rt::Ref<Node>>({}), true);
  list->AddRange(ListOf<rt::Ref<Node>>({a, b}));
  list->RemoveAt(0);
  // Ids are not reused by position: c lands at index 1 but gets id 2, because b still has id 1.
  // With the index as its id, c would overwrite the record of b.
  list->Add(c);
  EXPECT_EQ(TakeWritten(), (Texts{"root.Items/0", "root.Items/1", "root.Items/2"}));
  EXPECT_EQ(store->records, (Records{{"root.Items/1", "2"}, {"root.Items/2", "3"}}));

  auto read = Read([&](auto& ctx) { return store->ReadList<rt::Ref<Node>>(ctx, "Items", true); });
  // A fresh root over the same store forgets all but the records, so the next id must follow from
  // the ids that were read. The list holds ids 1 and 2, and the new node gets 3.
  root = rt::New<Root>(store);
  list = root->Own<Nodes>("Items", read, true);
  list->Get(0)->SetValue(20);
  list->Add(rt::New<Node>(4));
  list->RemoveAt(1);
  EXPECT_EQ(store->records, (Records{{"root.Items/1", "20"}, {"root.Items/3", "4"}}));
}

TEST_F(Collections, WhatASwallowedFailureLostGoesWithTheNextSaveOfTheRoot) {
  root->GetChildren().Add(1, a);
  a->GetChildren().Add(2, b);
  SaveRoot();
  store->swallowsErrors = true;
  store->failsAt = "root.Children/1.Children/2";
  b->SetValue(9);
  SaveRoot();
  // The flag is all that remains of a swallowed failure; were it cleared, the save below would
  // pass over the lost 9.
  EXPECT_TRUE(a->GetChildren().GetIsDirty());
  store->failsAt.reset();
  SaveRoot();
  EXPECT_EQ(store->records["root.Children/1.Children/2"], "9");
  EXPECT_FALSE(a->GetChildren().GetIsDirty());
}

TEST_F(Collections, TheNextChangeMakesUpForAFailedShiftAndWhatCannotBeStoredHoldsNothingUp) {
  rt::LogCapture log;
  auto first = rt::New<OrderedNode>(1), second = rt::New<OrderedNode>(2);
  auto list = root->Own<OrderedNodes>("Items", ListOf<rt::Ref<OrderedNode>>({first, second}), true);
  SaveRoot();
  // The insertion moves both older items up by one, but none of it reaches the store, which still
  // has 1@0 and 2@1.
  store->failsToCommit = [] { return true; };
  list->Insert(0, rt::New<OrderedNode>(3));
  store->failsToCommit = nullptr;
  // The change of one item must now bring three records: the new 3@0, its own 10@1 and the shifted
  // 2@2.
  first->SetValue(10);
  EXPECT_EQ(store->records,
            (Records{{"root", "0"}, {"root.Items/0", "3@0"}, {"root.Items/1", "10@1"}, {"root.Items/2", "2@2"}}));

  store->failsAt = "root.Children/7";
  root->GetChildren().Add(7, a);
  // The item whose write failed is gone again, so nothing is left to make up for at that path. Key
  // 8 and the full save must pass although failsAt is still set.
  root->GetChildren().Remove(7);
  root->GetChildren().Add(8, b);
  EXPECT_EQ(store->records["root.Children/8"], "2");
  EXPECT_NO_THROW(store->FreshSaveSync(root));
}

TEST_F(Collections, ItemsStoredUnderOtherIdsAreNotWrittenOverEachOther) {
  // The orders put 8 before 7, so by index the 8 belongs under id 0, where the 7 is stored.
  // Writing the changed item alone would destroy the 7; it has to move to id 1 along with it, and
  // record 5 has to go.
  store->records = {{"root.Items/0", "7@1"}, {"root.Items/5", "8@0"}};
  auto read = Read([&](auto& ctx) { return store->ReadList<rt::Ref<OrderedNode>>(ctx, "Items", true); });
  root->Own<OrderedNodes>("Items", read, true)->Get(0)->SetValue(80);
  EXPECT_EQ(store->records, (Records{{"root.Items/0", "80@0"}, {"root.Items/1", "7@1"}}));
}

// The references are taken by value, so that the coroutine's frame keeps the nodes alive while it
// waits.
rt::Task<> SetAfter(rt::Task<> save, rt::Ref<Node> owner, rt::Ref<Node> child) {
  co_await save;
  owner->GetChildren().Set(1, child);
}

TEST_F(Collections, ACallerThatAWriteResumesHasTheLastWord) {
  root->GetChildren().Add(1, a);
  auto caller = SetAfter(store->FreshSaveAsync(root), root, b);
  // The coroutine has run to its end when this returns, and the removal must not delete what it
  // set under the same key: the record ends as the 2 of b.
  root->GetChildren().Remove(1);
  ASSERT_TRUE(caller.IsCompleted());
  EXPECT_EQ(store->records, (Records{{"root", "0"}, {"root.Children/1", "2"}}));
}

TEST_F(Collections, ASwapLetsGoOfWhatWasTakenFromTheSourceDirectly) {
  Children& children = root->GetChildren();
  children.Add(1, a);
  // The edit bypasses the collection, which still watches a. Swapping in the very same source must
  // nevertheless start afresh: a is let go, its record removed, and b linked under key 2.
  children.RetrieveSource()->items = {{2, b}};
  children.SwapSource(children.RetrieveSource());
  a->SetValue(9);
  EXPECT_EQ(store->records, (Records{{"root.Children/2", "2"}}));
}

TEST_F(Collections, KeysWithSeparatorsTouchNoOtherRecord) {
  using Named = ObservableDictionarySavable<std::string, rt::Ref<Node>>;
  auto named = root->Own<Named>("Named", rt::New<Named::Source>(), true);
  named->Add("a", a);
  a->GetChildren().Add(1, b);
  // Joined without care, this key gives the path that child 1 of item a has. Both must read back
  // apart, b as 2 and c as 3, and removing a with what is below it must spare c.
  named->Add("a.Children/1", c);
  auto read = [&] {
    return Read([&](auto& ctx) { return store->ReadDict<std::string, rt::Ref<Node>>(ctx, "Named", true); });
  };
  EXPECT_EQ(read()->items.at("a")->GetChildren().Get(1)->GetValue(), 2);
  named->Remove("a");
  EXPECT_EQ(read()->items.at("a.Children/1")->GetValue(), 3);
}

TEST_F(Collections, ItemsAreReadToTheirPlacesButNotToAbsurdOnes) {
  store->records = {{"root.Items/10", "7"}, {"root.Items/2", "8"}};
  auto array = Read([&](auto& ctx) { return store->ReadArray<rt::Ref<Node>>(ctx, "Items", true); });
  // The highest index decides the length, so 10 makes 11 places, and the gaps stay empty.
  ASSERT_EQ(array->items.size(), 11u);
  EXPECT_EQ(array->items[2]->GetValue(), 8);
  // An order is a place in the list, so a negative one is refused, and so is the largest 32-bit
  // int, which would ask for a list of more than two billion places.
  for (auto damaged : {"7@-1", "7@2147483647"}) {
    store->records["root.Items/10"] = damaged;
    EXPECT_THROW(Read([&](auto& ctx) { return store->ReadList<rt::Ref<OrderedNode>>(ctx, "Items", true); }),
                 DamagedSaveException);
  }
}

TEST_F(Collections, AChildMovesWithAllBelowItInEitherOrder) {
  Children& from = root->GetChildren();
  auto to = root->Own<Nodes>("To", ListOf<rt::Ref<Node>>({}), true);
  from.Add(5, a);
  a->GetChildren().Add(1, b);
  b->GetChildren().Add(2, c);
  SaveRoot();
  // The root's own record is no part of the comparison.
  store->records.erase("root");
  Records before = store->records;

  // For a moment a is in both collections. The removal that follows must delete the old records of
  // a, b and c without cutting a off from its new parent, or the 9 would not be stored.
  to->Add(a);
  from.Remove(5);
  a->SetValue(9);
  EXPECT_EQ(store->records,
            (Records{{"root.To/0", "9"}, {"root.To/0.Children/1", "2"}, {"root.To/0.Children/1.Children/2", "3"}}));
  a->SetValue(1);
  // Here the removal comes first, so the records of the whole branch are gone and must be written
  // anew from the nodes.
  to->Remove(a);
  from.Add(5, a);
  EXPECT_EQ(store->records, before);
}

TEST_F(Collections, AQueuedSaveDoesNotReadTheLiveSource) {
  store->Queue();
  auto list = root->Own<Numbers>("List", ListOf<int>({}), true);
  auto table = root->Own<ObservableDictionary<int, int>>("Table", rt::New<Dictionary<int, int>>(), true);
  list->Add(1);
  table->Set(1, 2);
  // Clearing the sources directly stands for the main thread going on before the job runs. The job
  // must write the content from the time of the change, thus 1 and not an empty text.
  list->RetrieveSource()->items.clear();
  table->RetrieveSource()->items.clear();
  store->RunJobs();
  EXPECT_EQ(store->records, (Records{{"root.List", "1 "}, {"root.Table", "1 2 "}}));
}

TEST_F(Collections, SourcesHaveTheBinaryFormOfTheirItems) {
  using Stowbin::StowbinSerializer;
  auto list = ListOf<int>({1, 2});
  EXPECT_EQ(StowbinSerializer::Serialize(list), StowbinSerializer::Serialize(list->items));
  auto table = rt::New<Table::Source>(Table::Source::Items{{"b", 1}, {"a", 2}});
  auto bytes = StowbinSerializer::Serialize(table->items);
  // The bytes come from the bare items and are read as a source, so the wrapper adds nothing to
  // the format.
  EXPECT_TRUE(StowbinSerializer::Deserialize<rt::Ref<Table::Source>>(bytes)->items == table->items);
}

TEST_F(Collections, WrongCallsChangeNothing) {
  auto list = rt::New<Numbers>("List", ListOf<int>({1, 2}), false);
  auto array = rt::New<ObservableArray<int>>("Array", ListOf<int>({1}), false);
  auto table = rt::New<Table>("Table", rt::New<Table::Source>(Table::Source::Items{{"a", 1}}), false);
  rt::Ref<ObservableCollection> all[] = {list, array, table};
  // The flags are lowered first, so that one raised later shows a refused call that left a mark.
  for (auto& collection : all) collection->SetDirty(false, false);
  int target[2];
  // The list has two items, so 2 is the first bad index for Get, but Insert may still append there
  // and fails from 3 on. INT_MAX as a count checks that start plus count is not computed in a way
  // that wraps round.
  std::pair<const char*, std::function<void()>> calls[] = {
      {"ArgumentOutOfRangeException", [&] { list->Get(2); }},
      {"ArgumentOutOfRangeException", [&] { list->Set(-1, 0); }},
      {"ArgumentOutOfRangeException", [&] { list->Insert(3, 0); }},
      {"ArgumentOutOfRangeException", [&] { list->RemoveAt(2); }},
      {"ArgumentOutOfRangeException", [&] { list->Move(0, 2); }},
      {"ArgumentOutOfRangeException", [&] { list->RemoveRange(-1, 1); }},
      {"ArgumentException", [&] { list->RemoveRange(1, INT_MAX); }},
      {"OverflowException", [&] { list->RemoveRange(0, -1); }},
      {"ArgumentNullException", [&] { list->AddRange(nullptr); }},
      {"ArgumentException", [&] { list->CopyTo(target, 1); }},
      {"IndexOutOfRangeException", [&] { array->Set(1, 0); }},
      {"KeyNotFoundException", [&] { table->Get("b"); }},
      {"ArgumentException", [&] { table->Add("a", 2); }},
      {"ArgumentNullException", [] { rt::New<Numbers>("", nullptr, false); }},
      {"NullReferenceException", [] { rt::New<Numbers>("None", nullptr, false)->Clear(); }},
      {"NullReferenceException", [] { rt::New<Table>("None", nullptr, false)->Invalidate(false); }},
  };
  for (auto& [expected, call] : calls) {
    try {
      call();
      ADD_FAILURE() << "no " << expected;
    } catch (const rt::Exception& error) {
      // The exact type name is compared, so a derived exception does not pass for its base.
      EXPECT_EQ(error.GetTypeName(), expected);
    }
  }
  // Removing a pair needs the value to match as well: the key exists, but with 1.
  EXPECT_FALSE(table->Remove(Table::Pair("a", 2)));
  for (auto& collection : all) EXPECT_FALSE(collection->GetIsDirty()) << collection->GetKmId();
  list->CopyTo(target, 0);
  EXPECT_EQ(std::vector(target, target + 2), (std::vector{1, 2}));
  EXPECT_TRUE(table->Remove(Table::Pair("a", 1)));
}

TEST_F(Collections, KeysNeedAConverterThatGivesAnId) {
  try {
    // The null source is accepted elsewhere, so it is the key type that is refused, and already at
    // construction.
    rt::New<ObservableDictionary<int64_t, int>>("Table", nullptr, false);
    ADD_FAILURE();
  } catch (const rt::NotSupportedException& error) {
    EXPECT_EQ(error.GetMessage(), fmt::format("不支持的字典Key类型:{}，请先在KmIdConverter中注册此种类型的Converter",
                                              rt::TypeOf<int64_t>().GetFullName()));
  }
  using Named = ObservableDictionarySavable<std::string, rt::Ref<Node>>;
  EXPECT_THROW(root->Own<Named>("Named", rt::New<Named::Source>(), true)->Set("", a), rt::NullReferenceException);
  EXPECT_EQ(store->actions, 0);
}

TEST_F(Collections, ValuesOfAnyKindAreHeldAndOnlyRecordsLinked) {
  using Anything = ObservableDictionary<std::string, rt::Box>;
  auto table = root->Own<Anything>("Other", rt::New<Anything::Source>(), false);
  table->Set("number", 5);
  table->Set("record", a);
  EXPECT_EQ(a->GetKmId(), "record");
  // The first argument clears the root itself, the second marks what is below it, through a
  // dictionary of mixed values.
  root->SetDirty(false, true);
  EXPECT_TRUE(a->GetIsDirty());
  a->SetValue(2);
  EXPECT_TRUE(root->GetIsDirty());
  table->Set("record", nullptr);
  EXPECT_FALSE(a->GetKmParent());

  auto flags = rt::New<ObservableDictionary<int, bool>>("Flags", rt::New<Dictionary<int, bool>>(), false);
  flags->Set(1, true);
  flags->Invalidate(false);
  EXPECT_TRUE(flags->Contains({1, true}));
  // NaN is unequal to itself under ==, so the search has to use the collection's own equality to
  // find it.
  EXPECT_TRUE(rt::New<ObservableList<float>>("Floats", ListOf<float>({NAN}), false)->Remove(NAN));
}

TEST_F(Collections, LoopsNoticeChangesExceptOverArrays) {
  auto list = rt::New<Numbers>("List", ListOf<int>({1, 2}), false);
  // The first item is added before the next step throws, so the list holds 1, 2, 1 from here on.
  EXPECT_THROW(for (int item : *list) list->Add(item), rt::InvalidOperationException);
  std::vector<int> seen;
  for (int item : *list) {
    // The loop keeps the old source, and the additions go to the new one, so the loop notices no
    // change and sees 1, 2, 1.
    list->SwapSource(ListOf<int>({}));
    list->Add(seen.emplace_back(item));
  }
  auto array = rt::New<ObservableArray<int>>("Array", ListOf<int>({4, 0}), false);
  // An array loop reads the live places: the first step sees 4 and stores 5, which the second step
  // then sees.
  for (int item : *array) array->Set(1, seen.emplace_back(item) + 1);
  EXPECT_EQ(seen, (std::vector{1, 2, 1, 4, 5}));

  auto table = rt::New<Table>("Table", rt::New<Table::Source>(), false);
  auto keys = table->GetKeys();
  table->Add({"a", 1});
  // The keys were fetched before the item was added, yet show it. Removing the missing key absent
  // is no change, so the loop ends normally; the next one removes a itself and fails at its
  // following step.
  for (std::string key : keys) table->Remove(key + "bsent");
  EXPECT_THROW(for (std::string key : keys) table->Remove(key), rt::InvalidOperationException);
}

TEST_F(Collections, AListenerMayThrowOrDropTheCollection) {
  auto list = rt::New<Nodes>("Items", ListOf<rt::Ref<Node>>({a, b}), false);
  CollectionChanged<rt::Ref<Node>> fail = [](const Nodes::Info&) { throw rt::TimeoutException(); };
  list->AddCollectionChanged(fail);
  EXPECT_THROW(list->Add(c), rt::TimeoutException);
  // Linking comes before the report, so a listener that throws cannot leave an item in the list
  // without its parent.
  EXPECT_EQ(c->GetKmParent(), list);
  list->RemoveCollectionChanged(fail);

  // This drops the test's reference in the middle of Move, which must still finish on a living
  // object. The list then has to let go of its items, so that a later change of a does not reach a
  // dead parent.
  list->AddCollectionChanged([&](const Nodes::Info&) { list = nullptr; });
  list.Get()->Move(0, 1);
  EXPECT_FALSE(a->GetKmParent());
  a->SetValue(5);
}

}  // namespace
}  // namespace Keelmoor::Test
