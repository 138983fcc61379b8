#pragma once
#include <optional>
#include <string>

#include "engine/core/Box.h"
#include "engine/core/OrderedMap.h"
#include "engine/text/TimeSpan.h"

// How the cache lies on the disk, and its log:
//
//   cachefiles/<pool>/<pool>.meta
//   cachefiles/<pool>/objects/3f/3f…9a.png          the copy, named by the SHA-1 of its key
//   cachefiles/<pool>/objects/3f/3f…9a.png.meta
//   cachefiles/<pool>/objects/3f/3f…9a.png.chk      empty; its age tells when the server is asked again
namespace Kestrum::Nimbo::Caching {

std::string GetCacheRoot();
// The name of a pool's folder.
std::string GetPoolName(const std::string& name);
std::string GetPoolPath(const std::string& name);
std::string GetCacheFilePathInternal(const std::string& poolPath, const std::string& url, const std::string& customKey);

// What is read back from the metadata file of a pool or of an item.
struct MetaData {
  RT_RECORD(MetaData)
  std::optional<std::string> checksum;
  std::optional<std::string> externalChecksum;
  int32_t capacity = 1000;
  rt::TimeSpan expire{30 * rt::TimeSpan::kDay};
};
// Reads a metadata file. Returns nothing when the file is missing or damaged; damage is logged, with `whose` at the end
// of the message. Throws when it is there but cannot be read at the moment.
std::optional<MetaData> ReadMetaData(const std::string& path, const std::string& whose);
void WriteMetaData(const std::string& path, const rt::OrderedMap<std::string, rt::Box>& values);
inline rt::Box TextOrNull(const std::string& text) { return text.empty() ? rt::Box() : rt::Box(text); }

// Whether the error says that somebody else has the file open.
bool IsSharingViolation(const std::exception_ptr& error);
void LogInfo(const std::string& text);

}  // namespace Kestrum::Nimbo::Caching
