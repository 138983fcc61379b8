// Rows of random changes, each collection beside a standard container, with saves that run at once and with queued
// ones, and with commits that fail.
#include <random>
#include <set>

#include "saving/keelmoor/collections/tests/Tree.h"
#include "tests/support/LogCapture.h"

namespace Keelmoor::Test {
namespace {

using Action = CollectionChangedAction;

// KESTRUM_ROWS asks for a longer run.
int GetRowCount() {
  // Without the variable there are 20 rows. Text that is no number counts as 0, and then no row
  // runs.
  const char* rows = std::getenv("KESTRUM_ROWS");
  return rows ? std::atoi(rows) : 20;
}
// A multiple of 20, so that the last step, 119, is followed by a reload check in RunRows.
constexpr int kSteps = 120;

// Whatever is not int is treated as a record here, so a row over another plain type needs a change
// in this line.
template <class T>
constexpr bool kIsRecord = !std::is_same_v<T, int>;

// Holds the store's mode, the random numbers and the failure switch for both kinds of rows. The
// draws come from one generator seeded with the row's number, so a failing row can be repeated; an
// added or dropped draw changes what follows it.
template <class T>
class Row : public Tree {
 protected:
  explicit Row(int seed) : _random(seed) {
    // Four seeds in a row cover the combinations: 0 saves at once, 1 queues, 2 saves at once with
    // failing commits, 3 does both. While failures are on, one commit in four is lost.
    if (seed % 2) store->Queue();
    if (seed % 4 >= 2) store->failsToCommit = [this] { return _isFailing && Below(4) == 0; };
  }
  // The function uses _random, which is destroyed before the store in the base class, so it must
  // be gone by then.
  ~Row() { store->failsToCommit = nullptr; }
  // Gives 0 to limit - 1. The limit must not be 0, so callers check for an empty model first.
  int Below(size_t limit) { return static_cast<int>(_random() % limit); }
  // Records come with descendants two levels deep, and now and then are absent.
  T Make() {
    if constexpr (kIsRecord<T>) {
      if (Below(10) == 0) return nullptr;
      // The running number gives a new record a value of its own, so that mixed-up records show in
      // the text.
      T node = rt::New<std::remove_pointer_t<decltype(T().Get())>>(++_lastValue);
      if (Below(2)) Mutate(node);
      return node;
    } else {
      // With eight possible numbers, equal items are frequent, which tests the search for the
      // first equal one.
      return Below(8);
    }
  }
  void Mutate(const T& item) {
    if constexpr (kIsRecord<T>) {
      if (!item) return;
      rt::Ref<Node> node = item, child;
      // Goes down zero to two levels and adds children that are missing, so the value changes in
      // the item itself or somewhere below it. The collection has to notice either.
      for (int depth = Below(3); depth > 0; --depth, node = child) {
        int key = Below(2);
        if (!node->GetChildren().TryGetValue(key, child)) node->GetChildren().Add(key, child = rt::New<Node>());
      }
      node->SetValue(++_lastValue);
    }
  }
  static void AddRecords(Records& records, const std::string& path, const rt::Ref<Node>& node) {
    // A path that is taken already means that two items would overwrite each other in the store.
    EXPECT_TRUE(records.emplace(path, TextOf(node)).second) << "two items share " << path;
    for (auto [key, child] : node->GetChildren()) AddRecords(records, path + ".Children/" + std::to_string(key), child);
  }
  // Returns all that a reload must bring back of an item.
  static std::string Describe(const T& item) {
    if constexpr (kIsRecord<T>) {
      Records records;
      // The id is part of the description, so a reload that brings back the value under another id
      // fails. An absent item gives an empty text.
      if (item) AddRecords(records, item->GetKmId(), item);
      std::string text;
      for (auto& [path, record] : records) text += path + '=' + record + ' ';
      return text;
    } else {
      return std::to_string(item);
    }
  }
  // Empties the queue and lets the disk work again. One save of the root must make up for all that failed.
  void Recover() {
    // The queue runs while commits may still fail. With the switch lowered first, no queued job
    // would ever be lost.
    store->RunJobs();
    _isFailing = false;
    // Rows without failures get no save here, as it could cover up a change that did not write its
    // record.
    if (store->failsToCommit) store->FreshSaveSync(root);
  }
  // Tells whether the store has caught up; a queue is mostly left to grow.
  bool Settle() {
    if (Below(12) == 0) store->FreshSaveByPolicy(root);
    // Rows that save at once without failures are compared after each step, the others in about
    // one step of six, so that queued jobs and lost commits pile up in between.
    if ((!store->RunsAtOnce() || store->failsToCommit) && Below(6) > 0) return false;
    Recover();
    _isFailing = true;
    // Saves of the root write its own record too, which the expected records leave out.
    store->records.erase("root");
    return true;
  }

