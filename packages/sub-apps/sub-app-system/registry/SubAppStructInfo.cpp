#include "sub-apps/sub-app-system/registry/SubAppStructInfo.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/core/text/Text.h"
#include "engine/text/Json.h"
#include "sub-apps/sub-app-system/registry/SubAppManUtil.h"

namespace Kestrum::Nimbo::SubAppSys {

namespace {

bool HasOneHash(const std::string& key) { return key == "code" || key.starts_with("x2_") || key.starts_with("x4_"); }

bool ContainsIgnoringCase(const std::vector<std::string>& texts, std::string_view wanted) {
  return std::ranges::any_of(texts, [&](const std::string& text) { return rt::EqualsIgnoringCase(text, wanted); });
}

// The value at the place of the key.
template <class T>
std::optional<T> Find(const std::vector<std::string>& keys, const std::vector<T>& values, const std::string& key) {
  size_t index = std::ranges::find(keys, key) - keys.begin();
  return index < keys.size() && index < values.size() ? std::optional(values[index]) : std::nullopt;
}

}  // namespace

rt::Ref<SubAppStructInfo> SubAppStructInfo::TryParse(std::string_view text) {
  auto info = rt::New<SubAppStructInfo>();
  try {
    rt::FillFromJson(text, *info);
  } catch (const rt::Exception&) {
    return nullptr;
  }
  bool saysNothing = info->appId.empty() && info->resourceType.empty() && info->presetFileHashKeys.empty();
  return saysNothing ? nullptr : info;
}

void SubAppStructInfo::MakePartial() {
  if (IsNormal()) resourceType = "partial";
  if (resourceType == "legacy") resourceType = "legacy-partial";
}

std::optional<std::string> SubAppStructInfo::TryGetPresetFileHashValue(const std::string& key) const {
  return Find(presetFileHashKeys, presetFileHashValues, key);
}
std::string SubAppStructInfo::GetPresetFileHashValue(const std::string& key) const {
  return TryGetPresetFileHashValue(key).value_or("");
}

std::string SubAppStructInfo::GetFileHash(const std::string& key) const {
  if (HasOneHash(key)) return GetPresetFileHashValue(key);
  throw rt::InvalidOperationException("this key could have more than 1 hashes: " + key +
                                      ", please invoke GetFile2Hashes");
}
std::string SubAppStructInfo::GetFileHash(const std::string& key, bool isX2) const {
  return GetPresetFileHashValue(HasOneHash(key) ? key : (isX2 ? "x2_" : "x4_") + key);
}
std::pair<std::string, std::string> SubAppStructInfo::GetFile2Hashes(const std::string& key) const {
  if (HasOneHash(key))
    throw rt::InvalidOperationException("this key has only 1 hash: " + key + ", please invoke GetFileHash");
  return {GetPresetFileHashValue("x2_" + key), GetPresetFileHashValue("x4_" + key)};
}

bool SubAppStructInfo::CheckFileHashInternal(const std::string& key, const std::string& hash) const {
  std::optional<std::string> preset = TryGetPresetFileHashValue(key);
  return !preset || rt::EqualsIgnoringCase(*preset, hash);
}
bool SubAppStructInfo::CheckHashMatches(const std::string& key, const std::string& hash) const {
  if (key == "code") return CheckFileHashInternal(key, hash);
  return CheckFileHashInternal("x2_" + key, hash) || CheckFileHashInternal("x4_" + key, hash);
}
bool SubAppStructInfo::IsPresetHash(const std::string& key, const std::string& hash) const {
  return !hash.empty() && ContainsIgnoringCase({GetFileHash(key, true), GetFileHash(key, false)}, hash);
}
bool SubAppStructInfo::CheckIsEmbeddedResourceWithEmptyHash(const std::string& key, const std::string& hash) const {
  return (hash.empty() || hash == "?") && IsEmbeddedResource(key);
}
bool SubAppStructInfo::CheckEmbeddedHashMatches(const std::string& key, const std::string& hash) const {
  return CheckIsEmbeddedResourceWithEmptyHash(key, hash) || CheckHashMatches(key, hash);
}

bool SubAppStructInfo::IsEmbeddedResource(const std::string& key) const {
  if (!IsPartial()) return false;
  std::string_view name = key;
  if (name.find('$', 1) != std::string_view::npos)
    name = SegmentKeyInfo::GetPiece(name, SegmentKeyInfo::PieceType::SegmentName);
  if (rt::EqualsIgnoringCase(name, "default") || rt::EqualsIgnoringCase(name, "code")) return true;
  if (ContainsIgnoringCase(languages, name)) return true;
  if (name == SubAppManUtil::COMMON_SEGMENT) return !embededSegments.empty();
  return ContainsIgnoringCase(embededSegments, name);
}

std::optional<int32_t> SubAppStructInfo::TryGetSegmentLanguageValue(const std::string& segment) const {
  return Find(langSegmentKeys, langSegmentValues, segment);
}

RT_CLASS(SubAppStructInfo, RT_FIELD(appId), RT_FIELD(fileVersion), RT_FIELD(languages), RT_FIELD(langSegmentKeys),
         RT_FIELD(langSegmentValues), RT_FIELD(embededSegments), RT_FIELD(resourceType), RT_FIELD(embededType),
         RT_FIELD(presetFileHashKeys), RT_FIELD(presetFileHashValues));

}  // namespace Kestrum::Nimbo::SubAppSys
