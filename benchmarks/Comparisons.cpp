#include "benchmarks/Comparisons.h"

#include <benchmark/benchmark.h>
#include <fmt/format.h>

#include <map>
#include <optional>

namespace {

std::vector<Comparison>& All() {
  static std::vector<Comparison> all;
  return all;
}

// Passes everything on to the usual report and keeps the times.
class Times : public benchmark::BenchmarkReporter {
 public:
  bool ReportContext(const Context& context) override { return _report->ReportContext(context); }
  void ReportRuns(const std::vector<Run>& runs) override {
    _report->ReportRuns(runs);
    for (const Run& run : runs) {
      if (run.error_occurred || run.run_type != Run::RT_Iteration) continue;
      const benchmark::BenchmarkName& name = run.run_name;
      const std::string key = name.function_name + (name.args.empty() ? "" : "/" + name.args);
      const bool isByTheClock = name.time_type.ends_with("real_time") || name.time_type.ends_with("manual_time");
      Keep(key, (isByTheClock ? run.real_accumulated_time : run.cpu_accumulated_time) / double(run.iterations));
      for (const auto& [counter, value] : run.counters) Keep(key + ":" + counter, value);
    }
  }
  void Finalize() override { _report->Finalize(); }

  std::optional<double> Get(const std::string& name) const {
    const auto found = _times.find(name);
    return found == _times.end() ? std::nullopt : std::optional(found->second);
  }

 private:
  // A busy machine only adds: the least of several repetitions is the nearest.
  void Keep(const std::string& name, double time) {
    const auto [kept, isNew] = _times.emplace(name, time);
    if (!isNew) kept->second = std::min(kept->second, time);
  }
  benchmark::BenchmarkReporter* _report = benchmark::CreateDefaultDisplayReporter();  // lives as long as the program
  std::map<std::string, double> _times;
};

}  // namespace

Comparisons::Comparisons(std::initializer_list<Comparison> comparisons) { All().insert(All().end(), comparisons); }

void Comparisons::Run() {
  Times times;
  benchmark::RunSpecifiedBenchmarks(&times);
  constexpr const char* kLine = "{:<45} {:<32} {:>7} {:>7}  {}\n";
  std::string table;
  int met = 0, count = 0;
  for (const Comparison& each : All()) {
    const auto time = times.Get(each.benchmark), peersTime = times.Get(each.peersBenchmark);
    if (!time && !peersTime) continue;
    ++count;
    std::string ratio = "-", verdict = "not measured";
    if (time && peersTime) {
      const bool isMet = *time <= *peersTime * each.wanted;
      met += isMet;
      ratio = fmt::format("{:.2f}", *time / *peersTime);
      verdict = isMet ? "met" : "MISSED";
    }
    table += fmt::format(kLine, each.what, each.peer, ratio, fmt::format("{:.2f}", each.wanted), verdict);
  }
  if (count == 0) return;
  fmt::print("\nHow many times as long as its peer each hot path takes; {} of {} are as wanted:\n\n", met, count);
  fmt::print(kLine, "hot path", "peer", "ratio", "wanted", "");
  fmt::print("{}", table);
}
