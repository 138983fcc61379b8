#pragma once
#include <string>

#include "engine/core/Object.h"
#include "engine/core/OrderedMap.h"

namespace Kestrum::App::Util {

// Collects the times of stopwatches by their descriptions.
class StopwatchReporter : public rt::Object {
  RT_OBJECT(StopwatchReporter)
  explicit StopwatchReporter(std::string name) : _name(std::move(name)) {}

  const std::string& GetName() const { return _name; }
  void AddInfo(const std::string& desc, float milliseconds) { _dict[desc].push_back(milliseconds); }
  // These log or return one line per description, and empty the collector.
  void Report();
  std::string ReportString();

 private:
  std::string _name;
  rt::OrderedMap<std::string, std::vector<float>> _dict;
};

// Logs the milliseconds that its scope took, unless they are fewer than the threshold: `Stopwatch watch("unpack");`
class Stopwatch {
 public:
  explicit Stopwatch(std::string desc, rt::Ref<StopwatchReporter> reporter = nullptr, int minTimeThreshold = 1)
      : Stopwatch(std::move(desc), std::move(reporter), false, minTimeThreshold) {}
  // With a reporter and `dontPrint` the time is only recorded.
  Stopwatch(std::string desc, rt::Ref<StopwatchReporter> reporter, bool dontPrint, int minTimeThreshold = 1);
  Stopwatch(const Stopwatch&) = delete;
  ~Stopwatch() { Dispose(); }

  // Ends the measurement before the scope ends. Only the first call counts.
  void Dispose();

 private:
  std::string _desc;
  double _t;  // in seconds of real time
  int _minTimeThreshold;
  rt::Ref<StopwatchReporter> _reporter;
  bool _dontPrint;
  bool _isDisposed = false;
};

}  // namespace Kestrum::App::Util
