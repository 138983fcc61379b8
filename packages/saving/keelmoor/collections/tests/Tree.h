/*
 * Gives the collection tests a tree of numbered nodes and a store that writes each node or
 * container as short readable text. A change in an owned collection climbs by way of
 * OnChildChanged, marking each node dirty on its path, while saving and reading go downwards:
 * first the node's own number, then its collections. Root ends the climb by handing out the store
 * as serializer. Tree ties one store to one root and lets a test read inside a context at that
 * root.
 */
#pragma once
#include <gtest/gtest.h>

#include <sstream>
#include <string>
#include <vector>

#include "saving/keelmoor/collections/ObservableArray.h"
#include "saving/keelmoor/collections/ObservableDictionary.h"
#include "saving/keelmoor/collections/ObservableList.h"
#include "saving/keelmoor/tests/MemoryStore.h"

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
    // Own adds to the list of collections and never replaces, so a second call for the same member
    // would leave both to be saved.
    auto collection = rt::New<C>(std::move(name), std::move(source), saveSeparately);
    KmHelper::SetChild(this, collection);
    // The node holds the collection strongly, so the handler holds the node weakly; two strong
    // links would keep both alive for good.
    collection->AddPropertyChanged({rt::WeakRef(this), &Node::OnChildChanged});
    _collections.push_back(collection);
    return collection;
  }
  Children& GetChildren() {
    // Made on first use, so a node whose children nobody asked for has no collection to save,
    // unless it was read from the store.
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
    // Setting the present parent again leaves the flags alone. A different one marks the node and
    // its collections dirty.
    if (parent == GetKmParent()) return;
    _parent = parent;
    SetDirty(true, true);
  }
  void SetDirty(bool dirty, bool recursively) override {
    _isDirty = dirty;
    // Without `recursively` only the node's own flag changes, and the collections keep theirs.
    if (!recursively) return;
    for (auto& collection : _collections) collection->SetDirty(dirty, true);
  }
  // Counts as a change of the node itself: it becomes dirty and its listeners hear its id as the
  // name.
  void Invalidate(bool) override { Changed(_id); }
  void BeforeSerialize(Serializer&) override {}
  void AfterSerialize(Serializer& serializer, SerializeContext& ctx) override {
    // The collections get the context of the node's own save, and each decides in its TrySave what
    // to write.
    for (auto& collection : _collections) collection->TrySave(&serializer, ctx);
  }
  void AfterDeserialize(Serializer& serializer, SerializeContext& ctx) override {
    // Own links the dictionary just read and enters it in `_collections`, so later changes and
    // saves reach it as if GetChildren had made it.
    _children = Own<Children>("Children", serializer.ReadDict<int, rt::Ref<Node>>(ctx, "Children", true), true);
    // Comes after Own, whose linking may set the flag. The second false asks for no descent into
    // the nodes held.
    _children->SetDirty(false, false);
  }
  void AddPropertyChanged(PropertyChangeEventHandler handler) override { _changed.Add(std::move(handler)); }
  void RemovePropertyChanged(const PropertyChangeEventHandler& handler) override { _changed.Remove(handler); }

 private:
  // The name is passed on as it came, so a listener at the top learns what changed but not how
  // deep it lies.
  void OnChildChanged(rt::Ref<ISavable>, std::string_view name) { Changed(name); }
  void Changed(std::string_view name) {
    // Set before the handlers run, so that one which asks GetIsDirty already gets true.
    _isDirty = true;
    _changed.Raise(this, name);
  }

  int _value;
  std::string _id;
  bool _isDirty = true;
  // Weak, because parents own their children through the collections.
  rt::WeakRef<ISavable> _parent;
  rt::Ref<Children> _children;
  // Everything made by Own, in that order; SetDirty and AfterSerialize walk this list, not
  // `_children`.
  std::vector<rt::Ref<ObservableCollection>> _collections;
  Multicast<rt::Ref<ISavable>, std::string_view> _changed;
};

