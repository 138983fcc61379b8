#pragma once
#include <functional>
#include <string>
#include <vector>

#include "engine/core/Box.h"
#include "engine/core/Delegate.h"
#include "engine/core/Describe.h"
#include "foundation/core3d/helpers/DebugTool.h"

namespace Kestrum::Zaziv::Core3D {

// A value that the debug console works on, by description.
template <class T>
class DebugValue : public rt::Object {
 public:
  DebugValue(std::function<T()> get, std::function<void(T)> set) : _get(std::move(get)), _set(std::move(set)) {}
  T GetValue() const { return _get(); }
  void SetValue(T value) { _set(value); }
  RT_TEMPLATE_OBJECT(DebugValue, RT_PROPERTY(Value))

 private:
  const std::function<T()> _get;
  const std::function<void(T)> _set;
};

// One line of the debug console: a button that calls a method, or a field that shows and changes a property.
struct DebugOption {
  RT_RECORD(DebugOption)
  std::string name;
  std::string category;
  int priority = 0;  // means nothing among sub-options
  rt::Ref<rt::Object> target;
  rt::Type::Found method;
  rt::Type::Found property;
  std::vector<rt::Box> extras;

  // Makes the line for the target's method or property of that name.
  static DebugOption Of(std::string name, std::string category, const rt::Ref<rt::Object>& target, const char* member);
  // Makes the line for the value that `get` returns.
  template <class Get, class Set>
  static DebugOption OfValue(std::string name, std::string category, Get get, Set set) {
    return Of(std::move(name), std::move(category), rt::New<DebugValue<decltype(get())>>(get, set), "Value");
  }
};
using DebugOptions = std::vector<DebugOption>;
using SystemInfoGetter = rt::Delegate<rt::Box()>;

}  // namespace Kestrum::Zaziv::Core3D

template <>
struct rt::TypeResolver<Kestrum::Zaziv::Core3D::SystemInfoGetter>
    : rt::OpaqueType<Kestrum::Zaziv::Core3D::SystemInfoGetter> {};

namespace Kestrum::Zaziv::Core3D {

// The in-game debug console. Without it, which is the rule, nothing here has an effect.
class DebugConsoleHelper {
 public:
  static void Initialize() { console.Start("Initialize"); }
  static void ClearEverything() { console.Call("ClearEverything"); }

  static bool IsDebugPanelVisible() { return console.Ask<bool>("IsDebugPanelVisible"); }
  static bool SetDebugPanelVisible(bool visible) { return console.Ask<bool>("SetDebugPanelVisible", visible); }

  static bool IsTabMode(const std::string& tabName) { return console.Ask<bool>("IsTabMode", tabName); }
  static int GetControlCount(const std::string& tabName) { return console.Ask<int>("GetControlCount", tabName); }
  static bool TryAddCheatTab(const std::string& tabName, int sortIndex) {
    return console.Ask<bool>("TryAddCheatTab", tabName, sortIndex);
  }
  static void SortTabs(const std::string& tabName, int sortIndex) { console.Call("SortTabs", tabName, sortIndex); }
  static bool RemoveTab(const std::string& tabName) { return console.Ask<bool>("RemoveTab", tabName); }
  static void OpenTabOptions() { console.Call("OpenTabOptions"); }

  // Adds the options to a tab of the console. Returns false when the tab's name is empty or there are no options.
  static bool AddOptions(const std::string& tabName, const DebugOptions& options) {
    return !tabName.empty() && !options.empty() && console.Ask<bool>("AddOptions", tabName, options);
  }
  static bool RemoveOptions(const std::string& tabName, const DebugOptions& options) {
    return !tabName.empty() && !options.empty() && console.Ask<bool>("RemoveOptions", tabName, options);
  }
  static DebugOptions GetOptions(const std::string& tabName, const std::string& optionName) {
    return console.Call("GetOptions", tabName, optionName).value_or(rt::Box()).GetOr(DebugOptions());
  }
  static bool ClearOptions(const std::string& tabName, const std::string& optionName) {
    return console.Ask<bool>("ClearOptions", tabName, optionName);
  }
  static void PinOptions(const DebugOptions& options) { console.Call("PinOptions", options); }
  static void UnPinOptions(const DebugOptions& options) { console.Call("UnPinOptions", options); }
  static void AddContainer(const DebugOptions& options) { console.Call("AddContainer", options); }
  static void RemoveContainer(const DebugOptions& options) { console.Call("RemoveContainer", options); }
  static void ShowSubOptions(const DebugOptions& options, bool showPanel) {
    console.Call("ShowSubOptions", options, showPanel);
  }

  // Lines of the page on the system.
  static void AddSystemInfo(const std::string& category, const std::string& name, const SystemInfoGetter& value,
                            bool isPrivate) {
    console.Call("AddSystemInfo", category, name, value, isPrivate);
  }
  static void InsertSystemInfo(const std::string& category, int index, const std::string& name,
                               const SystemInfoGetter& value, bool isPrivate) {
    console.Call("InsertSystemInfo", category, index, name, value, isPrivate);
  }
  static void RemoveSystemInfo(const std::string& category) { console.Call("RemoveSystemInfo", category); }
  static void RemoveSystemInfo(const std::string& category, const std::string& name) {
    console.Call("RemoveSystemInfo", category, name);
  }

  // Carries these calls out.
  static DebugTool console;
};

}  // namespace Kestrum::Zaziv::Core3D
