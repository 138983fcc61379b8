#pragma once
#include <string>
#include <vector>

#include "engine/core/Type.h"

namespace Kestrum::App {

struct ModulePathInfo {
  RT_RECORD(ModulePathInfo)
  std::string ident;  // the module's id
  std::string pkgPath;
  std::string soundPath;
};

// The parameters that the host sends when it loads a 2D game.
class LoadGameData : public rt::Object {
  RT_OBJECT(LoadGameData)
  std::string ident;  // the game's sub-app id
  std::string title;
  std::string titleImagePath;
  std::string titleAudioPath;
  std::string subpkgPath;  // the game's own folder
  std::string language;
  std::string endReward;
  std::string freeStage;
  int first = 0;
  int courseIndex = 0;
  std::string isFilterAd;
  std::string gameDataPath;
  std::string packageType;
  std::string basepkgPath;
  std::string gameRecordDataPath;
  std::string graftType;  // as EGraftTypeExtensions writes it
  std::string babyID;
  std::vector<ModulePathInfo> pkgPaths;
};

}  // namespace Kestrum::App
