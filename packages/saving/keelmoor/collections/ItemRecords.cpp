#include "saving/keelmoor/collections/ItemRecords.h"

#include "saving/keelmoor/KmHelper.h"

namespace Keelmoor::Internal {

// Lives as long as its action. Unless that succeeded, the batch joins the backlog, also where the action never began.
struct ItemRecords::PendingBatch {
  ~PendingBatch() {
    if (hasSucceeded) return;
    backlog->clearsAll |= batch.clearsAll;
    backlog->vacatedIds.insert(batch.vacatedIds.begin(), batch.vacatedIds.end());
    for (const Record& record : batch.records) backlog->unwrittenIds.insert(record.id);
    SerializeContext::MarkUnsaved(collection.Lock());
  }

  void Run(Serializer& serializer, SerializeContext& ctx) const {
    if (batch.clearsAll) serializer.DeleteAll(ctx);
    for (const std::string& id : batch.vacatedIds) {
      serializer.DeleteObject(ctx, id, PathBuilder::Type::Collection);
      // What the item saved separately must not pass to the next one of that id.
      serializer.DeleteAll(ctx, id, PathBuilder::Type::Collection);
    }
    // A collection that has moved on may have taken them along before they were deleted here.
    if (PathBuilder path; KmHelper::GetSavePathAsSpan(collection.Lock(), path) != ctx.Path->AsSpan())
      backlog->vacatedIds.insert(batch.vacatedIds.begin(), batch.vacatedIds.end());
    for (const Record& record : batch.records) {
      // What lay below it may just have been deleted with its id.
      rt::Cast<ISavable>(record.item.value.GetObject())->SetDirty(true, true);
      serializer.SaveObject(record.item, ctx, record.id, PathBuilder::Type::Collection);
    }
  }

  rt::WeakRef<ISavable> collection;
  std::shared_ptr<Backlog> backlog;
  Batch batch;
  bool hasSucceeded = false;
};

Serializer::Work ItemRecords::MakeAction(ISavable& collection, Serializer& serializer, Batch batch) {
  if (!_backlog) _backlog = std::make_shared<Backlog>();
  auto pending = std::make_shared<PendingBatch>();
  pending->collection = rt::Ref(&collection);
  pending->backlog = _backlog;
  pending->batch = std::move(batch);
  return [pending, &serializer](SerializeContext& ctx) {
    ctx.AfterSuccess([pending] { pending->hasSucceeded = true; });
    pending->Run(serializer, ctx);
  };
}

void ItemRecords::Store(ISavable& collection, Serializer& serializer, Batch batch) {
  // An item that was refused for its empty id has no record.
  std::erase(batch.vacatedIds, "");
  if (!batch.clearsAll && batch.vacatedIds.empty() && batch.records.empty()) return;
  if (batch.clearsAll && _backlog) *_backlog = {};
  serializer.FreshActionByPolicy(&collection, MakeAction(collection, serializer, std::move(batch)));
}

bool ItemRecords::IsBehind() const {
  return _backlog && (_backlog->clearsAll || !_backlog->vacatedIds.empty() || !_backlog->unwrittenIds.empty());
}

void ItemRecords::CatchUp(ISavable& collection, std::vector<Record> allItems, bool mustQueue) {
  rt::Ref<Serializer> serializer = KmHelper::GetSerializer(&collection);
  if (!serializer || !IsBehind()) return;
  Backlog undone = std::exchange(*_backlog, {});
  std::erase_if(allItems, [&](const Record& record) {
    return !undone.clearsAll && !undone.vacatedIds.contains(record.id) && !undone.unwrittenIds.contains(record.id);
  });
  Batch batch{undone.clearsAll, {undone.vacatedIds.begin(), undone.vacatedIds.end()}, std::move(allItems)};
  if (!mustQueue) return Store(collection, *serializer, std::move(batch));
  serializer->FreshActionAsync(&collection, MakeAction(collection, *serializer, std::move(batch))).Forget();
}

void ItemRecords::MarkStale(const std::string& id) {
  if (!_backlog) _backlog = std::make_shared<Backlog>();
  if (!id.empty()) _backlog->vacatedIds.insert(id);
}

}  // namespace Keelmoor::Internal