// A node with a save order, which the store appends to its text: value 5 with the initial order
// gives "5@-1".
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
inline std::string TextOf(const std::vector<int>& items) {
  std::string text;
  // Each number is followed by a space, the last one too: {1, 2} gives "1 2 ", and no items give
  // an empty text.
  for (int item : items) text += std::to_string(item) + ' ';
  return text;
}
inline std::string TextOf(const rt::OrderedMap<int, int>& items) {
  std::string text;
  // Keys and values alternate, so {1: 5, 2: 6} becomes "1 5 2 6 ".
  for (auto& [key, value] : items) text += TextOf(std::vector{key, value});
  return text;
}

// Spares the rows of the models their thousands of switches between threads.
class SameThreadQueue : public AsyncIO {
  RT_LOCAL_OBJECT(SameThreadQueue, AsyncIO)
  void ForceRun() override { RunJobs(); }
};

// Keeps nodes and containers of numbers as texts that tests can read.
class Store : public MemoryStore {
  RT_LOCAL_OBJECT(Store, MemoryStore)
  Store() : MemoryStore(rt::New<SameThreadQueue>()) {}
  // While false, the error of a failed object save is thrown on to the caller; true lets the hook
  // return and the action continue.
  bool swallowsErrors = false;
  std::function<bool()> failsToCommit;  // Is asked for each action, which is then rolled back.

 private:
  void OnGetContext(SerializeContext&, bool) override {
    ++actions;
    // The snapshot is taken before the action writes anything, and only when this action is meant
    // to fail.
    if (failsToCommit && failsToCommit()) _before = records;
  }
  void OnReturnContext(SerializeContext&) override {
    if (!_before) return;
    // The exchange empties the snapshot before the throw, so the next action is not rolled back
    // too. `written` and `actions` are not restored.
    records = *std::exchange(_before, std::nullopt);
    throw rt::IOException("The commit failed.");
  }
  void OnSaveObjectFailed(SerializeContext&, std::exception_ptr error) override {
    if (!swallowsErrors) std::rethrow_exception(error);
  }
  std::string Encode(const rt::Box& value, const rt::Type&) override {
    // These texts hold just digits, signs and spaces, so they need no closing '.': an order can be
    // cut off at the '@'.
    if (auto list = rt::Cast<List<int>>(value.GetObject())) return TextOf(list->items);
    if (auto table = rt::Cast<Dictionary<int, int>>(value.GetObject())) return TextOf(table->items);
    return std::to_string(value.Get<rt::Ref<Test::Node>>()->GetValue());
  }
  rt::Box Decode(const std::string& text, const rt::Type& declared) override {
    // The declared type decides, not the text, and it must match exactly; what no test below
    // accepts is read as a dictionary.
    if (&declared == &OrderedNode::StaticType()) return rt::New<OrderedNode>(std::stoi(text));
    if (&declared == &Test::Node::StaticType()) return rt::New<Test::Node>(std::stoi(text));
    std::vector<int> numbers;
    std::istringstream words(text);
    for (int number; words >> number;) numbers.push_back(number);
    if (&declared == &List<int>::StaticType()) return rt::New<List<int>>(numbers);
    auto table = rt::New<Dictionary<int, int>>();
    // Takes the numbers in pairs, so "1 5 2 6 " gives {1: 5, 2: 6}. It relies on the even count
    // that TextOf writes.
    for (size_t i = 0; i < numbers.size(); i += 2) table->items[numbers[i]] = numbers[i + 1];
    return table;
  }

  std::optional<Records> _before;
};

// The node at the top of a tree. Its id is set in the constructor, where it cannot have a parent
// yet, as SetKmId expects.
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
  // Returns what `read` gives in a context that stands at the root.
  template <class F>
  auto Read(F read) {
    // Filled from inside the action, so the result type needs a default value and an assignment.
    std::invoke_result_t<F, SerializeContext&> result;
    store->FreshActionSync(
        root, [&](SerializeContext& ctx) { result = read(ctx); },
        [](SerializeContext&, std::exception_ptr error) { std::rethrow_exception(error); });
    return result;
  }

  rt::Ref<Store> store = rt::New<Store>();
  // Must be declared after `store`, because members are initialised in the order of their
  // declaration and this one takes the store.
  rt::Ref<Root> root = rt::New<Root>(store);
};

}  // namespace Keelmoor::Test
