#pragma once
#include <string>
#include <vector>

// Lines of the table with which ./bench ends. A file declares its own beside its benchmarks:
//
//   const Comparisons comparisons{
//       {"an event with ten listeners", "RaiseEvent", "a vector of functions", "RaiseVectorOfFunctions", 2.5},
//   };
//
// The first benchmark's time is divided by the second's. "Name:counter" takes a counter of the benchmark for its time.
struct Comparison {
  std::string what, benchmark;
  std::string peer, peersBenchmark;
  double wanted;  // the ratio at most
};

class Comparisons {
 public:
  Comparisons(std::initializer_list<Comparison> comparisons);

  // Runs the benchmarks that the command line asks for, or without a filter all that are compared, each in a process of
  // its own. Prints the table of what they compare.
  static void Run();
};
