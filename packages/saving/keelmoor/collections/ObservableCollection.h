#pragma once
#include <string>

#include "saving/keelmoor/Multicast.h"
#include "saving/keelmoor/Savable.h"

namespace Keelmoor {

// A list, array or dictionary as a node of a save tree: it wraps the container of its owner's property and is named
// after that property. Saved separately, it stores each change itself; otherwise it tells its owner, inside whose
// record it travels. Of the main thread.
//
//   _children = rt::New<ObservableDictionarySavable<int, rt::Ref<Child>>>("Children", _plainChildren, true);
//   KmHelper::SetChild(this, _children);
//   _children->Set(7, child);                  // writes the record "<owner>.Children/7"
class ObservableCollection : public rt::Object, public virtual ISavable {
  RT_OBJECT(ObservableCollection)
  rt::Ref<ISavable> GetKmParent() const override { return _parent.Lock(); }
  const std::string& GetKmId() const override { return _kmid; }
  // Does nothing: a collection keeps the name that it was made with.
  void SetKmId(std::string) override {}
  bool GetIsDirty() const override { return _isDirty; }
  bool IsCollection() const override { return true; }
  bool GetSaveSeparately() const { return _saveSeparately; }
  void SetParent(rt::Ref<ISavable> parent) override { _parent = parent; }
  // Dirtiness is passed on to the items where `recursively` asks for it, cleanness never.
  void SetDirty(bool dirty, bool recursively) override;
  void BeforeSerialize(Serializer&) override {}
  void AfterSerialize(Serializer&, SerializeContext&) override {}
  void AfterDeserialize(Serializer&, SerializeContext&) override {}
  // Handlers hear that the owner's property changed, unless the collection is saved separately or hangs in no tree.
  void AddPropertyChanged(PropertyChangeEventHandler handler) override { _propertyChanged.Add(std::move(handler)); }
  void RemovePropertyChanged(const PropertyChangeEventHandler& handler) override { _propertyChanged.Remove(handler); }

  // Stores all the content of a dirty collection that is saved separately; it is then clean, unless the action fails.
  // The owner's AfterSerialize calls this, with the context at the owner. Without a serializer, the tree's is taken.
  void TrySave(rt::Ref<Serializer> serializer, SerializeContext& ctx);

 protected:
  // ArgumentNullException for an empty name.
  ObservableCollection(std::string kmid, bool saveSeparately);

  // Stores the whole content in a context that stands at the collection.
  virtual void TrySaveSeparatelyByEvent(Serializer& serializer, SerializeContext& ctx) = 0;
  virtual void SetItemsDirty() = 0;

  // Returns the serializer of the tree, none while the collection hangs in no tree.
  rt::Ref<Serializer> FindSerializer() const;
  // Runs the work in the running context, or without one as an action of its own under the serializer's policy. Either
  // way the context stands at the collection. The work may run later and on the worker, so it carries what it needs.
  void RunInContext(Serializer& serializer, SerializeContext* ctx, rt::Action<Serializer&, SerializeContext&> work);

  Multicast<rt::Ref<ISavable>, std::string_view> _propertyChanged;

 private:
  std::string _kmid;
  bool _isDirty = true;
  rt::WeakRef<ISavable> _parent;
  bool _saveSeparately;
};

}  // namespace Keelmoor
