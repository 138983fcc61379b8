#pragma once
#include <optional>
#include <string>
#include <vector>

#include "engine/core/Type.h"

namespace Kestrum::Zaziv {

// The parameters of the host's "LoadGame".
struct WorldGameData {
  RT_RECORD(WorldGameData)
  static constexpr const char* PACK_2D = "3";
  static constexpr const char* PACK_3D = "2";
  static constexpr const char* GRAFT_VYR = "GRAFT_VYR";
  static constexpr const char* GRAFT_PXT = "GRAFT_PXT";
  static constexpr const char* GRAFT_DLM = "GRAFT_DLM";

  struct SubGameData {
    RT_RECORD(SubGameData)
    std::string ident;
    std::string pkgPath;
    std::string soundPath;
  };

  std::string babyID;
  std::string ident;  // the game's app id
  std::string title;
  std::string titleImagePath;
  std::string titleAudioPath;
  std::string subpkgPath;
  std::string language;
  std::string endReward;
  int first = 0;  // 1 deletes all that the child has saved in this 3D game
  std::string isFilterAd;
  std::string gameDataPath;
  std::string scene;
  std::string packType;
  std::string packageType;
  std::string graftType;
  std::string commonDataPath;
  std::string gameRecordDataPath;
  std::string params;  // a JSON text
  std::vector<SubGameData> pkgPaths;

  const std::string& GetAppId() const { return ident; }
  bool NeedClearGameDataCache() const { return first == 1; }
  bool IsPack3D() const { return packType == PACK_3D; }
  bool IsPack2D() const { return packType == PACK_2D; }

  // Reads the data from the host's JSON. Returns none for an empty text, and for an unreadable one, which is logged.
  static std::optional<WorldGameData> Parse(const std::string& json);
  void Dump() const;
};

}  // namespace Kestrum::Zaziv
