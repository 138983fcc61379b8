#pragma once
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "engine/core/Object.h"

namespace Kestrum::Nimbo::SubAppSys {

// What a sub-app's structure file says: which parts it has, and the hashes that their archives should have. Hashes go
// by key: "code"; else "x2_" or "x4_", the fidelity, and the key of a part: "default", a language, or a segment's key.
// A key without fidelity, other than "code", has two.
class SubAppStructInfo : public rt::Object {
  RT_OBJECT(SubAppStructInfo)
  static constexpr const char* FILE_NAME = "app.struct.json";

  std::string appId;
  int32_t fileVersion = 0;
  std::vector<std::string> languages;
  std::vector<std::string> langSegmentKeys;  // segments,
  std::vector<int32_t> langSegmentValues;    // and the languages of each as bits
  std::vector<std::string> embededSegments;  // those that lie in the package
  std::string resourceType;                  // "normal", "partial", "legacy" or "legacy-partial"
  int32_t embededType = 0;                   // fidelity of what lies in the package: 1 is "x4", all else "x2"
  std::vector<std::string> presetFileHashKeys;
  std::vector<std::string> presetFileHashValues;

  // Reads a text from outside. None when it is no structure, such as a web page or a server's report of an error.
  static rt::Ref<SubAppStructInfo> TryParse(std::string_view text);

  bool IsNormal() const { return resourceType.empty() || resourceType == "normal"; }
  // A part of the files lies in the package.
  bool IsPartial() const { return resourceType == "partial" || resourceType == "legacy-partial"; }
  // Too old to be checked for installation and updates.
  bool IsLegacy() const { return resourceType == "legacy" || resourceType == "legacy-partial"; }
  // Makes it that of a sub-app whose other files lie in the package.
  void MakePartial();

  std::optional<std::string> TryGetPresetFileHashValue(const std::string& key) const;
  std::string GetPresetFileHashValue(const std::string& key) const;  // "" when there is none
  // InvalidOperationException for a key with two.
  std::string GetFileHash(const std::string& key) const;
  std::string GetFileHash(const std::string& key, bool isX2) const;
  // Returns the key's hashes for "x2" and "x4". Throws InvalidOperationException for a key with only one hash.
  std::pair<std::string, std::string> GetFile2Hashes(const std::string& key) const;

  // Returns whether `hash` is the preset hash of the part named `key`. A part without a preset hash always matches.
  bool CheckHashMatches(const std::string& key, const std::string& hash) const;
  // Whether the part has this preset hash in either fidelity. False for a part that has none.
  bool IsPresetHash(const std::string& key, const std::string& hash) const;
  // The part lies in the package and nobody has recorded its hash ("" or "?").
  bool CheckIsEmbeddedResourceWithEmptyHash(const std::string& key, const std::string& hash) const;
  bool CheckEmbeddedHashMatches(const std::string& key, const std::string& hash) const;
  // Returns whether a part lies in the app's package. `key` is the part's key or a segment's name.
  bool IsEmbeddedResource(const std::string& key) const;

  std::optional<int32_t> TryGetSegmentLanguageValue(const std::string& segment) const;

 private:
  bool CheckFileHashInternal(const std::string& key, const std::string& hash) const;
};

}  // namespace Kestrum::Nimbo::SubAppSys
