/*
 * Checks how a serializer queues, merges and runs work on a small tree of rooms, and what is left
 * behind when that work fails. The fixture builds the tree and attaches a store that keeps its
 * records in memory; a test then changes a room or calls the store, lets queued jobs run, and
 * compares record paths, counters or error texts. The fixture serves two stores: one whose
 * failures reach the caller, and one that swallows them and restores its records, so that dirty
 * flags and open contexts can be checked after a fault.
 */
#include "saving/keelmoor/tests/Room.h"
#include "tests/support/LogCapture.h"

namespace Keelmoor::Test {
namespace {

// The kind of a segment decides how it joins the path: a property follows a dot and an item a
// slash, as in "hall.Rooms/Annex".
constexpr auto kProperty = PathBuilder::Type::Property, kItem = PathBuilder::Type::Collection;

// Like the world's store, it reports failures instead of throwing, and keeps an action whole or not at all.
class Transactional : public MemoryStore {
  RT_LOCAL_OBJECT(Transactional, MemoryStore)
  using MemoryStore::ReturnContext;
  rt::Action<SerializeContext&> onError;
  bool failsToBegin = false, failsToCommit = false;
  // Contexts handed out and not yet returned. A forgotten return leaves it above 0, a double one
  // below.
  int open = 0;

 private:
  // Counts and takes the snapshot before it may throw, because a context that failed to begin is
  // returned as well: OnReturnContext then subtracts it and puts back _before, which would
  // otherwise stem from an earlier action.
  void OnGetContext(SerializeContext&, bool) override {
    ++open;
    _before = records;
    if (failsToBegin) throw rt::IOException("There is no container.");
  }
  // Restores the records before throwing, so a failed commit leaves the same state as a failed
  // write.
  void OnReturnContext(SerializeContext& ctx) override {
    --open;
    if (ctx.GetHasFailed() || failsToCommit) records = _before;
    if (failsToCommit) throw rt::IOException("The commit failed.");
  }
  void OnSaveObjectFailed(SerializeContext& ctx, std::exception_ptr) override {
    if (onError) onError(ctx);
  }

  Records _before;
};

template <class Store>
struct Fixture : testing::Test {
  Fixture() {
    hall->SetKmId("hall");
    hall->SetName("great");
    hall->SetAnnex(annex);
    hall->SetSerializer(store);
  }
  // Runs what is still queued while the store and the rooms exist; members are destroyed after
  // this body.
  ~Fixture() override { store->RunJobs(); }
  Texts GetPaths() {
    Texts paths;
    for (auto& [path, text] : store->records) paths.push_back(path);
    return paths;
  }

