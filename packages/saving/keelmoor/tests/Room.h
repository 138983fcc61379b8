/*
 * Gives the tests a record that saves itself when it changes. A setter assigns the field and calls
 * OnPropertyChanged, which stores the root or the single property and then tells the listeners. An
 * owner listens to its children through Watch and OnChildChanged, so a change inside a shelf
 * climbs to the room whose body contains it. Reading fills the fields first, and the getters link
 * any child that has no parent yet.
 */
#pragma once
#include "saving/keelmoor/FrameLoopAsyncIOImpl.h"
#include "saving/keelmoor/Keelmoor.h"
#include "saving/keelmoor/Multicast.h"
#include "saving/keelmoor/tests/MemoryStore.h"
#include "tests/support/TestLoop.h"

namespace Keelmoor::Test {

// A record as the world writes them. Its size and its shelf lie in its body; its name and its annex have records of
// their own. Any room can be a root.
class Room : public rt::Object, public virtual ISavable, public DefaultImpl::SerializeRoot {
  RT_OBJECT(Room)
  int GetSize() const { return _size; }
  // The field is assigned while the arguments are evaluated, so the save inside the call already
  // sees the new size.
  void SetSize(int size) { OnPropertyChanged(_size = size, "Size"); }
  const std::string& GetName() const { return _name; }
  void SetName(std::string name) { OnPropertyChanged(_name = std::move(name), "Name"); }
  // A shelf without a parent, such as one that came with the body, is linked here, so its changes
  // are heard from the first access on.
  rt::Ref<Room> GetShelf() { return Watch(_shelf, "Shelf"); }
  void SetShelf(rt::Ref<Room> shelf) { OnPropertyChanged(_shelf = Watch(shelf, "Shelf"), "Shelf"); }
  rt::Ref<Room> GetAnnex() { return Watch(_annex, "Annex"); }
  void SetAnnex(rt::Ref<Room> annex) { OnPropertyChanged(_annex = Watch(annex, "Annex"), "Annex"); }

  rt::Ref<Serializer> GetSerializer() const override {
    // A child asks upwards; only a room without a parent uses the serializer set on itself.
    return GetKmParent() ? KmHelper::GetSerializer(GetKmParent()) : SerializeRoot::GetSerializer();
  }
  rt::Ref<ISavable> GetKmParent() const override { return _parent.Lock(); }
  const std::string& GetKmId() const override { return _id; }
  void SetKmId(std::string id) override {
    // By the time TryUpdateId runs, the room has its new id and the old one is the argument.
    KmHelper::TryUpdateId(this, std::exchange(_id, std::move(id)));
    _isDirty = true;
    _changed.Raise(this, "KmId");
  }
  bool GetIsDirty() const override { return _isDirty; }
  void SetParent(rt::Ref<ISavable> parent) override { _parent = parent; }
  void SetDirty(bool dirty, bool) override { _isDirty = dirty; }
  // Acts as a change of size with the same value, which saves and notifies.
  void Invalidate(bool) override { OnPropertyChanged(_size, "Size"); }
  void BeforeSerialize(Serializer&) override { ++timesWritten; }
  void AfterSerialize(Serializer& serializer, SerializeContext& ctx) override {
    // An empty name gets no record in this pass.
    if (!_name.empty()) KmHelper::TrySaveSeperatedProperty(this, &serializer, ctx, "Name", _name);
    KmHelper::TrySaveSeperatedProperty(this, &serializer, ctx, "Annex", _annex);
    // The shelf itself is in the body already, but its name and its annex have records that must
    // be written too.
    KmHelper::PropertyAfterSerialize(_shelf, serializer, ctx, "Shelf");
  }
  void AfterDeserialize(Serializer& serializer, SerializeContext& ctx) override {
    _name = serializer.ReadObject<std::string>(ctx, "Name", PathBuilder::Type::Property);
    // The annex is only stored in the field here; GetAnnex links it if needed.
    _annex = serializer.ReadObject<rt::Ref<Room>>(ctx, "Annex", PathBuilder::Type::Property);
    KmHelper::PropertyAfterDeserialize(_shelf, serializer, ctx, "Shelf");
  }
  void AddPropertyChanged(PropertyChangeEventHandler handler) override { _changed.Add(std::move(handler)); }
  void RemovePropertyChanged(const PropertyChangeEventHandler& handler) override { _changed.Remove(handler); }

  int timesWritten = 0;

 private:
  template <class T>
  void OnPropertyChanged(const T& value, std::string_view name) {
    _isDirty = true;
    // Size and shelf are part of a body, so the whole root is written. In a room that is no root
    // nothing is saved here, and the event below lets the owner do it.
    if (name != "Name" && name != "Annex")
      KmHelper::SaveIfRoot(this);
    else if (SavedValue saved = value; !saved.value.IsEmpty())
      KmHelper::SaveProperty(this, name, saved);
    // Comes after the room's own save, and may lead to a save by the owner.
    _changed.Raise(this, name);
  }
  void OnChildChanged(rt::Ref<ISavable> child, std::string_view name) {
    // The annex is written alone, and its owner need not be.
    if (child == _annex && name != "KmId") return KmHelper::GetSerializer(this)->FreshSaveByPolicy(_annex);
    // Passed on under this room's own property name, so each level treats it as a change of its
    // shelf until a root is reached.
    if (child == _shelf && name != "KmId") OnPropertyChanged(_shelf, "Shelf");
  }
  rt::Ref<Room> Watch(rt::Ref<Room> child, std::string name) {
    // A child that has a parent is returned as it is; otherwise each call of a getter would add
    // another handler.
    if (!child || child->GetKmParent()) return child;
    // The id is set while the child has no parent, so this does not count as moving a stored
    // record, and before the handler is added, so this room does not hear of it.
    child->SetKmId(std::move(name));
    KmHelper::SetChild(this, child);
    child->AddPropertyChanged({rt::WeakRef(this), &Room::OnChildChanged});
    return child;
  }

  int _size = 0;
  rt::Ref<Room> _shelf, _annex;
  std::string _name, _id;
  bool _isDirty = true;
  // Weak, since the owner holds the child strongly.
  rt::WeakRef<ISavable> _parent;
  Multicast<rt::Ref<ISavable>, std::string_view> _changed;
};

using Holder = DefaultImpl::KeelmoorOf<Room>;

}  // namespace Keelmoor::Test
