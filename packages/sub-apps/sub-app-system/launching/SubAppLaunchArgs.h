#pragma once
#include <optional>

#include "engine/core/Enum.h"
#include "foundation/core3d/AppSetting.h"
#include "foundation/ksjson/KSJsonObject.h"

namespace Kestrum::Nimbo::SubAppSys {

enum class SubAppLaunchMode : int32_t {
  Single = 0,   // takes the place of all others that were launched so
  Multiple = 1  // runs beside the others until somebody unloads it
};
RT_ENUM(SubAppLaunchMode, Single, Multiple)

// A scene that a sub-app can be entered by.
struct SubAppEntryData {
  RT_RECORD(SubAppEntryData)
  std::string label;
  std::string resKey;
};

// How a sub-app is to be launched. The loader fills it in; until the start it may still be changed.
class SubAppLaunchArgs : public rt::Object {
  RT_OBJECT(SubAppLaunchArgs)
  std::string AppId;
  std::string EntryResKey;        // the wanted entry's scene; none for the first
  bool NoSceneSwitching = false;  // starts in the scene that is active already
  std::optional<Zaziv::Core3D::AppSetting> AppSetting;
  std::string ResourceRoot;
  std::vector<SubAppEntryData> Entries;
  rt::Ref<Brio::KSJsonDictionary> Options;  // for the game's entry class

  std::string ToString() const override;
};

}  // namespace Kestrum::Nimbo::SubAppSys
