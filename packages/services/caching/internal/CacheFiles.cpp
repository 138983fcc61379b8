/*
 * Decides where pools and copies lie on the disk, and reads and writes the metadata beside them.
 * Paths depend only on the names, URLs and keys given, so the same input leads to the same file
 * after a restart. Changing how they are built would leave existing copies unfound.
 */
#include "services/caching/internal/CacheFiles.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "engine/crypto/Hash.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "foundation/ksjson/KSJson.h"
#include "services/caching/NimboCaching.h"
#include "services/zqv/fidi/FiDi.h"
#include "services/zqv/log/Log.h"

namespace Kestrum::Nimbo::Caching {
namespace {

using ::Kestrum::Brio::KSJson;
using ::ZQV::FiDi;

rt::Ref<::ZQV::ILogger> GetLogger() { return ::ZQV::Log::GetLogger("NimboCaching"); }

std::string GetExtension(std::string_view url) {
  if (const size_t scheme = url.find("://"); scheme != url.npos) {
    url = url.substr(scheme + 3);
    url = url.substr(0, url.find_first_of("?#"));
    // A bare host has no file name; without this check "host.com" would give the extension ".com".
    // With a path, "host/a.png?v=2" is first cut to "host/a.png" and gives ".png".
    if (url.find('/') == url.npos) return "";
  }
  const std::string extension = rt::Path::GetExtension(url);
  return extension == "." ? "" : extension;
}

}  // namespace

std::string GetCacheRoot() { return FiDi::GetAbsolutePath(NimboCaching::BASE_PATH, FiDi::PathType::TempPath); }

std::string GetPoolName(const std::string& name) {
  if (rt::IsBlank(name)) return NimboCaching::DEFAULT_POOL_NAME;
  // A new pool empties its folder, which therefore must never be one above.
  if (name == "." || name == "..") return std::string(name.size(), '_');
  std::string safe = name;
  const std::string_view invalid = rt::Path::GetInvalidFileNameChars();
  std::ranges::replace_if(
      safe, [&](char c) { return c == ' ' || invalid.find(c) != invalid.npos; }, '_');
  return safe;
}

std::string GetPoolPath(const std::string& name) { return rt::Path::Combine(GetCacheRoot(), GetPoolName(name)); }

std::string GetCacheFilePathInternal(const std::string& poolPath, const std::string& url,
                                     const std::string& customKey) {
  if (rt::IsBlank(url)) throw rt::ArgumentNullException("url");
  // A custom key replaces the URL in the hash, but the extension still comes from the URL. A hash
  // that begins with "ab12" lies in objects/ab.
  const std::string hash = rt::ToHex(rt::Hash::Of(rt::HashKind::Sha1, customKey.empty() ? url : customKey));
  return rt::Path::Combine(poolPath, "objects", hash.substr(0, 2), hash + GetExtension(url));
}

std::optional<MetaData> ReadMetaData(const std::string& path, const std::string& whose) {
  // Stands outside the try: a failed read must reach the pool's constructor, which then keeps its
  // copies instead of emptying the folder.
  const auto bytes = rt::File::ReadIfThere(path);
  if (!bytes) return {};
  // Logged as 1 for text that is blank or cannot be decoded, 2 for text that is not JSON, and 3
  // for JSON that is no dictionary or does not fit MetaData.
  int step = 1;
  try {
    if (const std::string text = rt::DecodeText(*bytes); !rt::IsBlank(text)) {
      ++step;
      const auto json = KSJson::Deserialize(text);
      ++step;
      if (json->IsDictionary()) return json->To(rt::TypeOf<MetaData>()).Get<MetaData>();
    }
  } catch (const rt::Exception&) {
    // The step tells what was wrong.
  }
  if (const auto logger = GetLogger()) logger->Error(fmt::format("无法解析metadata{}, {}", step, whose));
  return {};
}

void WriteMetaData(const std::string& path, const rt::OrderedMap<std::string, rt::Box>& values) {
  FiDi::CreateParentDirectory(path);
  rt::File::ReplaceAllText(path, KSJson::Serialize(values), false);
}

bool IsSharingViolation(const std::exception_ptr& error) {
  // Goes by the word in the message, in any case; an error worded otherwise is not recognised.
  return rt::ToLower(rt::MessageOf(error)).find("sharing") != std::string::npos;
}

void LogInfo(const std::string& text) {
  if (const auto logger = GetLogger()) logger->Info(text);
}

RT_CLASS(MetaData, RT_FIELD(checksum), RT_FIELD(externalChecksum), RT_FIELD(capacity), RT_FIELD(expire));

}  // namespace Kestrum::Nimbo::Caching
