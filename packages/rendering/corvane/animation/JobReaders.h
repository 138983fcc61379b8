#pragma once
#include <vector>

#include "engine/jobs/Jobs.h"

namespace Corvane::Particles {

// The jobs of others that read an owner's memory. The owner completes them before it changes or frees that memory.
class JobReaders {
 public:
  void Add(rt::JobHandle reader) {
    std::erase_if(_readers, [](const rt::JobHandle& job) { return job.IsCompleted(); });
    _readers.push_back(std::move(reader));
  }
  void Complete() {
    while (!_readers.empty()) {
      const rt::JobHandle reader = std::move(_readers.back());
      _readers.pop_back();
      reader.Complete();
    }
  }

 private:
  std::vector<rt::JobHandle> _readers;
};

}  // namespace Corvane::Particles
