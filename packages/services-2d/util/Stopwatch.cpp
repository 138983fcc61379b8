/*
 * Measures real time from a stopwatch's construction to its disposal and hands the milliseconds to
 * a reporter, the log or both. The reporter gathers them by description until a report empties it.
 */
#include "services-2d/util/Stopwatch.h"

#include <numeric>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "engine/tasks/Time.h"

namespace Kestrum::App::Util {

RT_CLASS(StopwatchReporter, RT_GETTER(Name));

void StopwatchReporter::Report() { rt::Log(ReportString()); }

std::string StopwatchReporter::ReportString() {
  std::string text = _name + " Stopwatch Report:\n";
  // Taking the map out empties the collector before the loop. A description enters it together
  // with its first time, so the division never meets a count of zero.
  for (const auto& [desc, times] : std::exchange(_dict, {})) {
    const float total = std::accumulate(times.begin(), times.end(), 0.0);
    text += rt::Format("{0} | total: {1} | avg: {2} | count: {3}\n", desc, total, total / times.size(), times.size());
  }
  return text;
}

Stopwatch::Stopwatch(std::string desc, rt::Ref<StopwatchReporter> reporter, bool dontPrint, int minTimeThreshold)
    : _desc(std::move(desc)),
      _t(rt::Time::GetRealTime()),
      _minTimeThreshold(minTimeThreshold),
      _reporter(std::move(reporter)),
      _dontPrint(dontPrint) {}

void Stopwatch::Dispose() {
  if (std::exchange(_isDisposed, true)) return;
  // In steps of 100 ns, so that no rounding noise is printed.
  const double elapsed = std::round((rt::Time::GetRealTime() - _t) * 1e7) / 1e4;
  // Recorded before the threshold is checked, so short times count in reports too.
  if (_reporter && !_desc.empty()) _reporter->AddInfo(_desc, elapsed);
  if (elapsed < _minTimeThreshold || (_reporter && _dontPrint)) return;
  rt::Log(rt::Format("{0}({1}) ms", _desc.empty() ? "" : _desc + ": ", elapsed));
}

}  // namespace Kestrum::App::Util