 private:
  std::mt19937 _random;
  int _lastValue = 0;
  bool _isFailing = true;
};

// Makes each change twice, in _items and in _model, while _replayed is built from the reported
// changes alone. All three must agree after a step, so a wrong report is caught even where the
// content is right.
template <class C, class T>
class SequenceRow : public Row<T> {
  // Arrays have no Clear, so this tells the two apart. Their length changes through a swap alone.
  static constexpr bool kIsList = requires(C list) { list.Clear(); };
  using Row<T>::Below, Row<T>::Make;

 public:
  explicit SequenceRow(int seed) : Row<T>(seed) {
    // Listening starts before the first swap; otherwise _replayed would lack the items that it
    // brings.
    _items->AddCollectionChanged([this](const CollectionChangeInfo<T>& change) { Replay(change); });
    Swap();
  }
  void Step() {
    if (Below(25) == 0)
      Swap();
    else if (kIsList && Below(2))
      ChangeLength();
    else if (!_model.empty())
      ChangeInPlace();
    ASSERT_EQ(_items->RetrieveSource()->items, _model);
    ASSERT_EQ(_replayed, _model);
    if (this->Settle()) ASSERT_EQ(this->store->records, GetExpectedRecords());
  }
  void CheckReload() {
    this->Recover();
    auto read = this->Read([&](SerializeContext& ctx) {
      return kIsList ? this->store->template ReadList<T>(ctx, "Items", kIsRecord<T>)
                     : this->store->template ReadArray<T>(ctx, "Items", kIsRecord<T>);
    });
    ASSERT_EQ(DescribeAll(read->items), DescribeAll(_model));
  }

 private:
  // The store keeps neither absent items at the end, nor the sequence of a list's records that have no order.
  static Texts DescribeAll(const std::vector<T>& items) {
    Texts texts;
    for (const T& item : items) texts.push_back(Row<T>::Describe(item));
    // Descending order puts the empty texts of absent items last, where the loop below drops them:
    // an empty text, 3=7 and another empty one leave just 3=7.
    if (kIsList && kIsRecord<T> && !KmHelper::CheckIsSaveWithOrder<T>()) std::ranges::sort(texts, std::greater());
    while (!texts.empty() && texts.back().empty()) texts.pop_back();
    return texts;
  }
  std::vector<T> MakeSome() {
    std::vector<T> items(Below(5));
    for (T& item : items) item = Make();
    return items;
  }
  void Swap() {
    // In one case of three the model stays, and the same items arrive in another source, where
    // their records must survive.
    if (Below(3)) _model = MakeSome();
    _items->SwapSource(ListOf(_model));
  }
  void ChangeInPlace() {
    int i = Below(_model.size()), j = Below(_model.size());
    switch (Below(5)) {
      case 0:
        return _items->Set(i, _model[i] = Make());
      case 1:
        // Between the two calls, one item is in both places and the other in none, so the list
        // lets go of a record that comes straight back.
        std::swap(_model[i], _model[j]);
        _items->Set(i, _model[i]);
        return _items->Set(j, _model[j]);
      case 2:
        // The item takes a second place, and loses one of the two.
        _items->Set(i, _model[i] = _model[j]);
        // Either the new place i or the old place j is given up. Both must leave the item linked
        // and with the id and order of the place that remains.
        if (Below(2)) i = j;
        return _items->Set(i, _model[i] = Make());
      default:
        return this->Mutate(_model[i]);
    }
  }
  void ChangeLength() {
    if constexpr (kIsList) {
      // The index may be one past the end, which suits the insertions. Cases from 4 on need an
      // item at i and are drawn only where one is left.
      int i = Below(_model.size() + 1), left = static_cast<int>(_model.size()) - i;
      auto at = _model.begin() + i;
      switch (Below(left > 0 ? 9 : 4)) {
        case 0:
          return _items->Add(_model.emplace_back(Make()));
        case 1:
          return _items->Insert(i, *_model.insert(at, Make()));
        case 2: {
          std::vector<T> items = MakeSome();
          _model.insert(at, items.begin(), items.end());
          return _items->InsertRange(i, ListOf(items));
        }
        case 3:
          // Three of four such draws do nothing, so that the list gets the time to grow.
          if (Below(4) > 0) return;
          _model.clear();
          return _items->Clear();
        case 4:
          _model.erase(at);
          return _items->RemoveAt(i);
        case 5: {
          // Zero is among the counts, as an empty range must pass without harm.
          int count = Below(std::min(left, 3) + 1);
          _model.erase(at, at + count);
          return _items->RemoveRange(i, count);
        }
        case 6: {
          T item = *at;
          // The target counts after the item is taken out: moving 0 to 2 in x, y, z first leaves
          // y, z and then gives y, z, x.
          int to = Below(_model.size());
          _model.erase(at);
          _model.insert(_model.begin() + to, item);
          return _items->Move(i, to);
        }
        default: {
          // Half of these put the item in a second time before the first equal one leaves.
          T item = *at;
          if (int to = Below(_model.size()); Below(2)) _items->Insert(to, *_model.insert(_model.begin() + to, item));
          // The insertion above may have invalidated the iterator, so the item is searched by
          // value. With 7 put before 5, 7 the front one leaves, and 5, 7 remains.
          _model.erase(std::ranges::find(_model, item));
          EXPECT_TRUE(_items->Remove(item));
        }
      }
    }
  }

