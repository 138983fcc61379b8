#pragma once
#include <functional>
#include <string>
#include <vector>

#include "engine/core/Box.h"
#include "engine/core/Delegate.h"
#include "engine/core/Describe.h"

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

// The in-game debug console. Without it, which is the rule, nothing here has an effect.
class DebugConsoleHelper {
 public:
  static void Initialize();
  static void ClearEverything();

  static bool IsDebugPanelVisible();
  static bool SetDebugPanelVisible(bool visible);

  static bool IsTabMode(const std::string& tabName);
  static int GetControlCount(const std::string& tabName);
  static bool TryAddCheatTab(const std::string& tabName, int sortIndex);
  static void SortTabs(const std::string& tabName, int sortIndex);
  static bool RemoveTab(const std::string& tabName);
  static void OpenTabOptions();

  // Adds the options to a tab of the console. Returns false when the tab's name is empty or there are no options.
  static bool AddOptions(const std::string& tabName, const DebugOptions& options);
  static bool RemoveOptions(const std::string& tabName, const DebugOptions& options);
  static DebugOptions GetOptions(const std::string& tabName, const std::string& optionName);
  static bool ClearOptions(const std::string& tabName, const std::string& optionName);
  static void PinOptions(const DebugOptions& options);
  static void UnPinOptions(const DebugOptions& options);
  static void AddContainer(const DebugOptions& options);
  static void RemoveContainer(const DebugOptions& options);
  static void ShowSubOptions(const DebugOptions& options, bool showPanel);

  // Lines of the page on the system.
  static void AddSystemInfo(const std::string& category, const std::string& name, const SystemInfoGetter& value,
                            bool isPrivate);
  static void InsertSystemInfo(const std::string& category, int index, const std::string& name,
                               const SystemInfoGetter& value, bool isPrivate);
  static void RemoveSystemInfo(const std::string& category);
  static void RemoveSystemInfo(const std::string& category, const std::string& name);
};

}  // namespace Kestrum::Zaziv::Core3D

template <>
struct rt::TypeResolver<Kestrum::Zaziv::Core3D::SystemInfoGetter>
    : rt::OpaqueType<Kestrum::Zaziv::Core3D::SystemInfoGetter> {};
