#pragma once
#include <atomic>
#include <cstdio>
#include <string>

namespace test {

// What a process that may be killed at any moment leaves for the next. It lies in memory that they share.
struct Ledger {
  std::atomic<int> frames = 0;    // grows as long as the process is alive
  std::atomic<int> launches = 0;  // of games
  char doing[200] = "";           // what it did last
  // A number that the monkey counts up in the saves of each game. A save holds at least the first and at most the
  // second.
  struct Count {
    int kept = 0, written = 0;
  };
  Count counts[8];
  // The toys as they must be in the kitchen; empty when nobody knows.
  char kitchen[4000] = "";

  void Do(const std::string& what) { std::snprintf(doing, sizeof doing, "%s", what.c_str()); }
};

}  // namespace test
