#pragma once
#include <unordered_map>
#include <unordered_set>

#include "saving/keelmoor/collections/ObservableCollectionSavable.h"
#include "saving/keelmoor/collections/Sequence.h"

namespace Keelmoor {
namespace Internal {

// The operations of both lists, beyond those of Sequence. Listeners find the list already changed, a new item already
// linked and one that left still linked. A wrong index changes nothing.
template <class Base, class T>
class ListOperations : public Sequence<Base, T, false> {
 public:
  using typename Base::Info;

  void Add(T item) { Insert(this->GetCount(), std::move(item)); }
  void AddRange(rt::Ref<List<T>> collection) { InsertRange(this->GetCount(), std::move(collection)); }
  void Insert(int index, T item) { PutIn(index, std::span(&item, 1), {Info::Add(item, index)}); }
  void InsertRange(int index, rt::Ref<List<T>> collection) {
    if (!collection) throw rt::ArgumentNullException("collection");
    // A list that is added to itself would otherwise be reported with its new length.
    if (collection == this->RetrieveSource()) collection = rt::New<List<T>>(collection->items);
    PutIn(index, std::vector(collection->items), {Info::Add(collection, index)});
  }
  // Removes the first equal item, and tells whether there was one.
  bool Remove(const T& item) {
    int index = this->IndexOf(item);
    if (index >= 0) RemoveAt(index);
    return index >= 0;
  }
  void RemoveAt(int index) {
    T item = this->Get(index);
    TakeOut(index, std::span(&item, 1), {Info::Remove(item, index)});
  }
  void RemoveRange(int index, int count) {
    if (count < 0) throw rt::OverflowException("The count is negative.");
    if (index < 0) throw rt::ArgumentOutOfRangeException("index");
    if (count > this->GetCount() - index) throw rt::ArgumentException("The range reaches beyond the list.");
    auto first = this->RetrieveSource()->items.begin() + index;
    std::vector items(first, first + count);
    TakeOut(index, items, {Info::Remove(rt::New<List<T>>(items), index)});
  }
  // Removes the item and inserts it again; `newIndex` counts in the list without it.
  void Move(int oldIndex, int newIndex) {
    rt::Ref self(this);
    T item = this->Get(oldIndex);
    if (newIndex < 0 || newIndex >= this->GetCount()) throw rt::ArgumentOutOfRangeException("index");
    RemoveAt(oldIndex);
    Insert(newIndex, std::move(item));
  }
  void Clear() {
    if (!this->RetrieveSource()) throw rt::NullReferenceException();
    this->OnReset([this] {
      this->UnwatchAll();
      this->Edit().clear();
    });
  }

 protected:
  using Sequence<Base, T, false>::Sequence;
  using typename Base::Change;

  // The items that stood from `oldIndex` to the end now stand from `newIndex`.
  virtual void OnShifted([[maybe_unused]] int oldIndex, [[maybe_unused]] int newIndex, Change&) {}

 private:
  template <class Items>
  void PutIn(int index, const Items& items, Change change) {
    if (index < 0 || index > this->GetCount()) throw rt::ArgumentOutOfRangeException("index");
    rt::Ref self(this);
    int count = static_cast<int>(items.size());
    auto& list = this->Edit();
    list.insert(list.begin() + index, items.begin(), items.end());
    for (int i = 0; i < count; ++i) this->OnItemSet(items[i], index + i);
    if (count > 0) OnShifted(index, index + count, change);
    this->OnCollectionChange(change);
  }
  template <class Items>
  void TakeOut(int index, const Items& items, Change change) {
    rt::Ref self(this);
    int count = static_cast<int>(items.size());
    auto& list = this->Edit();
    list.erase(list.begin() + index, list.begin() + index + count);
    for (int i = 0; i < count; ++i) this->Vacate(items[i], index + i, change);
    if (count > 0) OnShifted(index + count, index, change);
    this->OnCollectionChange(change);
    for (const T& item : items) this->OnItemGone(item);
  }
};

}  // namespace Internal

// An observable list. Saved separately, every change rewrites the whole list as one record. Savable items keep the id
// of the index at which they were put in.
template <class T>
class ObservableList final : public Internal::ListOperations<ObservableCollectionOf<T>, T> {
  RT_LOCAL_OBJECT(ObservableList, ObservableCollection)
  // The source is shared with the caller, and may be absent.
  ObservableList(std::string propName, rt::Ref<List<T>> source, bool saveSeparately)
      : ObservableList::ListOperations(std::move(propName), saveSeparately) {
    this->Adopt(std::move(source));
  }

 private:
  void TrySaveSeparatelyByEvent(Serializer& serializer, SerializeContext* ctx,
                                const typename ObservableList::Change&) override {
    this->RunInContext(serializer, ctx, [content = this->GetContentFor(ctx)](Serializer& store, SerializeContext& at) {
      store.SaveList(content, at);
    });
  }
};

// An observable list of Refs to savable records. Saved separately, each item has a record of its own, and no two share
// an id:
// - Items with a save order are always named by their index; those behind an insert or a removal are written anew.
// - Others keep their id while they are in the list, also over a reload, and the store does not keep their order. A new
//   one gets its index, or the next free number above it.
template <class T>
class ObservableListSavable final : public Internal::ListOperations<ObservableCollectionSavable<T>, T> {
  RT_LOCAL_OBJECT(ObservableListSavable, ObservableCollection)
  ObservableListSavable(std::string propName, rt::Ref<List<T>> source, bool saveSeparately)
      : Base(std::move(propName), saveSeparately) {
    if (source && KeepsIds()) {
      std::ranges::for_each(source->items, [this](const T& item) { KeepStoredId(item); });
      _takenIds.insert(source->unreadIds.begin(), source->unreadIds.end());
    }
    this->Adopt(std::move(source));
  }

 private:
  using Base = Internal::ListOperations<ObservableCollectionSavable<T>, T>;
  using typename Base::Change;

  bool KeepsIds() const { return this->GetSaveSeparately() && !Base::kOrderMatters; }
  // A clean item was just read, and its record lies under the id that it bears.
  void KeepStoredId(const T& item) {
    if (item && !item->GetIsDirty() && !item->GetKmId().empty() && _takenIds.insert(item->GetKmId()).second)
      _ids[item] = item->GetKmId();
  }
  std::string TakeId(const T& item, int index) override {
    if (!KeepsIds()) return Base::TakeId(item, index);
    if (auto known = _ids.find(item); known != _ids.end()) return known->second;
    while (!_takenIds.insert(std::to_string(index)).second) ++index;
    return _ids[item] = std::to_string(index);
  }
  void Vacate(const T& item, int index, Change& change) override {
    if (!KeepsIds()) return Base::Vacate(item, index, change);
    auto known = _ids.find(item);
    if (known == _ids.end() || this->Contains(item)) return;
    change.vacatedIds.push_back(known->second);
    _takenIds.erase(known->second);
    _ids.erase(known);
  }
  void ForgetIds() override {
    _ids.clear();
    _takenIds.clear();
  }
  void OnShifted(int oldIndex, int newIndex, Change& change) override {
    if (!this->GetSaveSeparately() || !Base::kOrderMatters) return;
    for (; newIndex < this->GetCount(); ++oldIndex, ++newIndex) {
      T item = this->Get(newIndex);
      Base::Vacate(item, oldIndex, change);
      if (!item || !this->IsParentOf(*item)) continue;
      this->Label(item, std::to_string(newIndex), newIndex);
      change.renumbered.push_back(item);
    }
  }

  std::unordered_map<T, std::string> _ids;
  std::unordered_set<std::string> _takenIds;
};

}  // namespace Keelmoor
