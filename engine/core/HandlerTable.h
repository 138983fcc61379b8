#pragma once
#include <algorithm>
#include <string>

#include "engine/core/TakeOut.h"

namespace rt {

// Handlers by group and name, for buses of named messages. What leaves dies when the table is whole again, and may come
// back to it.
//
//   for (const auto& call : _handlers.Copy("door", "open")) call(message);
template <class H>
class HandlerTable {
 public:
  struct Entry {
    std::string group, name;
    H handler;
  };

  void Add(std::string group, std::string name, H handler) {
    _entries.push_back({std::move(group), std::move(name), std::move(handler)});
  }
  // Returns the handlers of a name in the order of their coming. A copy, because they may change the table when called.
  std::vector<H> Copy(const std::string& group, const std::string& name) const {
    std::vector<H> handlers;
    for (const Entry& each : _entries) {
      if (each.group == group && each.name == name) handlers.push_back(each.handler);
    }
    return handlers;
  }
  bool Contains(const std::string& group, const std::string& name, const H& handler) const {
    return Contains(Is(group, name, handler));
  }
  template <class F>
  bool Contains(const F& matches) const {
    return std::ranges::any_of(_entries, matches);
  }

  void Remove(const std::string& group, const std::string& name, const H& handler) { Remove(Is(group, name, handler)); }
  void Remove(const std::string& group, const std::string& name) {
    Remove([&](const Entry& each) { return each.group == group && each.name == name; });
  }
  template <class F>
  void Remove(const F& matches) {
    TakeOut(_entries, matches);
  }
  void Clear() { std::exchange(_entries, {}); }

 private:
  static auto Is(const std::string& group, const std::string& name, const H& handler) {
    return [&](const Entry& each) { return each.group == group && each.name == name && each.handler == handler; };
  }
  std::vector<Entry> _entries;
};

}  // namespace rt
