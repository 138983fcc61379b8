/*
 * Tests how a Holder loads or creates its room, stores later changes, calls back and makes
 * backups, both directly and through the queue. The holders of a test share one store, so a second
 * holder reads what an earlier one wrote. Notes in `heard` carry the number of records at that
 * moment, which shows whether a callback came before or after a write. Once Queue is called,
 * changes are stored only when jobs run, so tests step the loop before they look.
 */
#include "saving/keelmoor/tests/Room.h"

namespace Keelmoor::Test {
namespace {

struct Holders : testing::Test {
  // The body runs before the members are destroyed, so the queue ends while the store and the loop
  // still exist.
  ~Holders() override { store->GetAsyncIO()->Dispose(); }
  rt::Ref<Holder> MakeHolder() {
    auto holder = rt::New<Holder>("hall", store);
    // The two forms note different words, so a test can tell which one was called.
    holder->SetDataLoadedCallbacks([this] { Note("loaded"); }, [this] { return NoteAsync("loaded async"); });
    holder->SetDataSavedCallbacks([this] { Note("saved"); }, [this] { return NoteAsync("saved async"); });
    return holder;
  }
  void Note(std::string what) { heard.push_back(what + " " + std::to_string(store->records.size())); }
  rt::Task<> NoteAsync(std::string what) {
    Note(what);
    return rt::Task<>::Completed();
  }

