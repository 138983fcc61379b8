#pragma once
#include "saving/keelmoor/collections/ItemRecords.h"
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
  using Records = std::vector<Internal::ItemRecords::Record>;

  void TrySaveSeparatelyByEvent(Serializer& serializer, SerializeContext* ctx, const Change& change) final {
    if (change.info.GetAction() == CollectionChangedAction::Reset) return ClearCollection(serializer);
    if (_records.IsBehind()) _records.CatchUp(*this, RecordsOf({this->CreateSaveAllEvent()}), ctx != nullptr);
    TrySaveItems(serializer, ctx, change);
  }
  void ClearCollection(Serializer& serializer) { _records.Store(*this, serializer, {.clearsAll = true}); }

  void TrySaveItems(Serializer& serializer, SerializeContext* ctx, const Change& change) {
    const TElem& item = change.info.GetNewItem();
    bool changedItself = item && item == change.info.GetOldItem() && change.vacatedIds.empty();
    if (ctx) {
      for (const auto& record : RecordsOf(change))
        serializer.SaveObject(record.item, *ctx, record.id, PathBuilder::Type::Collection);
    } else if (!changedItself) {
      _records.Store(*this, serializer, {.vacatedIds = change.vacatedIds, .records = RecordsOf(change)});
    } else if (this->IsParentOf(*item)) {
      // Such saves merge while they wait.
      serializer.FreshSaveByPolicy(item);
    }
  }

  // Returns what the change has to write. An item that went on to another collection is saved by that one.
  Records RecordsOf(const Change& change) const {
    Records records;
    auto add = [&](const TElem& item) {
      if (item && this->IsParentOf(*item)) records.push_back({item->GetKmId(), item});
    };
    add(change.info.GetNewItem());
    if (const auto& list = change.info.GetNewItems()) std::ranges::for_each(list->items, add);
    std::ranges::for_each(change.renumbered, add);
    return records;
  }

  void OnStoredElsewhere(const std::string& storedId, const std::string& id) final {
    _records.MarkStale(storedId);
    _records.MarkStale(id);
  }

  Internal::ItemRecords _records;
};

}  // namespace Keelmoor
