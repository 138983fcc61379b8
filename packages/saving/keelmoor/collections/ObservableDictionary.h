#pragma once
#include "saving/keelmoor/KmIdConverter.h"
#include "saving/keelmoor/collections/Cursor.h"
#include "saving/keelmoor/collections/ObservableCollectionSavable.h"

namespace Keelmoor {
namespace Internal {

// The operations of both dictionaries. A savable value gets the text of its key as its id. Change records name values,
// never keys. Without a source, all that touches the entries is a NullReferenceException.
template <class Base, class TKey, class TValue>
class DictionaryOperations : public Base, public ICollectionWrapper<Dictionary<TKey, TValue>> {
 public:
  using typename Base::Info;
  using Source = Dictionary<TKey, TValue>;
  using Pair = std::pair<TKey, TValue>;

  int GetCount() const { return static_cast<int>(_source->items.size()); }
  // KeyNotFoundException for a missing key.
  TValue Get(const TKey& key) const { return _source->items.at(key); }
  // Gives the value's default for a missing key.
  bool TryGetValue(const TKey& key, TValue& value) const {
    auto found = _source->items.find(key);
    bool isThere = found != _source->items.end();
    value = isThere ? found->second : TValue();
    return isThere;
  }
  bool ContainsKey(const TKey& key) const { return _source->items.contains(key); }
  bool Contains(const Pair& pair) const {
    TValue value;
    return TryGetValue(pair.first, value) && Base::AreEqual(value, pair.second);
  }
  void CopyTo(std::span<Pair> pairs, int index) const { CopyItems(_source->items, pairs, index); }

  // Loops go in the order of insertion, stay with the source that they began with, and fail at their next step after a
  // change.
  Cursor<Source, Pair> begin() const { return {_source, true}; }
  std::default_sentinel_t end() const { return {}; }
  // The views show later changes too.
  auto GetKeys() const { return FieldView<Source, Pair, 0>(_source); }
  auto GetValues() const { return FieldView<Source, Pair, 1>(_source); }

  // Reports an Add for a new key, else a Replace, also where the value equals the old one.
  void Set(TKey key, TValue value) {
    rt::Ref self(this);
    TValue old;
    bool wasThere = TryGetValue(key, old);
    Edit()[key] = value;
    Change change{wasThere ? Info::Replace(old, value, -1) : Info::Add(value, -1)};
    if (!Base::AreEqual(old, value)) Vacate(old, key, change);
    OnItemSet(value, key);
    this->OnCollectionChange(change);
    OnItemGone(old);
  }
  // ArgumentException where the key is there already.
  void Add(TKey key, TValue value) {
    if (ContainsKey(key)) throw rt::ArgumentException("An item with the same key has already been added.", "key");
    Set(std::move(key), std::move(value));
  }
  void Add(Pair pair) { Add(std::move(pair.first), std::move(pair.second)); }
  bool Remove(TKey key) {
    TValue old;
    if (!TryGetValue(key, old)) return false;
    rt::Ref self(this);
    Edit().erase(key);
    Change change{Info::Remove(old, -1)};
    Vacate(old, key, change);
    this->OnCollectionChange(change);
    OnItemGone(old);
    return true;
  }
  // Removes the key only where it has that value.
  bool Remove(const Pair& pair) { return Contains(pair) && Remove(pair.first); }
  void Clear() {
    if (!_source) throw rt::NullReferenceException();
    this->OnReset([this] {
      this->UnwatchAll();
      Edit().clear();
    });
  }

  rt::Ref<Source> RetrieveSource() const override { return _source; }
  void SwapSource(rt::Ref<Source> source) override {
    this->OnSwap(!_source.IsNull(), !source.IsNull(), [&] {
      this->UnwatchAll();
      Adopt(source);
    });
  }

 protected:
  using typename Base::Change;

  DictionaryOperations(std::string propName, bool saveSeparately)
      : Base(std::move(propName), saveSeparately), _idConverter(KmIdConverter::Require<TKey>()) {}
  // The concrete class's constructor ends with it.
  void Adopt(rt::Ref<Source> source) {
    _source = std::move(source);
    if (!_source) return;
    for (auto [key, value] : *this) OnItemSet(value, key);
  }

 private:
  auto& Edit() {
    ++_source->version;
    return _source->items;
  }
  void OnItemSet(const TValue& value, const TKey& key) {
    if (!Base::template As<ISavable>(value)) return;
    this->Label(value, _idConverter->IdOf(key), std::nullopt);
    this->TryWatch(value);
  }
  void Vacate(const TValue& value, const TKey& key, Change& change) const {
    if (Base::template As<ISavable>(value)) change.vacatedIds.push_back(_idConverter->IdOf(key));
  }
  void OnItemGone(const TValue& value) {
    if (!this->TryUnWatch(value) || !_source) return;
    for (auto [key, other] : *this) {
      if (Base::AreEqual(other, value)) return this->Resettle(value, _idConverter->IdOf(key), std::nullopt);
    }
  }

  void SetItemsDirty() override {
    if (!_source) return;
    for (TValue value : GetValues()) Base::SetItemDirty(value);
  }
  void OnChildChanged(TValue value, std::string_view) override {
    this->OnCollectionChange({Info::Replace(value, value, -1)});
  }
  Info CreateSaveAllEvent() const override {
    auto values = rt::New<List<TValue>>();
    for (TValue value : GetValues()) values->items.push_back(std::move(value));
    return Info::Add(values, -1);
  }

  rt::Ref<Source> _source;
  rt::Ref<IKmIdConverter<TKey>> _idConverter;
};

}  // namespace Internal

// An observable dictionary. Saved separately, every change rewrites the whole dictionary as one record.
template <class TKey, class TValue>
class ObservableDictionary final : public Internal::DictionaryOperations<ObservableCollectionOf<TValue>, TKey, TValue> {
  RT_LOCAL_OBJECT(ObservableDictionary, ObservableCollection)
  // The source is shared with the caller, and may be absent. NotSupportedException for a key type that has no converter
  // in KmIdConverter.
  ObservableDictionary(std::string propName, rt::Ref<Dictionary<TKey, TValue>> source, bool saveSeparately)
      : ObservableDictionary::DictionaryOperations(std::move(propName), saveSeparately) {
    this->Adopt(std::move(source));
  }

 private:
  void TrySaveSeparatelyByEvent(Serializer& serializer, SerializeContext* ctx,
                                const typename ObservableDictionary::Change&) override {
    auto content = this->RetrieveSource();
    // A queued job gets a copy, as the main thread may go on changing the source.
    if (!ctx && content) content = rt::New<Dictionary<TKey, TValue>>(content->items);
    this->RunInContext(serializer, ctx,
                       [content](Serializer& store, SerializeContext& at) { store.SaveDict(content, at); });
  }
};

// An observable dictionary of Refs to savable records. Saved separately, each value has a record of its own.
template <class TKey, class TValue>
class ObservableDictionarySavable final
    : public Internal::DictionaryOperations<ObservableCollectionSavable<TValue>, TKey, TValue> {
  RT_LOCAL_OBJECT(ObservableDictionarySavable, ObservableCollection)
  ObservableDictionarySavable(std::string propName, rt::Ref<Dictionary<TKey, TValue>> src, bool saveSeparately)
      : ObservableDictionarySavable::DictionaryOperations(std::move(propName), saveSeparately) {
    this->Adopt(std::move(src));
  }
};

}  // namespace Keelmoor