  // Declared first and thus destroyed last, after the store that holds the frame queue.
  rt::TestLoop loop;
  rt::Ref<MemoryStore> store = rt::New<MemoryStore>(rt::New<FrameLoop::FrameLoopAsyncIOImpl>());
  Texts heard;
};

TEST_F(Holders, AChangeClimbsIsStoredAndANewHolderLoadsIt) {
  for (bool queued : {false, true}) {
    store->records.clear();
    if (queued) store->Queue();
    auto load = [&] {
      auto holder = MakeHolder();
      queued ? loop.Run(holder->LoadAsync({})) : holder->Load();
      // The local holder ends here, so the changes that follow are made through the room alone.
      return holder->GetData();
    };
    auto written = [&] {
      // In the queued round the saves wait for this step. Taking the list also empties it, so each
      // check sees the writes of one change.
      loop.Step();
      return store->TakeWritten();
    };
    rt::Ref<Room> hall = load();
    hall->SetShelf(rt::New<Room>());
    hall->GetShelf()->SetAnnex(rt::New<Room>());
    // Drops the writes that came from building the tree.
    written();
    hall->GetShelf()->GetAnnex()->SetSize(7);
    // The annex has a record of its own, so neither the shelf nor the hall is written again.
    EXPECT_EQ(written(), Texts{"hall.Shelf.Annex"});
    hall->SetName("great");
    EXPECT_EQ(written(), Texts{"hall.Name"});
    hall->GetShelf()->SetSize(3);
    // The shelf lies in the hall's body, so its new size rewrites "hall", and the separate records
    // below follow in the same save.
    EXPECT_EQ(written(), (Texts{"hall", "hall.Name", "hall.Shelf.Annex"}));
    EXPECT_FALSE(hall->GetIsDirty());

    rt::Ref<Room> again = load();
    EXPECT_FALSE(again->GetIsDirty());
    EXPECT_EQ(again->GetKmId(), "hall");
    EXPECT_EQ(again->GetName(), "great");
    EXPECT_EQ(again->GetShelf()->GetSize(), 3);
    EXPECT_EQ(again->GetShelf()->GetAnnex()->GetSize(), 7);
    again->GetShelf()->SetAnnex(nullptr);
    // The hall is written again because the shelf in its body changed, and the removed annex is no
    // longer among the writes.
    EXPECT_EQ(written(), (Texts{"hall", "hall.Name"}));
    EXPECT_FALSE(load()->GetShelf()->GetAnnex());
  }
}

TEST_F(Holders, OnlyANewRootIsSavedAndCallbacksKeepToTheirForm) {
  // A holder without data has nothing to write: its callback is heard with 0 records and no action
  // is counted.
  MakeHolder()->Save();
  MakeHolder()->Load();
  MakeHolder()->Load();
  // The first Load finds no record, reports the new root and then stores it, hence "loaded 0"
  // before "saved 1". The second finds that record and saves nothing.
  EXPECT_EQ(std::exchange(heard, {}), (Texts{"saved 0", "loaded 0", "saved 1", "loaded 1"}));
  EXPECT_EQ(store->actions, 3) << "two reads and a save; the generated id is not moved";
  store->records.clear();
  loop.Run(MakeHolder()->LoadAsync({}));
  loop.Run(MakeHolder()->LoadAsync({}));
  EXPECT_EQ(heard, (Texts{"loaded async 0", "saved async 1", "loaded async 1"}));
  EXPECT_EQ(FailureOf([&] { rt::New<Holder>("", store); }), "ArgumentNullException: id");
  EXPECT_EQ(FailureOf([&] { rt::New<Holder>("hall", nullptr); }), "ArgumentNullException: serializer");
}

TEST_F(Holders, AFailedOrCancelledLoadNeverWritesOverTheSave) {
  auto first = MakeHolder();
  first->Load();
  first->GetData()->SetSize(5);
  Records before = store->records;

  // Both wait for the same save, and cancelling one must not take the result from the other.
  auto patient = MakeHolder(), hasty = MakeHolder();
  auto source = rt::New<rt::CancelSource>();
  auto kept = patient->LoadAsync({}), cancelled = hasty->LoadAsync(source->GetToken());
  source->Cancel();
  EXPECT_THROW(cancelled.GetResult(), rt::OperationCanceledException);
  loop.Run(kept);
  EXPECT_EQ(patient->GetData()->GetSize(), 5);

  // The body at "hall" can still be read; the failure comes later, when the annex is read, so the
  // load breaks off halfway.
  store->failsAt = "hall.Annex";
  EXPECT_THROW(hasty->Load(), rt::IOException);
  EXPECT_THROW(loop.Run(hasty->LoadAsync({})), rt::IOException);
  // An error is not the same as a missing save: no new root may be made, since storing it would
  // replace the size of 5.
  EXPECT_FALSE(hasty->GetData());
  EXPECT_EQ(store->records, before);

  // A new root that is told to be loaded is stored, though nobody waits any more.
  store->failsAt.reset();
  store->records.clear();
  source = rt::New<rt::CancelSource>();
  hasty->SetDataLoadedCallbacks({}, [source] {
    // Cancels between the report of the new root and its save.
    source->Cancel();
    return rt::Task<>::Completed();
  });
  loop.Run(hasty->LoadAsync(source->GetToken()));
  EXPECT_TRUE(hasty->GetData() && !store->records.empty());
}

TEST_F(Holders, TwoFirstLoadsAtOnceMakeOneRoot) {
  auto holder = MakeHolder();
  // Begun but not finished when the direct Load below makes a root for the same id.
  auto pending = holder->LoadAsync({});
  rt::Ref<Room> first;
  holder->SetDataLoadedCallbacks(nullptr, [&] {
    // Notes the root that the asynchronous load reports, to be compared with the one the holder
    // keeps at the end.
    first = holder->GetData();
    return rt::Task<>::Completed();
  });
  holder->Load();
  loop.Run(pending);
  EXPECT_EQ(holder->GetData(), first);
  first->SetSize(5);
  // Reading the change back shows that the kept root is the one whose changes reach the store.
  EXPECT_EQ(store->FreshReadSync<Room>("hall")->GetSize(), 5);
}

class Backups : public rt::Object, public IBackupService {
  RT_LOCAL_OBJECT(Backups, IBackupService)
  explicit Backups(rt::Ref<MemoryStore> store) : _store(std::move(store)) {}
  void Backup() override {
    // Runs the waiting saves first, so that the copy contains them. In the asynchronous form this
    // happens inside a job of the same queue.
    _store->RunJobs();
    copy = _store->records;
  }
  rt::Task<> BackupAsync(rt::Ref<AsyncIO> asyncIO, rt::CancelToken token) override {
    auto job = rt::New<AsyncVoidJob>(AsyncJob::Key{this, "BackupAsync"}, rt::Action<>(this, &Backups::Backup), token);
    // The work copies the store's records and touches no room, so it needs no hold on the game's
    // state. Set before queueing, as the job may start afterwards.
    job->usesLiveState = false;
    asyncIO->QueueJob(job);
    co_await job;
  }
  Records copy;

 private:
  rt::Ref<MemoryStore> _store;
};

TEST_F(Holders, ABackupComesBehindTheWaitingSaves) {
  auto holder = MakeHolder();
  holder->Load();
  // Without a backup service both forms do nothing, and the task is complete at once.
  holder->Backup();
  EXPECT_TRUE(holder->BackupAsync({}).IsCompleted());
  auto backups = rt::New<Backups>(store);
  holder->SetBackupService(backups);
  // From here the change of name waits in the queue, so the copy has it only if the backup runs
  // behind that save.
  store->Queue();
  holder->GetData()->SetName("great");
  loop.Run(holder->BackupAsync({}));
  EXPECT_TRUE(backups->copy.contains("hall.Name"));
  backups->copy.clear();
  holder->Backup();
  EXPECT_EQ(backups->copy, store->records);
}

}  // namespace
}  // namespace Keelmoor::Test
