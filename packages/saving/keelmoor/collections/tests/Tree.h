#pragma once
#include <gtest/gtest.h>

#include <map>
#include <string>
#include <vector>

#include "saving/keelmoor/collections/ObservableArray.h"
#include "saving/keelmoor/collections/ObservableDictionary.h"
#include "saving/keelmoor/collections/ObservableList.h"

// A small save tree and a store of texts under it.
namespace Keelmoor::Test {

class Node;
using Children = ObservableDictionarySavable<int, rt::Ref<Node>>;

// A record of one number, with children that are saved separately.
class Node : public rt::Object, public virtual ISavable {
  RT_LOCAL_OBJECT(Node, ISavable)
  explicit Node(int value = 0) : _value(value) {}

  int GetValue() const { return _value; }
  void SetValue(int value) {
    _value = value;
    Changed("Value");
  }
  // Makes the collection a member of this record.
  template <class C, class Source>
  rt::Ref<C> Own(std::string name, Source source, bool saveSeparately) {
    auto collection = rt::New<C>(std::move(name), std::move(source), saveSeparately);
    KmHelper::SetChild(this, collection);
    collection->AddPropertyChanged({rt::WeakRef(this), &Node::OnChildChanged});
    _collections.push_back(collection);
    return collection;
  }
  Children& GetChildren() {
    if (!_children) _children = Own<Children>("Children", rt::New<Children::Source>(), true);
    return *_children;
  }

  rt::Ref<ISavable> GetKmParent() const override { return _parent.Lock(); }
  const std::string& GetKmId() const override { return _id; }
  void SetKmId(std::string id) override {
    // A linked record would ask the store to move it, perhaps onto another.
    EXPECT_FALSE(GetKmParent());
    _id = std::move(id);
    Changed("KmId");
  }
  bool GetIsDirty() const override { return _isDirty; }
  void SetParent(rt::Ref<ISavable> parent) override {
    if (parent == GetKmParent()) return;
    _parent = parent;
    SetDirty(true, true);
  }
  void SetDirty(bool dirty, bool recursively) override {
    _isDirty = dirty;
    if (!recursively) return;
    for (auto& collection : _collections) collection->SetDirty(dirty, true);
  }
  void Invalidate(bool) override { Changed(_id); }
  void BeforeSerialize(Serializer&) override {}
  void AfterSerialize(Serializer& serializer, SerializeContext& ctx) override {
    for (auto& collection : _collections) collection->TrySave(&serializer, ctx);
  }
  void AfterDeserialize(Serializer&, SerializeContext&) override {}
  void AddPropertyChanged(PropertyChangeEventHandler handler) override { _changed.Add(std::move(handler)); }
  void RemovePropertyChanged(const PropertyChangeEventHandler& handler) override { _changed.Remove(handler); }

 private:
  void OnChildChanged(rt::Ref<ISavable>, std::string_view name) { Changed(name); }
  void Changed(std::string_view name) {
    _isDirty = true;
    _changed.Raise(this, name);
  }

  int _value;
  std::string _id;
  bool _isDirty = true;
  rt::WeakRef<ISavable> _parent;
  rt::Ref<Children> _children;
  std::vector<rt::Ref<ObservableCollection>> _collections;
  Multicast<rt::Ref<ISavable>, std::string_view> _changed;
};

class OrderedNode : public Node, public ISaveWithOrder {
  RT_LOCAL_OBJECT(OrderedNode, Node, ISaveWithOrder)
  using Node::Node;
  int GetKmOrder() const override { return _order; }
  void SetKmOrder(int order) override { _order = order; }

 private:
  int _order = -1;
};

// What the store keeps of a node: "5", or "5@2" with its order.
inline std::string TextOf(const rt::Ref<Node>& node) {
  auto ordered = rt::Cast<ISaveWithOrder>(node);
  return std::to_string(node->GetValue()) + (ordered ? "@" + std::to_string(ordered->GetKmOrder()) : "");
}
inline std::string TextOf(const std::vector<int>& items) { return testing::PrintToString(items); }
inline std::string TextOf(const rt::OrderedMap<int, int>& items) {
  return testing::PrintToString(std::vector(items.begin(), items.end()));
}

using Records = std::map<std::string, std::string>;

// Keeps a text for each path. A delete takes that one record, a delete-all what lies below it.
class Store : public Serializer {
  RT_LOCAL_OBJECT(Store, Serializer)
  Records records;
  std::vector<std::string> written;
  int actions = 0;
  bool queues = false;  // Actions wait for RunJobs.
  bool failsToWrite = false;

  void RunJobs() { _jobs->ForceComplete(); }

  rt::Ref<AsyncIO> GetAsyncIO() override { return _jobs; }
  bool CheckUseAsync() override { return !queues; }
  void OnGetContext(SerializeContext&, bool) override { ++actions; }
  void OnSaveObjectFailed(SerializeContext&, std::exception_ptr error) override { std::rethrow_exception(error); }
  void DoSaveObjectImpl(const rt::Box& value, const rt::Type&, SerializeContext& ctx) override {
    Write(ctx, TextOf(value.Get<rt::Ref<Test::Node>>()));
  }
  rt::Box DoReadImpl(const rt::Type&, SerializeContext& ctx, int&) override {
    auto found = records.find(ctx.Path->ToString());
    return found == records.end() ? rt::Box() : rt::Box(rt::New<Test::Node>(std::stoi(found->second)));
  }
  void DoDelete(SerializeContext& ctx) override { records.erase(ctx.Path->ToString()); }
  void DoDeleteAll(SerializeContext& ctx) override {
    // The two separators are neighbours, and '0' follows them.
    const std::string& path = ctx.Path->ToString();
    records.erase(records.lower_bound(path + '.'), records.lower_bound(path + '0'));
  }
  void SaveList(rt::Ref<rt::Object> list, SerializeContext& ctx) override { WriteWhole<List<int>>(list, ctx); }
  void SaveArray(rt::Ref<rt::Object> array, SerializeContext& ctx) override { WriteWhole<List<int>>(array, ctx); }
  void SaveDict(rt::Ref<rt::Object> dictionary, SerializeContext& ctx) override {
    WriteWhole<Dictionary<int, int>>(dictionary, ctx);
  }

 private:
  void Write(SerializeContext& ctx, std::string text) {
    if (failsToWrite) throw rt::IOException("The disk is full.");
    written.push_back(ctx.Path->ToString());
    records[written.back()] = std::move(text);
  }
  template <class Container>
  void WriteWhole(const rt::Ref<rt::Object>& container, SerializeContext& ctx) {
    Write(ctx, container ? TextOf(rt::Cast<Container>(container)->items) : "none");
  }

  rt::Ref<AsyncIO> _jobs = rt::New<AsyncIO>();
};

class Root : public Node, public ISerializeRoot {
  RT_LOCAL_OBJECT(Root, Node, ISerializeRoot)
  explicit Root(rt::Ref<Store> store) : _store(std::move(store)) { SetKmId("root"); }
  rt::Ref<Serializer> GetSerializer() const override { return _store; }

 private:
  rt::Ref<Store> _store;
};

template <class T>
rt::Ref<List<T>> ListOf(std::vector<T> items) {
  return rt::New<List<T>>(std::move(items));
}

struct Tree {
  // A waiting job holds its nodes, and the root holds the store.
  ~Tree() { store->RunJobs(); }

  rt::Ref<Store> store = rt::New<Store>();
  rt::Ref<Root> root = rt::New<Root>(store);
};

}  // namespace Keelmoor::Test