  void Replay(const CollectionChangeInfo<T>& change) {
    if (change.GetAction() == Action::Reset) return _replayed.clear();
    bool isSingle = change.GetIsSingleItem();
    // Replace and Move take this path and then the insertion below, so their new index applies to
    // the sequence without the old items.
    if (change.GetAction() != Action::Add) {
      for (const T& item : isSingle ? std::vector{change.GetOldItem()} : change.GetOldItems()->items) {
        ASSERT_EQ(_replayed.at(change.GetOldStartingIndex()), item);
        // The same index serves for the whole range, since the next item moves up into the gap.
        _replayed.erase(_replayed.begin() + change.GetOldStartingIndex());
      }
    }
    if (change.GetAction() == Action::Remove) return;
    auto items = isSingle ? std::vector{change.GetNewItem()} : change.GetNewItems()->items;
    _replayed.insert(_replayed.begin() + change.GetNewStartingIndex(), items.begin(), items.end());
  }
  Records GetExpectedRecords() const {
    if constexpr (kIsRecord<T>) {
      Records records;
      for (int i = 0; i < std::ssize(_model); ++i) {
        if (!_model[i]) continue;
        auto ordered = rt::Cast<ISaveWithOrder>(_model[i]);
        if (ordered) EXPECT_EQ(ordered->GetKmOrder(), i);
        // Arrays and items with an order are stored by index. Other list items keep the id they
        // were given, which the model cannot foretell, so it is asked of the item, and AddRecords
        // makes sure that no two are equal.
        std::string id = ordered || !kIsList ? std::to_string(i) : _model[i]->GetKmId();
        this->AddRecords(records, "root.Items/" + id, _model[i]);
      }
      return records;
    } else {
      return {{"root.Items", TextOf(_model)}};
    }
  }

  // Starts without a source, and the constructor's swap brings the first one.
  rt::Ref<C> _items = this->root->template Own<C>("Items", nullptr, true);
  std::vector<T> _model, _replayed;
};

// Reports from a dictionary carry neither index nor key, so the replay can follow just the values,
// as a multiset. Keys are compared by looping over the collection.
template <class C, class T>
class DictionaryRow : public Row<T> {
  using Row<T>::Below, Row<T>::Make;

 public:
  explicit DictionaryRow(int seed) : Row<T>(seed) {
    _items->AddCollectionChanged([this](const CollectionChangeInfo<T>& change) { Replay(change); });
    Swap();
  }
  void Step() {
    Change();
    std::map<int, T> content;
    std::multiset<T> values;
    for (auto [key, value] : *_items) content[key] = *values.insert(value);
    ASSERT_EQ(content, _model);
    ASSERT_EQ(_replayed, values);
    if (this->Settle()) ASSERT_EQ(this->store->records, GetExpectedRecords());
  }
  void CheckReload() {
    this->Recover();
    auto read =
        this->Read([&](auto& ctx) { return this->store->template ReadDict<int, T>(ctx, "Items", kIsRecord<T>); });
    ASSERT_EQ(DescribeAll(read->items), DescribeAll(_model));
  }

