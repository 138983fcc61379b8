#pragma once
#include <string>

namespace rt {

// A name under which a profiler would list a stretch of code. There is no profiler, so nothing is measured with it.
struct ProfilerSampler {
  std::string name;
};

}  // namespace rt
