#include "services-2d/app-data/LoadGameData.h"

#include "engine/lua/LuaExport.h"

namespace Kestrum::App {

RT_CLASS(ModulePathInfo, RT_FIELD(ident), RT_FIELD(pkgPath), RT_FIELD(soundPath));
RT_CLASS(LoadGameData, RT_FIELD(ident), RT_FIELD(title), RT_FIELD(titleImagePath), RT_FIELD(titleAudioPath),
         RT_FIELD(subpkgPath), RT_FIELD(language), RT_FIELD(endReward), RT_FIELD(freeStage), RT_FIELD(first),
         RT_FIELD(courseIndex), RT_FIELD(isFilterAd), RT_FIELD(gameDataPath), RT_FIELD(packageType),
         RT_FIELD(basepkgPath), RT_FIELD(gameRecordDataPath), RT_FIELD(graftType), RT_FIELD(babyID),
         RT_FIELD(pkgPaths));

}  // namespace Kestrum::App
RT_LUA(Kestrum::App::LoadGameData);
