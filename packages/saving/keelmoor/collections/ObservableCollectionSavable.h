#pragma once
#include "saving/keelmoor/Serializer.h"
#include "saving/keelmoor/collections/ObservableCollectionOf.h"

namespace Keelmoor {

// The base of the collections of savable records. Saved separately, they keep one record for each item, at
// "<owner>.<name>/<item's id>", and a change writes only the items that it concerns. Absent items have no record.
template <class TElem>
class ObservableCollectionSavable : public ObservableCollectionOf<TElem> {
  static_assert(std::is_convertible_v<TElem, rt::Ref<ISavable>>, "the items are Refs to savable records");
  using Base = ObservableCollectionOf<TElem>;

 protected:
  using Base::Base;
  using typename Base::Change;

 private:
  // The id is the one at the time of the change: the item may have another before a queued job runs.
  struct Record {
    std::string id;
    TElem item;
  };

  void TrySaveSeparatelyByEvent(Serializer& serializer, SerializeContext* ctx, const Change& change) final {
    const auto& info = change.info;
    if (info.GetAction() == CollectionChangedAction::Reset) return this->ClearCollection(serializer, ctx);
    const TElem& item = info.GetNewItem();
    bool changedItself = item && item == info.GetOldItem() && change.vacatedIds.empty();
    if (!changedItself) return TrySaveItems(serializer, ctx, change);
    // Such saves merge while they wait. An item that went on to another collection is saved by that one.
    if (this->IsParentOf(*item)) serializer.FreshSaveByPolicy(item);
  }

  void TrySaveItems(Serializer& serializer, SerializeContext* ctx, const Change& change) {
    std::vector<Record> records;
    auto add = [&](const TElem& item) {
      if (item && this->IsParentOf(*item)) records.push_back({item->GetKmId(), item});
    };
    add(change.info.GetNewItem());
    if (const auto& list = change.info.GetNewItems()) std::ranges::for_each(list->items, add);
    std::ranges::for_each(change.renumbered, add);
    if (records.empty() && change.vacatedIds.empty()) return;
    this->RunInContext(serializer, ctx,
                       [vacatedIds = change.vacatedIds, records = std::move(records), areNewHere = !ctx](
                           Serializer& store, SerializeContext& at) {
                         CollectionSaveAction(store, at, vacatedIds, records, areNewHere);
                       });
  }

  // Deletes and stores in one action, which a store with transactions keeps whole or not at all.
  static void CollectionSaveAction(Serializer& serializer, SerializeContext& ctx,
                                   const std::vector<std::string>& vacatedIds, const std::vector<Record>& records,
                                   bool areNewHere) {
    for (const std::string& id : vacatedIds) {
      serializer.DeleteObject(ctx, id, PathBuilder::Type::Collection);
      // What the item saved separately must not pass to the next one of that id.
      serializer.DeleteAll(ctx, id, PathBuilder::Type::Collection);
    }
    for (const Record& record : records) {
      // A job that waited before this one may have written the item at its former place, and left it clean.
      if (areNewHere) record.item->SetDirty(true, true);
      serializer.SaveObject(record.item, ctx, record.id, PathBuilder::Type::Collection);
    }
  }
};

}  // namespace Keelmoor
