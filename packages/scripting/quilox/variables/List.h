#pragma once
#include "engine/core/Box.h"
#include "engine/core/Exception.h"
#include "scripting/quilox/variables/ValueKinds.h"

namespace Quillfox {

// A bool as the item of a vector, which would otherwise pack it into a bit.
struct BoolItem {
  BoolItem(bool from = false) : value(from) {}
  operator bool() const { return value; }
  bool value;
};
template <class T>
using Items = std::vector<std::conditional_t<std::is_same_v<T, bool>, BoolItem, T>>;

// Shows the items of a list, or the keys or values of a map, as boxes. It follows their changes and keeps their owner.
class ItemsView {
 public:
  template <class T>
  ItemsView(rt::Object* owner, std::vector<T>& items)
      : _owner(owner), _type(&rt::TypeOf<std::vector<T>>()), _items(&items) {}
  int GetCount() const { return int(_type->GetContainer().size(_items)); }
  rt::Box operator[](int index) const { return {GetItemType(), GetAddress(index)}; }

 private:
  friend class UntypedList;
  const rt::Type& GetItemType() const { return _type->GetContainer().element(); }
  void* GetAddress(int index) const;

  rt::Ref<rt::Object> _owner;
  const rt::Type* _type;
  void* _items;
};

// The base of the lists and maps that variables hold. They are shared: every holder sees every change.
class Collection : public rt::Object {
  RT_OBJECT(Collection)
  virtual int GetCount() const = 0;
};

// A list of any kind, for code that learns the kind at run time. A bad index is an ArgumentOutOfRangeException, a box
// of another type an InvalidCastException that changes nothing.
class UntypedList : public Collection {
  RT_OBJECT(UntypedList)
  rt::Box GetRaw(int index) { return GetView()[index]; }
  void SetRaw(int index, const rt::Box& item);
  void InsertRaw(int index, const rt::Box& item);
  void AddRaw(const rt::Box& item) { InsertRaw(GetCount(), item); }
  void RemoveAt(int index);
  void Clear();
  virtual ItemsView GetView() = 0;

  // Every change gives the list a new version. A walk notes it first, and checks it before each step.
  uint32_t GetVersion() const { return _version; }
  void CheckVersion(uint32_t version) const;

 protected:
  static size_t Checked(int index, size_t end);
  uint32_t _version = 0;
};

template <class T>
class List final : public UntypedList {
  RT_OBJECT(List)
  List() = default;
  explicit List(std::vector<T> items) : _items(items.begin(), items.end()) {}

  int GetCount() const override { return int(_items.size()); }
  T Get(int index) const { return _items[Checked(index, _items.size())]; }
  void Set(int index, T item) { _items[Checked(index, _items.size())] = std::move(item), ++_version; }
  void Add(T item) { _items.push_back(std::move(item)), ++_version; }
  void Insert(int index, T item) {
    _items.insert(_items.begin() + Checked(index, _items.size() + 1), std::move(item));
    ++_version;
  }
  // Returns -1 when no item is equal.
  int IndexOf(const T& item) const {
    auto found = std::ranges::find_if(_items, [&](const T& each) { return SameValue(each, item); });
    return found == _items.end() ? -1 : int(found - _items.begin());
  }
  std::vector<T> ToVector() const { return {_items.begin(), _items.end()}; }
  ItemsView GetView() override { return {this, _items}; }

  // A step after the list has changed is an InvalidOperationException.
  struct Iterator {
    rt::Ref<List> list;
    uint32_t version;
    int index = 0;
    T operator*() const { return list->Get(index); }
    void operator++() { list->CheckVersion(version), ++index; }
    bool operator==(std::default_sentinel_t) const { return index >= list->GetCount(); }
  };
  Iterator begin() { return {this, _version}; }
  std::default_sentinel_t end() const { return {}; }

 private:
  Items<T> _items;
};

template <class T>
rt::Ref<List<T>> NewList(std::vector<T> items = {}) {
  return rt::New<List<T>>(std::move(items));
}

}  // namespace Quillfox

template <>
struct rt::TypeResolver<Quillfox::BoolItem> : rt::TypeResolver<bool> {};
