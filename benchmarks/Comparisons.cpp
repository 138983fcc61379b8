/*
 * Measures benchmarks in forked processes and prints how the times of compared pairs relate to the
 * ratios wanted. Objects of Comparisons in other files fill one shared list while the program
 * starts, so the list is complete when Run is called. Run finds the names, has Measure run each in
 * a child, repeats the pairs that exceed their limit, and then builds the table. A child's Report
 * writes its times as lines of text into a pipe, from which the parent fills a Times for each
 * round.
 */
#include "benchmarks/Comparisons.h"

#include <benchmark/benchmark.h>
#include <fmt/format.h>
#include <sys/wait.h>
#include <unistd.h>

#include <map>
#include <optional>
#include <sstream>

namespace {

// A static inside a function exists from its first use. The constructors that add to it run during
// static initialization, whose order among files is not fixed.
std::vector<Comparison>& All() {
  static std::vector<Comparison> all;
  return all;
}

// By the benchmark's name with its arguments; a counter of it after a colon.
class Times {
 public:
  // A busy machine only adds: the least of several repetitions is the nearest.
  void Keep(const std::string& name, double time) {
    // With an existing name emplace changes nothing and returns the kept entry, which then takes
    // the smaller time: 5, 4 and 6 leave 4.
    const auto [kept, isNew] = _times.emplace(name, time);
    if (!isNew) kept->second = std::min(kept->second, time);
  }
  std::optional<double> Get(const std::string& name) const {
    const auto found = _times.find(name);
    return found == _times.end() ? std::nullopt : std::optional(found->second);
  }

 private:
  std::map<std::string, double> _times;
};

// The usual report in the process of one benchmark, which also tells the times to the process that makes the table.
class Report : public benchmark::ConsoleReporter {
 public:
  Report(std::FILE* times, size_t width, bool isFirst)
      : ConsoleReporter(isatty(STDOUT_FILENO) ? OO_Color : OO_None), _times(times), _width(width), _isFirst(isFirst) {}
  bool ReportContext(const Context& context) override {
    if (_isFirst) ConsoleReporter::ReportContext(context);
    // Set after the base class's ReportContext, which assigns both fields itself. The common width
    // lines up the rows of separate processes, and a header marked as printed is left out by all
    // but the first.
    name_field_width_ = _width;
    printed_header_ = !_isFirst;
    return true;
  }
  void ReportRuns(const std::vector<Run>& runs) override {
    ConsoleReporter::ReportRuns(runs);
    for (const Run& run : runs) {
      // Failed runs have no usable time, and aggregates such as the mean or median would mix with
      // the single runs from which Times keeps the least.
      if (run.error_occurred || run.run_type != Run::RT_Iteration) continue;
      const benchmark::BenchmarkName& name = run.run_name;
      const std::string key = name.function_name + (name.args.empty() ? "" : "/" + name.args);
      // The time type may be combined, as in "process_time/real_time", so its end decides. Without
      // either ending the CPU time counts.
      const bool isByTheClock = name.time_type.ends_with("real_time") || name.time_type.ends_with("manual_time");
      const double time = isByTheClock ? run.real_accumulated_time : run.cpu_accumulated_time;
      // Seconds for one iteration, whatever unit the benchmark displays, so two benchmarks with
      // different units can be divided. The number comes first because the name may contain spaces
      // and is read up to the end of the line.
      fmt::print(_times, "{} {}\n", time / double(run.iterations), key);
      for (const auto& [counter, value] : run.counters) fmt::print(_times, "{} {}:{}\n", value.value, key, counter);
    }
  }

