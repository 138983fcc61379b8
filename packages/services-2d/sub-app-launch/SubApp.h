#pragma once
#include "engine/core/Enum.h"
#include "engine/tasks/Task.h"
#include "foundation/ksjson/KSJsonObject.h"
#include "services-2d/sub-app-launch/SubAppVersionInfo.h"

namespace Kestrum::SubAppSys {

// A switch to a Single sub-app unloads the other Single ones; Multiple ones stay beside it.
enum class SubAppLaunchMode : int32_t { Single, Multiple };
RT_ENUM(SubAppLaunchMode, Single, Multiple)

// The system itself goes no further than Starting; the last two are for its callers to set.
enum class StateValue : int32_t { Loaded, Starting, Running, Unloaded };
RT_ENUM(StateValue, Loaded, Starting, Running, Unloaded)

// One place at which a sub-app can be entered.
class SubAppEntryData : public rt::Object {
  RT_OBJECT(SubAppEntryData)
  std::string label;
  std::string resKey;  // of the entry's scene
  rt::Ref<Brio::KSJsonObject> options;
};

class SubAppLaunchArgs : public rt::Object {
  RT_OBJECT(SubAppLaunchArgs)
  using EntryList = std::vector<rt::Ref<SubAppEntryData>>;
  using OptionMap = rt::OrderedMap<std::string, rt::Ref<Brio::KSJsonObject>>;

  const std::string& GetEntryResKey() const { return _entryResKey; }
  void SetEntryResKey(std::string key) { _entryResKey = std::move(key); }
  bool GetNoSceneSwitching() const { return _noSceneSwitching; }
  void SetNoSceneSwitching(bool value) { _noSceneSwitching = value; }
  // Returns the sub-app's folder, which also identifies it for the operations by path.
  const std::string& GetResourceRoot() const { return _resourceRoot; }
  void SetResourceRoot(std::string folder) { _resourceRoot = std::move(folder); }
  const EntryList& GetEntries() const { return _entries; }
  void SetEntries(EntryList entries) { _entries = std::move(entries); }
  const OptionMap& GetOptions() const { return _options; }
  void SetOptions(OptionMap options) { _options = std::move(options); }

 private:
  std::string _entryResKey;
  bool _noSceneSwitching = false;
  std::string _resourceRoot;
  EntryList _entries;
  OptionMap _options;
};

// A loaded 2D sub-app. Loaders make it, and SubAppSystem keeps it.
class SubApp : public rt::Object {
  RT_OBJECT(SubApp)
  // Throws ArgumentNullException for an empty id or absent arguments. The version record may be absent.
  SubApp(std::string id, SubAppLaunchMode launchMode, rt::Ref<SubAppLaunchArgs> launchArgs,
         rt::Ref<SubAppVersionInfo> versionInfo);

  const std::string& GetId() const { return _id; }
  StateValue GetState() const { return _state; }
  void SetState(StateValue state) { _state = state; }
  SubAppLaunchMode GetLaunchMode() const { return _launchMode; }
  const rt::Ref<SubAppLaunchArgs>& GetLaunchArgs() const { return _launchArgs; }
  const rt::Ref<SubAppVersionInfo>& GetVersionInfo() const { return _versionInfo; }
  bool IsRunning() const { return _state == StateValue::Starting || _state == StateValue::Running; }

  // Returns the entry with this key in any letter case, the first one for a blank key, or none.
  rt::Ref<SubAppEntryData> GetEntry(const std::string& resKey) const;
  void InitEntry() { entry = GetEntry(_launchArgs->GetEntryResKey()); }

  // Chooses the entry and preloads the resources. It does so only in the state Loaded.
  rt::Task<> StartupAsync();
  // Releases the resources and leaves the system's list.
  rt::Task<> UnloadAsync();
  // Only releases the resources.
  rt::Task<> UnloadAsyncInternal();

  rt::Ref<SubAppEntryData> entry;

 private:
  const std::string _id;
  StateValue _state = StateValue::Loaded;
  const SubAppLaunchMode _launchMode;
  const rt::Ref<SubAppLaunchArgs> _launchArgs;
  const rt::Ref<SubAppVersionInfo> _versionInfo;
};

}  // namespace Kestrum::SubAppSys
