/*
 * Describes a change of an observable collection to its listeners. A static factory fixes the
 * action and fills in the positions and either the single items or the lists; the constructor is
 * private, so that these parts are set together. A listener registers through the interface,
 * receives the change by const reference and looks at the action first, since that decides which
 * sides mean anything.
 */
#pragma once
#include <cstdint>
#include <utility>

#include "engine/core/Delegate.h"
#include "saving/keelmoor/SharedCollections.h"

namespace Keelmoor {

enum class CollectionChangedAction : int32_t { Add = 0, Replace = 1, Remove = 2, Reset = 3 };

// One change of an observable collection. An item that changed itself is a Replace with it on both sides. Positions are
// -1 where there is no such item, and always in dictionaries. The lists are shared, and may be the collection's own.
template <class T>
class CollectionChangeInfo {
 public:
  using Items = rt::Ref<List<T>>;

  // Counts as a single item although it carries none, so the action must be checked before the
  // items are read.
  static CollectionChangeInfo Reset() { return {CollectionChangedAction::Reset, true, -1, -1}; }
  static CollectionChangeInfo Add(T newItem, int index) {
    CollectionChangeInfo info(CollectionChangedAction::Add, true, index, -1);
    info._newItem = std::move(newItem);
    return info;
  }
  static CollectionChangeInfo Add(Items newItems, int index) {
    CollectionChangeInfo info(CollectionChangedAction::Add, false, index, -1);
    info._newItems = std::move(newItems);
    return info;
  }
  static CollectionChangeInfo Remove(T oldItem, int index) {
    CollectionChangeInfo info(CollectionChangedAction::Remove, true, -1, index);
    info._oldItem = std::move(oldItem);
    return info;
  }
  static CollectionChangeInfo Remove(Items oldItems, int index) {
    CollectionChangeInfo info(CollectionChangedAction::Remove, false, -1, index);
    info._oldItems = std::move(oldItems);
    return info;
  }
  // One index serves both sides: Replace(a, b, 2) gives 2 as the new and the old position.
  static CollectionChangeInfo Replace(T oldItem, T newItem, int newIndex) {
    CollectionChangeInfo info(CollectionChangedAction::Replace, true, newIndex, newIndex);
    info._oldItem = std::move(oldItem);
    info._newItem = std::move(newItem);
    return info;
  }
  static CollectionChangeInfo Replace(Items oldItems, int oldIndex, Items newItems, int newIndex) {
    CollectionChangeInfo info(CollectionChangedAction::Replace, false, newIndex, oldIndex);
    info._oldItems = std::move(oldItems);
    info._newItems = std::move(newItems);
    return info;
  }

  CollectionChangedAction GetAction() const { return _action; }
  // Tells whether the items are in NewItem and OldItem, as opposed to NewItems and OldItems.
  bool GetIsSingleItem() const { return _isSingleItem; }
  // These references point into this object, so copy what must outlive it.
  const T& GetNewItem() const { return _newItem; }
  const T& GetOldItem() const { return _oldItem; }
  const Items& GetNewItems() const { return _newItems; }
  const Items& GetOldItems() const { return _oldItems; }
  int GetNewStartingIndex() const { return _newStartingIndex; }
  int GetOldStartingIndex() const { return _oldStartingIndex; }

 private:
  // The new position comes first here, whereas the list form of Replace takes the old side first.
  // Both are plain ints, so the compiler accepts a swap.
  CollectionChangeInfo(CollectionChangedAction action, bool isSingleItem, int newIndex, int oldIndex)
      : _action(action), _isSingleItem(isSingleItem), _newStartingIndex(newIndex), _oldStartingIndex(oldIndex) {}

  CollectionChangedAction _action;
  bool _isSingleItem;
  // An unused side keeps its default value. With T as int, an Add reports 0 as its old item, which
  // looks like a real one.
  T _newItem{};
  T _oldItem{};
  Items _newItems;
  Items _oldItems;
  int _newStartingIndex;
  int _oldStartingIndex;
};

template <class TElem>
using CollectionChanged = rt::Action<const CollectionChangeInfo<TElem>&>;

template <class TElem>
class IKmCollectionChanged : public virtual rt::Interface {
 public:
  virtual void AddCollectionChanged(CollectionChanged<TElem> handler) = 0;
  virtual void RemoveCollectionChanged(const CollectionChanged<TElem>& handler) = 0;
};

}  // namespace Keelmoor
