#pragma once
#include "saving/keelmoor/KmHelper.h"
#include "saving/keelmoor/Multicast.h"
#include "saving/keelmoor/collections/ObservableDictionary.h"
#include "saving/keelmoor/collections/ObservableList.h"

namespace Kestrum::Nimbo::SimWorld {

// A collection that is a member of a record, with the observable wrapper that the record hands out for it.
template <class TWrapper>
struct SavedCollection {
  using Source = decltype(std::declval<TWrapper>().RetrieveSource());
  const char* name;
  bool saveSeparately = false;  // item by item, each as a record of its own
  Source source = {};
  rt::Ref<TWrapper> wrapper = {};  // made at its first use
};

// A record that saves itself: each change marks it and its owners, and has the nearest of them written that is stored
// on its own. Of the main thread; what the save worker does with it happens while that thread waits.
//
//   class LampData : public ObservableRecord {
//     RT_OBJECT(LampData)
//     int32_t GetLevel() const { return _level; }
//     void SetLevel(int32_t level) { SetValue(_level, level, "Level"); }
//     rt::Ref<ShadeData> GetShade() { return GetRecord(_shade, "Shade"); }
//     void SetShade(rt::Ref<ShadeData> shade) { SetRecord(_shade, std::move(shade), "Shade"); }
//     rt::Ref<Bulbs> GetBulbs() { return GetCollection(_bulbs); }
//    protected:
//     void VisitMembers(Pass& pass) override { pass.Collection(_bulbs); }
//    private:
//     int32_t _level = 0;
//     rt::Ref<ShadeData> _shade;
//     SavedCollection<Bulbs> _bulbs{"Bulbs", true};
//   };
//   RT_CLASS(LampData, RT_BASES(ObservableRecord), STOWBIN_RECORD, STOWBIN_FIELD(0, _level), STOWBIN_FIELD(1, _shade));
//
// The root of a tree derives from Keelmoor::DefaultImpl::SerializeRoot too.
class ObservableRecord : public rt::Object, public virtual Keelmoor::ISavable {
  RT_OBJECT(ObservableRecord)
  using Node = rt::Ref<Keelmoor::ISavable>;

  Node GetKmParent() const override { return _kmParent.Lock(); }
  const std::string& GetKmId() const override { return _kmId; }
  void SetKmId(std::string id) override;
  bool GetIsDirty() const override { return _kmIsDirty; }
  void SetParent(Node parent) override;
  void SetDirty(bool dirty, bool recursively) override;
  std::shared_ptr<const Keelmoor::StoredPlace>* FormerPlace() override { return &_formerPlace; }
  // Tells whether the record is yet to be written at the place that it has moved to.
  bool IsMoving() const { return !!_formerPlace; }
  void Invalidate(bool recursively) override;
  void BeforeSerialize(Keelmoor::Serializer&) override {}
  void AfterSerialize(Keelmoor::Serializer& serializer, Keelmoor::SerializeContext& ctx) override;
  void AfterDeserialize(Keelmoor::Serializer& serializer, Keelmoor::SerializeContext& ctx) override;
  void AddPropertyChanged(Keelmoor::PropertyChangeEventHandler handler) override;
  void RemovePropertyChanged(const Keelmoor::PropertyChangeEventHandler& handler) override;

 protected:
  // How a record that is a member is saved: inside its owner's record, or as one of its own.
  enum class Saved { Inside, Separately };

  // What is passed on to the members that are saved separately, and to the records inside that may have such members.
  class Pass {
   public:
    template <class W>
    void Collection(SavedCollection<W>& member);
    template <class T>
    void Separate(rt::Ref<T>& member, const char* name);
    template <class T>
    void Inside(rt::Ref<T>& member, const char* name);

   private:
    friend class ObservableRecord;
    enum class Step { MarkDirty, SaveOne, Write, Read };
    Pass(ObservableRecord& owner, bool dirty) : _owner(owner), _step(Step::MarkDirty), _dirty(dirty) {}
    Pass(ObservableRecord& owner, std::string_view changed)
        : _owner(owner), _step(Step::SaveOne), _changed(changed) {}
    Pass(ObservableRecord& owner, Step step, Keelmoor::Serializer& serializer, Keelmoor::SerializeContext& ctx)
        : _owner(owner), _step(step), _serializer(&serializer), _ctx(&ctx) {}
    template <class T>
    void Read(rt::Ref<Keelmoor::List<T>>& list, const char* name, bool isArray);
    template <class K, class V>
    void Read(rt::Ref<Keelmoor::Dictionary<K, V>>& dictionary, const char* name, bool);
    void Mark(const Node& member);

    ObservableRecord& _owner;
    Step _step;
    bool _dirty = false;
    std::string_view _changed;
    Keelmoor::Serializer* _serializer = nullptr;
    Keelmoor::SerializeContext* _ctx = nullptr;
  };
  // A record that has such members names them here, in the order in which they are written.
  virtual void VisitMembers(Pass&) {}

