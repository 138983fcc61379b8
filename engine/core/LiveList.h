#pragma once
#include <algorithm>
#include <functional>
#include <list>
#include <utility>

namespace rt {

// A list that may change while it is walked: visitors may add and remove items, walk it again, and throw. A walk visits
// those that were there when it began. What leaves dies when nobody walks the list any more, and its destructor may
// come back to the list. Items never move in memory.
//
//   _guests.ForEach([](Guest& guest) { return guest.Dance(); });      those who give false leave
template <class T>
class LiveList {
 public:
  LiveList() = default;
  LiveList(const LiveList&) = delete;

  void Add(T value) { _items.push_back({std::move(value)}); }
  // For lists that are walked from the newest to the oldest.
  void AddFirst(T value) { _items.push_front({std::move(value)}); }

  // Removes all that match. They are not visited any more.
  template <class F>
  void Remove(const F& matches) {
    Mark(matches, State::Gone);
  }
  // The same, but those whose turn in a running walk is still to come have it.
  template <class F>
  void RemoveAfterWalk(const F& matches) {
    Mark(matches, State::Leaving);
  }
  void Clear() {
    Remove([](const T&) { return true; });
  }

  // Returns the first match, or null. It stays good until it is removed, and through a walk in which that happens.
  template <class F>
  T* Find(const F& matches) {
    for (Item& item : _items) {
      if (item.state == State::There && matches(std::as_const(item.value))) return &item.value;
    }
    return nullptr;
  }
  bool IsEmpty() const { return std::ranges::find(_items, State::There, &Item::state) == _items.end(); }
  bool IsWalked() const { return _walks > 0; }

  // With several rounds, what comes in one of them has its turn in the next.
  template <class F>
  void ForEach(const F& visit, int rounds = 1) {
    const Walk walk(*this);
    for (auto item = _items.begin(); rounds > 0 && item != _items.end(); --rounds) {
      const auto last = std::prev(_items.end());
      for (bool isOver = false; !isOver; ++item) {
        isOver = item == last;
        if (item->state != State::Gone && !std::invoke(visit, item->value)) Leave(*item, State::Gone);
      }
    }
  }

 private:
  enum class State { There, Leaving, Gone };
  struct Item {
    T value;
    State state = State::There;
  };
  struct Walk {
    LiveList& list;
    explicit Walk(LiveList& of) : list(of) { ++list._walks; }
    ~Walk() {
      if (--list._walks == 0) list.Drop();
    }
  };

  void Leave(Item& item, State state) {
    item.state = state;
    _isAnyLeaving = true;
  }
  template <class F>
  void Mark(const F& matches, State state) {
    for (Item& item : _items) {
      if (item.state < state && matches(std::as_const(item.value))) Leave(item, state);
    }
    if (!IsWalked()) Drop();
  }
  void Drop() {
    if (!std::exchange(_isAnyLeaving, false)) return;
    std::list<Item> gone;
    for (auto item = _items.begin(); item != _items.end();) {
      const auto next = std::next(item);
      if (item->state != State::There) gone.splice(gone.end(), _items, item);
      item = next;
    }
  }

  std::list<Item> _items;
  int _walks = 0;
  bool _isAnyLeaving = false;
};

}  // namespace rt
