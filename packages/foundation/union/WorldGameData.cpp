#include "foundation/union/WorldGameData.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "foundation/ksjson/KSJsonObject.h"
#include "foundation/union/HostJson.h"
#include "foundation/union/crash-report/CrashReportHelper.h"

namespace Kestrum::Zaziv {

std::optional<WorldGameData> WorldGameData::Parse(const std::string& json) {
  if (json.empty()) return {};
  try {
    // Hosts send numbers where texts are meant, and the other way round: this reader converts them.
    rt::Ref<Brio::KSJsonObject> parameters = ReadHostJson(json);
    if (!parameters->IsDictionary()) throw rt::FormatException("the load parameters are no JSON object");
    // An object or a list where a text is meant stands for its JSON text.
    for (auto& [name, value] : *parameters->AsDictionary()) {
      if (name != "pkgPaths" && value->IsList()) value = rt::New<Brio::KSJsonObject>(value->ToString());
    }
    return parameters->To(rt::TypeOf<WorldGameData>()).Get<WorldGameData>();
  } catch (...) {
    rt::LogException(std::current_exception());
    return {};
  }
}

void WorldGameData::Dump() const {
  CrashReport::CrashReportHelper::PrintLog("[UN] LoadGame. title:" + title + ", ident: " + ident +
                                           ", babyID:" + babyID + ", scene:" + scene + ", packType:" + packType +
                                           ", language:" + language + ", @params:" + params);
}

RT_CLASS(WorldGameData::SubGameData, RT_FIELD(ident), RT_FIELD(pkgPath), RT_FIELD(soundPath));
RT_CLASS(WorldGameData, RT_FIELD(babyID), RT_FIELD(ident), RT_FIELD(title), RT_FIELD(titleImagePath),
         RT_FIELD(titleAudioPath), RT_FIELD(subpkgPath), RT_FIELD(language), RT_FIELD(endReward), RT_FIELD(first),
         RT_FIELD(isFilterAd), RT_FIELD(gameDataPath), RT_FIELD(scene), RT_FIELD(packType), RT_FIELD(packageType),
         RT_FIELD(graftType), RT_FIELD(commonDataPath), RT_FIELD(gameRecordDataPath), RT_FIELD(params),
         RT_FIELD(pkgPaths));

}  // namespace Kestrum::Zaziv