  // Declared first, so it is built before the store and the rooms and destroyed after them.
  rt::TestLoop loop;
  rt::Ref<Store> store = rt::New<Store>();
  rt::Ref<Room> hall = rt::New<Room>(), annex = rt::New<Room>();
};
using Serializers = Fixture<MemoryStore>;
using SwallowedFailures = Fixture<Transactional>;

TEST_F(Serializers, ThreeEqualSavesWriteTheLatestStateOnce) {
  store->Queue();
  // The three saves merge into one, which must write the size as it is when the job runs, 3, and
  // not the 1 of the first request.
  for (int size : {1, 2, 3}) annex->SetSize(size);
  EXPECT_EQ(store->actions, 0);
  store->FreshActionSync(hall, [&](SerializeContext& ctx) {
    EXPECT_EQ(store->ReadObject<rt::Ref<Room>>(ctx, "Annex", kProperty)->GetSize(), 3);
  });
  EXPECT_EQ(annex->timesWritten, 1);
}

TEST_F(Serializers, UnlikeWorkIsKeptAndKeepsItsOrder) {
  store->FreshSaveSync(hall);
  store->Queue();
  store->FreshDeleteAllByPolicy(hall);
  store->FreshSaveByPolicy(annex);
  KmHelper::TryUpdateOrder(annex, 3);
  KmHelper::TryUpdateOrder(annex, 4);
  // The step from B to C comes twice, with C to B between. Merging must not break the chain that
  // carries the record from "hall.Annex" to "hall.D", nor lose the order 4 on the way.
  for (auto id : {"B", "C", "B", "C", "D"}) annex->SetKmId(id);
  store->FreshDeleteByPolicy(hall);
  store->RunJobs();
  ASSERT_EQ(GetPaths(), Texts{"hall.D"});
  EXPECT_TRUE(store->records["hall.D"].ends_with("@4"));

  // The third name equals the first. If it were merged into the first one's place, "b" would be
  // written last.
  for (auto name : {"a", "b", "a"}) hall->SetName(name);
  store->FreshActionSync(hall, [&](SerializeContext& ctx) {
    EXPECT_EQ(store->ReadObject<std::optional<std::string>>(ctx, "Name", kProperty), "a");
  });
  store->FreshSaveSync(hall);
  hall->SetKmId("house");
  store->RunJobs();
  EXPECT_TRUE(store->records.contains("house") && !store->records.contains("hall"));
}

TEST_F(Serializers, StoresThatShareAQueueShareNoWork) {
  auto other = rt::New<MemoryStore>(store->GetAsyncIO());
  // Object, segment and value are the same for both stores, so work merged across the shared queue
  // would leave 1 record instead of 2.
  for (auto& each : {store, other}) each->FreshSaveAsync(hall, "Size", 5, kProperty).Forget();
  store->RunJobs();
  EXPECT_EQ(store->records.size() + other->records.size(), 2u);
}

TEST_F(Serializers, ActionsMergeOnlyByDelegateOrHashCoder) {
  store->Queue();
  std::string ran;
  // Each call wraps a new lambda, so two notes with the same mark are different delegates, while
  // copies of `same` are equal.
  auto note = [&](char mark) { return Serializer::Work([&ran, mark](SerializeContext&) { ran += mark; }); };
  Serializer::Work same = note('s');
  for (auto& action : {note('a'), same, note('a'), same}) store->FreshActionByPolicy(hall, action);
  store->FreshActionByPolicy(hall, 1, note('x'), nullptr);
  store->FreshActionByPolicy(hall, 2, note('y'), nullptr);
  store->FreshActionByPolicy(hall, 1, note('z'), nullptr);
  store->RunJobs();
  // Of equal work the later request stays: the first 's' is dropped, which gives "aas", and under
  // hash code 1 'z' displaces 'x' and runs after 'y', which gives "yz".
  EXPECT_EQ(ran, "aasyz");
}

TEST_F(Serializers, OperationsInAContextAddressTheirSegment) {
  auto has = store->FreshHasAsync(annex);
  store->FreshActionSync(hall, [&](SerializeContext& ctx) {
    Serializer& serializer = *store;
    serializer.Save(hall, ctx, "Zero", 0, kProperty);
    serializer.Save(annex, ctx, kProperty);
    EXPECT_TRUE(serializer.Has(annex, ctx));
    serializer.Delete(annex, ctx, kProperty);
    EXPECT_FALSE(serializer.Has(annex, ctx) || serializer.HasCollection(ctx, "Rooms"));
    {
      // The pushed segment lasts until the inner block ends; the check of the path below fails if
      // it is not taken off again.
      auto rooms = ctx.Path->UsePush("Rooms", kProperty);
      serializer.Save(annex, ctx, kItem);
      serializer.UpdateOrder(annex, ctx, 2);
    }
    EXPECT_TRUE(serializer.HasCollection(ctx, "Rooms"));
    EXPECT_EQ(ctx.Path->AsSpan(), "hall");
  });
  EXPECT_FALSE(has.GetResult());
  EXPECT_EQ(GetPaths(), (Texts{"hall.Rooms/Annex", "hall.Zero"}));
  EXPECT_TRUE(store->records["hall.Rooms/Annex"].ends_with("@2"));

  store->FreshSaveSync(hall);
  EXPECT_TRUE(store->FreshHas(annex));
  store->FreshDeleteSync(annex);
  EXPECT_FALSE(store->FreshHas(annex)) << "the parent's record does not count";
}

TEST_F(Serializers, FailuresSayWhatWentWrongAndFreeTheLock) {
  auto nameless = rt::New<Room>(), stray = rt::New<Room>();
  nameless->SetParent(annex);
  auto nested = [&](SerializeContext&) { store->FreshHas(hall); };
  // The texts are compared whole, so spelling and spacing count: OnDeleteAllFailed has one space
  // before its path, the others have two.
  const std::string null = "ArgumentNullException: ", failed = "KeelmoorSerializeException: serializatin failed on: ";
  std::pair<std::string, std::function<void()>> calls[] = {
      {null + "data", [&] { store->FreshSaveSync(rt::Ref<Room>()); }},
      {null + "data", [&] { store->FreshSaveAsync(nullptr, "Size", 1, kProperty).GetResult(); }},
      {null + "data", [&] { store->FreshHas(nameless); }},
      {null + "savable", [&] { store->FreshDeleteAllAsync(nullptr).GetResult(); }},
      {null + "segment", [&] { store->FreshSaveAsync(hall, "", 1, kProperty).GetResult(); }},
      {null + "kmid", [&] { store->FreshReadAsync<Room>("").GetResult(); }},
      {null + "path is empty", [&] { store->FreshActionSync(nullptr, nested); }},
      {null + "The child object of hall.Annex has a empty KmId", [&] { store->FreshDeleteSync(nameless); }},
      {"ArgumentException: KmId", [&] { store->FreshSaveSync(stray); }},
      {"NullReferenceException: KmId", [&] { KmHelper::SetChild(hall, stray); }},
      {failed + "OnSaveObjectFailed, at path:  hall.Annex", [&] { store->FreshSaveSync(annex); }},
      {failed + "OnDeleteFailed, at path:  hall.Annex", [&] { store->FreshDeleteSync(annex); }},
      {failed + "OnDeleteAllFailed, at path: hall.Annex", [&] { store->FreshDeleteAllSync(annex); }},
      {failed + "OnUpdateIdFailed, at path:  hall", [&] { store->FreshUpdateIdSync(annex, "Old"); }},
      {failed + "OnUpdateOrderFailed, at path:  hall.Annex", [&] { store->FreshUpdateOrderSync(annex, 1); }},
      {failed + "DefaultOnActionFailed, at path:  hall", [&] { store->FreshActionSync(hall, nested); }},
      {"InvalidOperationException: path builder is already in use!",
       [&] {
         // The default handler wraps the error, while this one rethrows it and so shows the cause:
         // `nested` calls the store again while its path is in use.
         store->FreshActionSync(hall, nested,
                                [](SerializeContext&, std::exception_ptr e) { std::rethrow_exception(e); });
       }},
      {"IOException: The disk is full.", [&] { store->FreshHas(hall); }},
  };
  store->failsAt = "";
  for (auto& [expected, call] : calls) EXPECT_EQ(FailureOf(call), expected);

  auto queued = store->FreshSaveAsync(hall);
  rt::LogCapture log;
  // No exception leaves this call, so its failure is looked for in the log; that of the
  // asynchronous save comes out of GetResult.
  store->FreshSaveByPolicy(hall);
  EXPECT_TRUE(log.Contains("OnSaveObjectFailed"));
  EXPECT_THROW(queued.GetResult(), KeelmoorSerializeException);
  store->failsAt.reset();
  store->FreshSaveSync(hall);
  EXPECT_EQ(GetPaths(), (Texts{"hall", "hall.Annex", "hall.Name"}));
}

TEST_F(Serializers, NewDataGetsAnIdFromTheGenerator) {
  std::string first = store->CreateData<Room>()->GetKmId(), second = store->CreateData<Room>()->GetKmId();
  EXPECT_EQ(first.size(), 8u);
  // The cast keeps the difference right when the id wraps: from FF000000 to 0000002B is still
  // 0x0100002B.
  EXPECT_EQ(static_cast<uint32_t>(std::stoul(second, nullptr, 16) - std::stoul(first, nullptr, 16)), 0x0100002Bu);
}

TEST_F(SwallowedFailures, LeaveAllThatTheActionWroteDirty) {
  auto shelf = rt::New<Room>();
  hall->SetShelf(shelf);
  shelf->SetName("low");
  std::function<void()> faults[] = {[&] { store->failsAt = "hall.Shelf.Name"; }, [&] { store->failsAt = "hall.Name"; },
                                    [&] { store->failsToCommit = true; }, [&] { store->failsToBegin = true; }};
  for (auto& fault : faults) {
    store->records.clear();
    annex->SetDirty(true, false);
    fault();
    FailureOf([&] { store->FreshSaveSync(hall); });
    EXPECT_TRUE(hall->GetIsDirty() && annex->GetIsDirty());
    EXPECT_EQ(GetPaths(), Texts{});

    store->failsAt.reset();
    store->failsToBegin = store->failsToCommit = false;
    store->FreshSaveSync(hall);
    EXPECT_FALSE(hall->GetIsDirty() || annex->GetIsDirty());
    EXPECT_EQ(store->open, 0);
  }
}

TEST_F(SwallowedFailures, AHookMayGiveTheContextBackAndSaveAnew) {
  for (bool queued : {false, true}) {
    store->failsAt = "hall.Name";
    store->onError = [&](SerializeContext& ctx) {
      // This comes first, because a new save would otherwise find the path still in use by the
      // failed action.
      store->ReturnContext(ctx);
      store->failsAt.reset();
      // From here on `written` holds the new save alone, so a failed action that carried on would
      // show up as extra paths.
      store->written.clear();
      store->FreshSaveSync(hall);
    };
    queued ? store->FreshSaveAsync(hall).Forget() : store->FreshSaveSync(hall);
    store->RunJobs();
    EXPECT_EQ(store->written, (Texts{"hall", "hall.Name", "hall.Annex"})) << "the failed action writes no more";
    EXPECT_EQ(GetPaths(), (Texts{"hall", "hall.Annex", "hall.Name"}));
    EXPECT_EQ(store->open, 0);
  }
}

}  // namespace
}  // namespace Keelmoor::Test