 private:
  // Absent values have no record, and so lose their keys.
  static std::map<int, std::string> DescribeAll(const auto& items) {
    std::map<int, std::string> texts;
    for (auto& [key, value] : items) {
      if (std::string text = Row<T>::Describe(value); !text.empty()) texts[key] = text;
    }
    return texts;
  }
  void Swap() {
    // Two equal keys leave one entry, so a swap brings one or two.
    if (Below(3)) _model = {{Below(12), Make()}, {Below(12), Make()}};
    auto source = rt::New<Dictionary<int, T>>();
    for (auto& [key, value] : _model) source->items[key] = value;
    _items->SwapSource(source);
  }
  void Change() {
    int key = Below(12), other = Below(12), kind = Below(30);
    if (kind == 0) return Swap();
    if (kind == 1) {
      _model.clear();
      _items->Clear();
    } else if (kind < 7) {
      EXPECT_EQ(_items->Remove(key), _model.erase(key) > 0);
    } else if (kind < 15 || !_model.contains(key)) {
      // Keys that are absent from the model end up here for the higher kinds as well, so the
      // branches below can rely on an entry.
      _items->Set(key, _model[key] = Make());
    } else if (kind < 21) {
      // The value takes a second key, and loses one of the two.
      _items->Set(other, _model[other] = _model[key]);
      // With both keys equal the value has no second place, and a removal would lose it
      // altogether.
      if (key == other) return;
      if (Below(2)) key = other;
      _items->Remove(key);
      _model.erase(key);
    } else {
      this->Mutate(_model[key]);
    }
  }
  void Replay(const CollectionChangeInfo<T>& change) {
    EXPECT_EQ(change.GetNewStartingIndex(), -1);
    EXPECT_EQ(change.GetOldStartingIndex(), -1);
    if (change.GetAction() == Action::Reset) return _replayed.clear();
    if (auto all = change.GetNewItems()) return _replayed.insert(all->items.begin(), all->items.end());
    // Takes out one element, whereas erase by value would drop the equal values of other keys too.
    if (change.GetAction() != Action::Add) ASSERT_FALSE(_replayed.extract(change.GetOldItem()).empty());
    if (change.GetAction() != Action::Remove) _replayed.insert(change.GetNewItem());
  }
  Records GetExpectedRecords() const {
    if constexpr (kIsRecord<T>) {
      Records records;
      for (auto& [key, node] : _model) {
        if (node) this->AddRecords(records, "root.Items/" + std::to_string(key), node);
      }
      return records;
    } else {
      // The text follows the sequence of the source's own items. Step has compared the content
      // with the model before, so a wrong value cannot hide here.
      return {{"root.Items", TextOf(_items->RetrieveSource()->items)}};
    }
  }

  rt::Ref<C> _items = this->root->template Own<C>("Items", nullptr, true);
  std::map<int, T> _model;
  std::multiset<T> _replayed;
};

template <class R>
void RunRows() {
  for (int seed = 0; seed < GetRowCount(); ++seed) {
    rt::LogCapture failedCommits;
    R row(seed);
    for (int step = 0; step < kSteps; ++step) {
      row.Step();
      if (step % 20 == 19) row.CheckReload();
      // A failed ASSERT leaves just the function it stands in, so the loop has to ask for failures
      // itself. The row number is the seed that repeats the run.
      ASSERT_FALSE(testing::Test::HasFailure()) << "row " << seed << ", step " << step;
    }
  }
}

using Plain = rt::Ref<Node>;
using Ordered = rt::Ref<OrderedNode>;
// Rows over int expect one record for the whole collection, the rows over nodes one for each item
// and each descendant.
TEST(CollectionModel, List) { RunRows<SequenceRow<ObservableList<int>, int>>(); }
TEST(CollectionModel, SavableList) { RunRows<SequenceRow<ObservableListSavable<Plain>, Plain>>(); }
TEST(CollectionModel, SavableListWithOrder) { RunRows<SequenceRow<ObservableListSavable<Ordered>, Ordered>>(); }
TEST(CollectionModel, Array) { RunRows<SequenceRow<ObservableArray<int>, int>>(); }
TEST(CollectionModel, SavableArray) { RunRows<SequenceRow<ObservableArraySavable<Ordered>, Ordered>>(); }
TEST(CollectionModel, Dictionary) { RunRows<DictionaryRow<ObservableDictionary<int, int>, int>>(); }
TEST(CollectionModel, SavableDictionary) { RunRows<DictionaryRow<ObservableDictionarySavable<int, Plain>, Plain>>(); }

}  // namespace
}  // namespace Keelmoor::Test
