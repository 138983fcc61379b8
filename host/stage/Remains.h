#pragma once
#include <cstdint>
#include <ostream>
#include <string>
#include <vector>

namespace host {

// What a game that is over must not have left behind: two of these, taken after two visits, are equal.
struct Remains {
  Remains();

  int64_t objects, files = 0, processes = 0;
  size_t modules;
  std::vector<std::string> sceneObjects;
  int mappedCode = 0;  // pieces of it

  bool operator==(const Remains&) const = default;
  std::string Describe() const;
  friend std::ostream& operator<<(std::ostream& out, const Remains& remains) { return out << remains.Describe(); }
};

// Without those of pools, which grow as they like and stay. A thread may end a moment after its work is done.
int CountThreads();

}  // namespace host
