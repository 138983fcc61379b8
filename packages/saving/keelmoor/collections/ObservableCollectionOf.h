#pragma once
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/core/Box.h"
#include "saving/keelmoor/KmHelper.h"
#include "saving/keelmoor/collections/CollectionChangeInfo.h"
#include "saving/keelmoor/collections/ObservableCollection.h"

namespace Keelmoor {

// What the six collections share: the events, the way of a change, and the links to savable items.
// What a listener throws leaves the operation that made the change; the change itself stays.
template <class TElem>
class ObservableCollectionOf : public ObservableCollection, public IKmCollectionChanged<TElem> {
 public:
  using Info = CollectionChangeInfo<TElem>;

  // Handlers hear a change after it was handed to the store; a Reset alone comes before, with the old content in place.
  void AddCollectionChanged(CollectionChanged<TElem> handler) override { _collectionChanged.Add(std::move(handler)); }
  void RemoveCollectionChanged(const CollectionChanged<TElem>& handler) override { _collectionChanged.Remove(handler); }

  // Reports and saves the whole content as added.
  void Invalidate(bool) override { OnCollectionChange({CreateSaveAllEvent()}); }

 protected:
  // A change record, and what it does not tell a store that keeps one record for each item.
  struct Change {
    Info info;
    std::vector<std::string> vacatedIds = {};
    std::vector<TElem> renumbered = {};
  };

  using ObservableCollection::ObservableCollection;

  virtual void OnChildChanged(TElem item, std::string_view propertyName) = 0;
  virtual Info CreateSaveAllEvent() const = 0;
  // Stores one change, in the running context if there is one.
  virtual void TrySaveSeparatelyByEvent(Serializer& serializer, SerializeContext* ctx, const Change& change) = 0;
  // An item that was just read gets another id than that of its record.
  virtual void OnStoredElsewhere([[maybe_unused]] const std::string& storedId, [[maybe_unused]] const std::string& id) {
  }

  void OnCollectionChange(const Change& change) {
    rt::Ref self(this);
    Persist(change);
    _collectionChanged.Raise(change.info);
  }
  // Listeners hear the Reset before `drop` takes the content away, the store afterwards: whoever writes the collection
  // whole would otherwise keep what was just dropped.
  template <class F>
  void OnReset(F drop) {
    rt::Ref self(this);
    SetDirty(true, false);
    _collectionChanged.Raise(Info::Reset());
    drop();
    Persist({Info::Reset()});
  }
  // Reports a Reset if there was a source, then all items of the new one as added.
  template <class F>
  void OnSwap(bool hadSource, bool getsSource, F exchange) {
    rt::Ref self(this);
    SetDirty(true, false);
    hadSource ? OnReset(exchange) : exchange();
    if (getsSource) OnCollectionChange({CreateSaveAllEvent()});
  }

  // Returns the item as that interface, none for plain values and other objects.
  template <class I>
  static rt::Ref<I> As(const TElem& item) {
    if constexpr (std::is_convertible_v<TElem, rt::Ref<I>>)
      return item;
    else if constexpr (requires { item.GetObject(); })
      return rt::Cast<I>(item.GetObject());
    else
      return nullptr;
  }

  // Objects are equal by identity, values by value; a NaN equals itself, so that it can be found.
  static bool AreEqual(const TElem& a, const TElem& b) {
    if constexpr (std::is_floating_point_v<TElem>)
      return a == b || (a != a && b != b);
    else
      return a == b;
  }

