#pragma once
#include <string>
#include <vector>

// What the download queues of both generations work out alike.
namespace ZQV::Impl::DL {

// Returns where an item goes; a blank name stands for the last part of the address. Names may come from a server: one
// that leads out of the directory throws an IOException.
std::string GetQueueItemPath(const std::string& directory, const std::string& url, const std::string& fileName);

// Returns the progress of all `count` items while the one at `index` is under way. They weigh by their sizes, or alike
// when `bytes` is empty.
float GetQueueProgress(const std::vector<double>& bytes, size_t count, size_t index, float itemProgress);

}  // namespace ZQV::Impl::DL
