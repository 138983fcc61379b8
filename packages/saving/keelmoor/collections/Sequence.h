#pragma once
#include <span>

#include "saving/keelmoor/collections/Cursor.h"
#include "saving/keelmoor/collections/ObservableCollectionOf.h"

namespace Keelmoor::Internal {

// What lists and arrays share. A savable item gets the index at which it is put in as its id and its order. Without a
// source, all that touches the items is a NullReferenceException.
template <class Base, class T, bool kIsFixedSize>
class Sequence : public Base, public ICollectionWrapper<List<T>> {
 public:
  using typename Base::Info;

  int GetCount() const { return static_cast<int>(_source->items.size()); }
  bool GetIsFixedSize() const { return kIsFixedSize; }
  T Get(int index) const {
    if (index >= 0 && index < GetCount()) return _source->items[index];
    if constexpr (kIsFixedSize)
      throw rt::IndexOutOfRangeException("The index is outside the array.");
    else
      throw rt::ArgumentOutOfRangeException("index");
  }
  // Reports a Replace, also where the item equals the old one.
  void Set(int index, T item) {
    rt::Ref self(this);
    T old = Get(index);
    Edit()[index] = item;
    Change change{Info::Replace(old, item, index)};
    if (!Base::AreEqual(old, item)) Vacate(old, index, change);
    OnItemSet(item, index);
    this->OnCollectionChange(change);
    OnItemGone(old);
  }
  int IndexOf(const T& item) const {
    if (kIsFixedSize && !_source) throw rt::ArgumentNullException("array");
    auto& items = _source->items;
    auto found = std::find_if(items.begin(), items.end(), [&](const T& other) { return Base::AreEqual(other, item); });
    return found == items.end() ? -1 : static_cast<int>(found - items.begin());
  }
  bool Contains(const T& item) const { return IndexOf(item) >= 0; }
  void CopyTo(std::span<T> array, int index) const { CopyItems(_source->items, array, index); }
  // A loop stays with the source that it began with. Over a list, it fails at its next step after a change.
  Cursor<List<T>, T> begin() const { return {_source, !kIsFixedSize}; }
  std::default_sentinel_t end() const { return {}; }

  rt::Ref<List<T>> RetrieveSource() const override { return _source; }
  void SwapSource(rt::Ref<List<T>> source) override {
    this->OnSwap(!_source.IsNull(), !source.IsNull(), [&] {
      this->UnwatchAll();
      Adopt(source);
    });
  }

 protected:
  using Base::Base;
  using typename Base::Change;

  // Returns the id for an item that is put in at the index.
  virtual std::string TakeId(const T&, int index) { return std::to_string(index); }
  // Notes which record is obsolete now that the item has left the index.
  virtual void Vacate(const T& item, int index, Change& change) {
    if (Base::template As<ISavable>(item)) change.vacatedIds.push_back(std::to_string(index));
  }

  auto& Edit() {
    ++_source->version;
    return _source->items;
  }
  // The concrete class's constructor ends with it.
  void Adopt(rt::Ref<List<T>> source) {
    _source = std::move(source);
    for (int index = 0; _source && index < GetCount(); ++index) OnItemSet(Get(index), index);
  }
  void OnItemSet(const T& item, int index) {
    if (!Base::template As<ISavable>(item) && !Base::template As<ISaveWithOrder>(item)) return;
    this->Label(item, TakeId(item, index), OrderAt(index));
    this->TryWatch(item);
  }
  void OnItemGone(const T& item) {
    if (!this->TryUnWatch(item) || !_source) return;
    if (int index = IndexOf(item); index >= 0) this->Resettle(item, TakeId(item, index), OrderAt(index));
  }

  void OnChildChanged(T child, std::string_view) override {
    if (int index = IndexOf(child); index >= 0) this->OnCollectionChange({Info::Replace(child, child, index)});
  }
  Info CreateSaveAllEvent() const override { return Info::Add(_source, 0); }
  // A queued job gets a copy, as the main thread may go on changing the source.
  rt::Ref<List<T>> GetContentFor(const SerializeContext* ctx) const {
    return ctx || !_source ? _source : rt::New<List<T>>(_source->items);
  }

  // Lists go by the declared type of their items, arrays ask each item.
  static constexpr bool kOrderMatters = kIsFixedSize || KmHelper::CheckIsSaveWithOrder<T>();

 private:
  static std::optional<int> OrderAt(int index) { return kOrderMatters ? std::optional(index) : std::nullopt; }
  void SetItemsDirty() override {
    for (int index = 0; _source && index < GetCount(); ++index) Base::SetItemDirty(Get(index));
  }

  rt::Ref<List<T>> _source;
};

}  // namespace Keelmoor::Internal