  // Gives a savable item its id and, where one is given, its order. It is unlinked meanwhile and not listened to, so
  // that it neither moves nor rewrites a record that may be another item's by now. Returns whether anything changed.
  bool Label(const TElem& item, const std::string& id, std::optional<int> order) {
    rt::Ref<ISaveWithOrder> ordered = order ? As<ISaveWithOrder>(item) : nullptr;
    rt::Ref<ISavable> savable = As<ISavable>(item);
    bool needsOrder = ordered && ordered->GetKmOrder() != *order;
    bool needsId = savable && savable->GetKmId() != id;
    if (!needsOrder && !needsId) return false;
    bool isOurs = savable && IsParentOf(*savable);
    if (needsId && !GetKmParent() && !savable->GetIsDirty()) OnStoredElsewhere(savable->GetKmId(), id);
    Silence silence(_isLabelling);
    if (savable && !isOurs) KmHelper::KeepFormerPlace(*savable);
    if (savable) savable->SetParent(nullptr);
    if (needsOrder) ordered->SetKmOrder(*order);
    if (needsId) savable->SetKmId(id);
    if (!isOurs) return true;
    savable->SetParent(this);
    // Its neighbours move too, so that another's record may lie where it was.
    KmHelper::ForgetFormerPlace(*savable);
    return true;
  }
  // Links a labelled item below the collection and listens to it, once for each place that it takes.
  void TryWatch(const TElem& item) {
    rt::Ref<ISavable> savable = As<ISavable>(item);
    if (!savable) return;
    KmHelper::SetChild(this, savable);
    if (++_places[savable] == 1) savable->AddPropertyChanged(GetChildHandler());
  }
  // Returns true where the item still takes another place in the collection, and so stays linked.
  bool TryUnWatch(const TElem& item) {
    rt::Ref<ISavable> savable = As<ISavable>(item);
    auto places = _places.find(savable);
    if (places == _places.end()) return false;
    if (--places->second > 0) return true;
    _places.erase(places);
    Unlink(*savable);
    return false;
  }
  // Stops watching all items, also those that the owner took out of the shared source behind the collection's back.
  void UnwatchAll() {
    for (const auto& [item, places] : std::exchange(_places, {})) Unlink(*item);
    ForgetIds();
  }
  virtual void ForgetIds() {}
  // Gives an item that left one of two places the id of the other, and its record there.
  void Resettle(const TElem& item, const std::string& id, std::optional<int> order) {
    if (IsParentOf(*As<ISavable>(item)) && Label(item, id, order)) Persist({Info::Replace(item, item, -1), {id}});
  }
  bool IsParentOf(const ISavable& item) const { return item.GetKmParent().GetObject() == this; }
  static void SetItemDirty(const TElem& item) {
    if (rt::Ref<ISavable> savable = As<ISavable>(item)) savable->SetDirty(true, true);
  }

 private:
  struct Silence {
    explicit Silence(bool& flag) : flag(flag), before(std::exchange(flag, true)) {}
    ~Silence() { flag = before; }
    bool& flag;
    bool before;
  };

  void TrySaveSeparatelyByEvent(Serializer& serializer, SerializeContext& ctx) final {
    TrySaveSeparatelyByEvent(serializer, &ctx, {CreateSaveAllEvent()});
  }
  void Persist(const Change& change) {
    SetDirty(true, false);
    rt::Ref<Serializer> serializer = FindSerializer();
    if (!serializer) return;
    if (GetSaveSeparately())
      TrySaveSeparatelyByEvent(*serializer, nullptr, change);
    else
      _propertyChanged.Raise(this, GetKmId());
  }
  void Unlink(ISavable& item) {
    item.RemovePropertyChanged(GetChildHandler());
    // It may have entered another collection before it left this one.
    if (!IsParentOf(item)) return;
    item.SetParent(nullptr);
    KmHelper::ForgetFormerPlace(item);
  }
  PropertyChangeEventHandler GetChildHandler() { return {rt::WeakRef(this), &ObservableCollectionOf::HearChild}; }
  void HearChild(rt::Ref<ISavable> child, std::string_view propertyName) {
    if (_isLabelling) return;
    if constexpr (std::is_same_v<TElem, rt::Box>)
      OnChildChanged(rt::Box(child.GetObject()), propertyName);
    else if constexpr (requires(TElem item) {
                         item.Get();
                         item.GetObject();
                       })
      OnChildChanged(rt::Cast<std::remove_pointer_t<decltype(TElem().Get())>>(child), propertyName);
  }

  Multicast<const Info&> _collectionChanged;
  // How many places each watched item takes: two while a pair is being exchanged.
  std::unordered_map<rt::Ref<ISavable>, int> _places;
  bool _isLabelling = false;
};

}  // namespace Keelmoor
