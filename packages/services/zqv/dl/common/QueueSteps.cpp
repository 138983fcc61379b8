/*
 * Works out where a queue item is stored and how far the whole queue has come.
 */
#include "services/zqv/dl/common/QueueSteps.h"

#include <cmath>
#include <numeric>

#include "engine/core/text/Text.h"
#include "engine/files/Path.h"

namespace ZQV::Impl::DL {

std::string GetQueueItemPath(const std::string& directory, const std::string& url, const std::string& fileName) {
  // Query and fragment are cut off first: "files/pack.zip?v=2" gives "pack.zip".
  std::string name = rt::IsBlank(fileName) ? rt::Path::GetFileName(url.substr(0, url.find_first_of("?#"))) : fileName;
  return rt::Path::CombineInside(directory, name);
}

float GetQueueProgress(const std::vector<double>& bytes, size_t count, size_t index, float itemProgress) {
  // With 4 items, index 1 and half of that item done, this is 1.5 / 4 = 0.375.
  if (bytes.empty()) return (static_cast<float>(index) + itemProgress) / static_cast<float>(count);
  double before = std::accumulate(bytes.begin(), bytes.begin() + static_cast<ptrdiff_t>(index), 0.0);
  double all = std::accumulate(bytes.begin(), bytes.end(), 0.0);
  // Sizes of 100 and 300 with the second half done give (100 + 150) / 400 = 0.625.
  return static_cast<float>((before + std::floor(bytes[index] * itemProgress)) / all);
}

}  // namespace ZQV::Impl::DL
