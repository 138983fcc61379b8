#pragma once
#include <string>
#include <vector>

#include "engine/core/Object.h"

namespace Kestrum::SubAppSys {

// What is installed of a 2D sub-app. `rt::ToJson(record, true)` gives the text of its file "app.version.json".
class SubAppVersionInfo : public rt::Object {
  RT_OBJECT(SubAppVersionInfo)
  static constexpr const char* EmptyVersion = "0.0.0";
  // The MD5 of one downloadable part: "base", a language code, or another name that the server lists.
  struct KeyHash {
    RT_RECORD(KeyHash)
    std::string Key;
    std::string FileHash;
  };

  SubAppVersionInfo() = default;
  // Empty versions become "0.0.0", and an empty revision "-1".
  SubAppVersionInfo(const std::string& versionCode, const std::string& lowestMainVersion, const std::string& revision,
                    bool isBuildInModule, int isDownloadDone, int forceValid);
  static rt::Ref<SubAppVersionInfo> CreateUnReadyVersionInfo();
  // The version cache gives the same record to all: who wants to change it makes a copy.
  rt::Ref<SubAppVersionInfo> Copy() const;

  // Reads this layout or that of the newer sub-apps; an empty text gives a new record. Whatever the text says, the
  // record is complete, not forced valid, and has no dimension. Throws FormatException for what is no JSON.
  static rt::Ref<SubAppVersionInfo> FromJson(std::string_view text);
  // Does the same, but a text that says "IsDownloadDone": 0 gives a record that says so too. It is for those who must
  // not take an interrupted download for a whole one.
  static rt::Ref<SubAppVersionInfo> FromJsonWithDownloadState(std::string_view text);

  // Returns the hash of the part, or an empty text.
  std::string GetMD5(const std::string& key) const;
  // Returns true when the part had a hash, and false when it was added.
  bool SetMD5(const std::string& key, const std::string& md5);
  void ClearMD5() { KeyHashs.clear(); }
  // Tells whether there is an entry for "base".
  bool IsForceUpdate() const;
  bool IsForceValid() const { return ForceValid == 1; }

  std::string VersionCode;
  std::string LowestMainVersion;
  std::string DimensionID;
  std::string Revision;
  bool IsBuildInModule = false;
  int IsDownloadDone = 1;  // 0 while the download that wrote the record is not complete
  std::vector<KeyHash> KeyHashs;
  int ForceValid = -1;
};

}  // namespace Kestrum::SubAppSys
