/*
 * Runs this same program again as a child for one measurement and reads the number that it prints.
 * Constructors link the objects into a list, in which the child finds the measurement by name
 * through Enter.
 */
#include "benchmarks/FreshProcess.h"

#include <cstdio>
#include <filesystem>
#include <string>

namespace {

constexpr const char* kOption = "--measure-alone";
// Initialized as a constant, hence before any constructor of a namespace-scope object links itself
// in.
const FreshProcess* first = nullptr;

}  // namespace

FreshProcess::FreshProcess(const char* name, double (*measure)()) : _name(name), _measure(measure), _next(first) {
  first = this;
}

double FreshProcess::Run() const {
  // What is measured may print lines of its own; the seconds come last, so tail keeps just them.
  const std::string command = "'" + std::filesystem::read_symlink("/proc/self/exe").string() + "' " + kOption + ' ' +
                              _name + " 2>/dev/null | tail -1";
  std::FILE* output = popen(command.c_str(), "r");
  if (!output) return 0;
  double seconds = 0;
  const bool isRead = std::fscanf(output, "%lf", &seconds) == 1;
  pclose(output);
  return isRead ? seconds : 0;
}

bool FreshProcess::Enter(int argc, char** argv) {
  if (argc != 3 || std::string(argv[1]) != kOption) return false;
  for (const FreshProcess* each = first; each; each = each->_next) {
    if (argv[2] == std::string(each->_name)) std::printf("%f\n", each->_measure());
  }
  return true;
}
