#pragma once
#include "engine/tasks/Task.h"
#include "games-2d/sub-app-layer/StorageData.h"
#include "services-2d/event-listener/CustomEventListener.h"

namespace Kestrum::Modules::SubAppSys {

// What the 2D layer asks of the host app: its dialogs, its settings, and its list of 2D modules. The list is kept only
// while unused modules may be deleted (Global::IsSpaceManagementEnabled). Main thread only.
class SubAppSysUtility {
 public:
  RT_RECORD(SubAppSysUtility)
  using Texts = rt::OrderedMap<std::string, std::string>;
  using Answer = EventListener::CustomEventListener::Handler;

  static void ShowToast(const std::string& text);
  // Shows the parental gate. The callback gets what the host answers, and takes the place of all earlier ones.
  static void ShowVerify(int kind, const std::string& place, Answer callback, int showAdState);
  // These two return -1 when the host does not tell.
  static int GetAge4Umeng();
  static float GetSDAvailableSizeByte();

  static void SetSharedPreferences(const std::string& key, const std::string& value);
  // An empty value counts as missing.
  static std::string GetSharedPreferences(const std::string& key, const std::string& defaultValue);

  // These merge records, given as JSON, into the host's list. They return false when nothing was written: one text that
  // is no JSON stops all.
  static bool SetSubModuleInfo(const std::string& moduleId, const std::optional<std::string>& info);
  static bool SetSubModuleInfos(const Texts& infos);
  // Merges the record into that of the id, and its folders into those of its parent.
  static StorageData MergeSubModuleInfo(const std::string& moduleId, const StorageData::StorageInfo& info,
                                        StorageData data);
  // These note in the list that a module was entered or left: the running one where none is named. Modules that are
  // built in have no record.
  static void ModuleEnter(const std::optional<std::string>& moduleId = {});
  static void ModuleExit(const std::optional<std::string>& moduleId = {});

  // Whether the module is served from the application package and has no persistent copy that will do.
  static bool IsNeedCopyBuildInModule(const std::string& moduleId);
  // Copies it out if that is needed. Gives whether it is served from its persistent copy, or needed none.
  static rt::Task<bool> CopyBuildInModule(std::string moduleId, rt::Action<bool> callback = {});

  // Asks the host to open another game.
  static void OpenCocosData(const Texts& data);
};

}  // namespace Kestrum::Modules::SubAppSys