 private:
  std::FILE* _times;
  const size_t _width;
  const bool _isFirst;
};

// Lets the library print the names that match the filter into a string instead of running them.
// Listing is a global flag, which has to be switched off again or the children would inherit it
// and list instead of measure. Repeated names are dropped and the order is kept.
std::vector<std::string> FindBenchmarks(const std::string& filter) {
  auto list = [](const char* isListing) {
    const char* arguments[] = {program_invocation_name, isListing};
    int count = 2;
    benchmark::Initialize(&count, const_cast<char**>(arguments));
  };
  std::stringstream lines;
  benchmark::ConsoleReporter reporter;
  reporter.SetOutputStream(&lines);
  list("--benchmark_list_tests=true");
  benchmark::RunSpecifiedBenchmarks(&reporter, filter);
  list("--benchmark_list_tests=false");
  std::vector<std::string> names;
  for (std::string name; std::getline(lines, name);) {
    if (std::ranges::find(names, name) == names.end()) names.push_back(name);
  }
  return names;
}

// The name may end with how the time is taken, "/iterations:1/real_time", which comparisons leave out.
bool IsPartOf(const Comparison& comparison, const std::string& name) {
  std::string key = name;
  for (const char* end : {"/iterations:", "/repeats:", "/min_time:", "/process_time", "/real_time", "/manual_time"})
    key = key.substr(0, key.find(end));
  // A comparison may name a counter, so "X:allocations" also needs benchmark X. The colon in the
  // test keeps "RaiseEvent" from matching "RaiseEventToWeakListeners".
  auto isOfIt = [&](const std::string& measured) { return measured == key || measured.starts_with(key + ':'); };
  return isOfIt(comparison.benchmark) || isOfIt(comparison.peersBenchmark);
}

// In a process of its own: what one leaves behind, like threads, caches and scattered memory, slows no other.
void Measure(const std::string& name, size_t width, bool isFirst, Times& times) {
  int ends[2];
  if (pipe(ends) != 0) return;
  // What is still buffered would be copied into the child by fork and printed twice.
  std::fflush(stdout);
  const pid_t child = fork();
  if (child == 0) {
    close(ends[0]);
    std::FILE* output = fdopen(ends[1], "w");
    std::string filter = "^";
    // The library takes the filter as a regular expression. Escaping makes "a.b" into "^a\.b$",
    // which matches that name alone.
    for (char c : name) filter += (std::strchr(".[](){}*+?|^$\\", c) ? "\\" : "") + std::string(1, c);
    Report report(output, width, isFirst);
    benchmark::RunSpecifiedBenchmarks(&report, filter + '$');
    // Flushes the last lines into the pipe. The exit after it runs static destructors, and its
    // zero tells the parent that all went well.
    std::fclose(output);
    std::exit(0);
  }
  // The parent's own writing end has to be closed first, since read reports the end only when no
  // process holds one. Reading comes before waitpid, because a child with a full pipe would block
  // while the parent waits for it.
  close(ends[1]);
  std::stringstream lines;
  char buffer[4096];
  for (ssize_t size; (size = read(ends[0], buffer, sizeof(buffer))) > 0;) lines.write(buffer, size);
  close(ends[0]);
  int status = 0;
  // A child that failed is named, but the times it sent before that are still kept.
  if (child < 0 || waitpid(child, &status, 0) < 0 || status != 0) fmt::print("{} has failed\n", name);
  double time;
  for (std::string key; lines >> time && std::getline(lines >> std::ws, key);) times.Keep(key, time);
}

}  // namespace

Comparisons::Comparisons(std::initializer_list<Comparison> comparisons) { All().insert(All().end(), comparisons); }

void Comparisons::Run() {
  const std::string filter = benchmark::GetBenchmarkFilter();
  std::vector<std::string> names = FindBenchmarks(filter);
  auto keepPartsOf = [&](auto isMeant) {
    std::erase_if(names, [&](const std::string& name) {
      return std::ranges::none_of(All(), [&](const Comparison& each) { return isMeant(each) && IsPartOf(each, name); });
    });
  };
  // Without a filter, benchmarks that no comparison mentions are left out. With one, all that
  // match it are run.
  if (filter.empty()) keepPartsOf([](const Comparison&) { return true; });
  size_t width = 10;
  for (const std::string& name : names) width = std::max(width, name.size());
  Times times[2];
  for (const std::string& name : names) Measure(name, width, name == names.front(), times[0]);

  // Divides only times of the same round, as the machine may have been busier in one than in the
  // other. A second round with both times replaces the first, and the result is empty if no round
  // has both.
  auto getRatio = [&](const Comparison& each) {
    std::optional<double> latest;
    for (const Times& round : times) {
      const auto time = round.Get(each.benchmark), peersTime = round.Get(each.peersBenchmark);
      if (time && peersTime) latest = *time / *peersTime;
    }
    return latest;
  };
  // Something else may have kept the machine busy during one of the two: what has missed is measured anew.
  keepPartsOf([&](const Comparison& each) { return getRatio(each) > each.wanted; });
  // An empty optional compares as less than any number, so pairs without both times were not kept
  // for this round. A pair that missed has both its sides repeated.
  for (const std::string& name : names) Measure(name, width, false, times[1]);

  constexpr const char* kLine = "{:<45} {:<32} {:>7} {:>7}  {}\n";
  std::string table;
  int met = 0, count = 0;
  for (const Comparison& each : All()) {
    const auto ratio = getRatio(each);
    // With a filter, pairs that were not fully measured are left out; without one they stay in the
    // table as "not measured".
    if (!ratio && !filter.empty()) continue;
    ++count;
    // The exact ratio is compared, not the printed one: 1.204 against 1.2 shows as 1.20 and is
    // still "MISSED". An equal ratio is met.
    met += ratio && *ratio <= each.wanted;
    table += fmt::format(kLine, each.what, each.peer, ratio ? fmt::format("{:.2f}", *ratio) : "-",
                         fmt::format("{:.2f}", each.wanted),
                         !ratio ? "not measured" : *ratio <= each.wanted ? "met" : "MISSED");
  }
  if (count == 0) return;
  fmt::print("\nHow many times as long as its peer each hot path takes; {} of {} are as wanted:\n\n", met, count);
  fmt::print(kLine, "hot path", "peer", "ratio", "wanted", "");
  fmt::print("{}", table);
}