  // Does nothing where the value is the same.
  template <class T>
  void SetValue(T& member, std::type_identity_t<T> value, std::string_view name) {
    if (member == value) return;
    member = std::move(value);
    OnPropertyChanged(name);
  }
  // A record that was just read is linked when it is first asked for.
  template <class T>
  rt::Ref<T> GetRecord(rt::Ref<T>& member, const char* name, Saved how = Saved::Inside) {
    if (member && !member->GetKmParent()) {
      Expect(member);
      WatchChild(member, name, how);
    }
    return member;
  }
  template <class T>
  void SetRecord(rt::Ref<T>& member, rt::Ref<T> record, const char* name, Saved how = Saved::Inside) {
    if (member == record && (!record || record->GetKmParent() == rt::Ref(this))) return;
    rt::Ref self(this);
    UnwatchChild(member, name, how);
    member = record;
    WatchChild(record, name, how);
    if (how == Saved::Inside) Keelmoor::KmHelper::ReplaceInside(self, name, record);
    // One that became absent goes when its owner is saved.
    if (how == Saved::Inside || !record) return OnPropertyChanged(name);
    Keelmoor::KmHelper::ReplaceProperty(self, name, record);
    Report(name);
  }
  // Returns none while there is no collection.
  template <class W>
  rt::Ref<W> GetCollection(SavedCollection<W>& member) {
    if (!member.source) return nullptr;
    TryInit(member);
    return member.wrapper;
  }
  template <class W>
  void SetCollection(SavedCollection<W>& member, typename SavedCollection<W>::Source source) {
    rt::Ref self(this);
    TryInit(member);
    // It stands here before the exchange is reported, since a listener may save this record.
    member.source = source;
    member.wrapper->SwapSource(source);
    if (member.saveSeparately) return Report(member.name);
    OnPropertyChanged(member.name);
  }
  template <class W>
  void TryInit(SavedCollection<W>& member) {
    if (member.wrapper) return;
    member.wrapper = rt::New<W>(member.name, member.source, member.saveSeparately);
    WatchChild(member.wrapper, member.name);
  }

  // Saves a change of what lies in this record's body, if this is a root, and reports it.
  void OnPropertyChanged(std::string_view name);
  void WatchChild(Node child, const char* name, Saved how = Saved::Inside);
  void UnwatchChild(const Node& child, std::string_view name, Saved how);

 private:
  void Report(std::string_view name);
  void OnChildChanged(Node child, std::string_view name);
  void OnSeparateChildChanged(Node child, std::string_view name);
  Keelmoor::PropertyChangeEventHandler GetChildHandler(Saved how);
  bool IsOwnerOf(const Keelmoor::ISavable& child) const;
  // Tells a record that was just read that its next parent is the one that it is stored below.
  static void Expect(const Node& stored);

  std::string _kmId;
  bool _kmIsDirty = true;
  bool _isStoredBelowNextParent = false;
  std::shared_ptr<const Keelmoor::StoredPlace> _formerPlace;
  rt::WeakRef<Keelmoor::ISavable> _kmParent;
  Keelmoor::Multicast<Node, std::string_view> _propertyChanged;
};

template <class W>
void ObservableRecord::Pass::Collection(SavedCollection<W>& member) {
  if (_step == Step::Read) {
    constexpr bool isArray = !requires(W& items) { items.Clear(); };
    Read(member.source, member.name, isArray);
    member.wrapper = nullptr;
  }
  rt::Ref<W> items = _owner.GetCollection(member);
  if (!items) return;
  switch (_step) {
    case Step::MarkDirty: return items->SetDirty(_dirty, true);
    case Step::SaveOne: return;
    case Step::Write: return items->TrySave(_serializer, *_ctx);
    case Step::Read: return items->SetDirty(false, false);
  }
}

template <class T>
void ObservableRecord::Pass::Separate(rt::Ref<T>& member, const char* name) {
  switch (_step) {
    case Step::MarkDirty: return Mark(member);
    case Step::SaveOne:
      // It is stored in the form of the member's type, as the whole record stores it.
      if (member && _changed == name) Keelmoor::KmHelper::SaveProperty(&_owner, name, member);
      return;
    case Step::Write:
      // Otherwise what an earlier record saved separately would pass to the next one of this name.
      if (!member) _serializer->DeleteAll(*_ctx, name, Keelmoor::PathBuilder::Type::Property);
      return Keelmoor::KmHelper::TrySaveSeperatedProperty(&_owner, _serializer, *_ctx, name, member);
    case Step::Read:
      member = _serializer->ReadObject<rt::Ref<T>>(*_ctx, name, Keelmoor::PathBuilder::Type::Property);
  }
}

template <class T>
void ObservableRecord::Pass::Inside(rt::Ref<T>& member, const char* name) {
  if (_step == Step::MarkDirty) Mark(member);
  if (_step == Step::Write) Keelmoor::KmHelper::PropertyAfterSerialize(member, *_serializer, *_ctx, name);
  if (_step == Step::Read) Keelmoor::KmHelper::PropertyAfterDeserialize(member, *_serializer, *_ctx, name);
}

template <class T>
void ObservableRecord::Pass::Read(rt::Ref<Keelmoor::List<T>>& list, const char* name, bool isArray) {
  list = isArray ? _serializer->ReadArray<T>(*_ctx, name, true) : _serializer->ReadList<T>(*_ctx, name, true);
  for (const T& item : list->items) Expect(item);
}

template <class K, class V>
void ObservableRecord::Pass::Read(rt::Ref<Keelmoor::Dictionary<K, V>>& dictionary, const char* name, bool) {
  dictionary = _serializer->ReadDict<K, V>(*_ctx, name, true);
  for (const auto& [key, item] : dictionary->items) Expect(item);
}

}  // namespace Kestrum::Nimbo::SimWorld
