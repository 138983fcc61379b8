/*
 * Acts as the debug console for the tests: it keeps options in lists and prints them as text.
 * Options arrive through the static methods, which are called by name, and go into the container,
 * the pinned list, a sub page or a cheat tab. Describe reads the current values through each
 * option's property, and Use presses or sets an option as a person would. Cheat tabs last only
 * while the panel is open, so they have to be added again after each opening.
 */
#include <map>

#include "engine/core/Describe.h"
#include "foundation/core3d/helpers/DebugConsoleHelper.h"
#include "foundation/union/DizerUzevudu.h"

using Kestrum::Zaziv::DizerUzevudu;
using Kestrum::Zaziv::Core3D::DebugOption;
using Kestrum::Zaziv::Core3D::DebugOptions;
using Kestrum::Zaziv::Core3D::SystemInfoGetter;

// A debug console without a picture. "Options" is its own tab; all others are cheat tabs, which it has only while its
// panel is open.
namespace Kestrum::E3D::DebugConsole {
struct DebugConsoleUtils {
  RT_RECORD(DebugConsoleUtils)
  struct Tab {
    int sortIndex = 0;
    DebugOptions options;
  };
  static inline std::map<std::string, Tab> tabs;
  static inline DebugOptions container, pinned, subPage;
  static inline std::vector<std::string> info;
  static inline bool isVisible = false;

  static void Initialize(std::string, bool) {}
  // Empties the lists but leaves isVisible as it is.
  static void ClearEverything() {
    tabs.clear();
    container.clear();
    pinned.clear();
    subPage.clear();
    info.clear();
  }
  static bool IsTabMode(std::string tab) { return tab != "Options"; }
  static bool IsDebugPanelVisible() { return isVisible; }
  static bool SetDebugPanelVisible(bool visible) {
    // Set before the broadcast, so that a listener who asks sees the new state.
    isVisible = visible;
    DizerUzevudu::MessengerHub->Broadcast("DebugConsole", "VisibilityChanged", visible);
    // Comes after the broadcast and on closing only; clearing on opening would drop the tabs that
    // listeners have just added.
    if (!visible) tabs.clear();
    return true;
  }
  static void OpenTabOptions() { SetDebugPanelVisible(true); }

  // True only for a new tab. One that exists keeps its index and its options.
  static bool TryAddCheatTab(std::string tab, int sortIndex) { return tabs.try_emplace(tab, Tab{sortIndex}).second; }
  // The tab must exist: at() throws std::out_of_range otherwise.
  static void SortTabs(std::string tab, int sortIndex) { tabs.at(tab).sortIndex = sortIndex; }
  static bool RemoveTab(std::string tab) { return tabs.erase(tab); }
  // Looks before it indexes, since operator[] would create the missing tab.
  static int GetControlCount(std::string tab) { return tabs.contains(tab) ? int(tabs[tab].options.size()) : 0; }
  // The result tells whether the tab exists, even when there was nothing to add.
  static bool AddOptions(std::string tab, DebugOptions added) {
    auto found = tabs.find(tab);
    if (found != tabs.end()) Add(found->second.options, added);
    return found != tabs.end();
  }
  // True only when something was really taken out.
  static bool RemoveOptions(std::string tab, DebugOptions removed) {
    auto found = tabs.find(tab);
    return found != tabs.end() && Remove(found->second.options, removed);
  }
  static DebugOptions GetOptions(std::string tab, std::string category) {
    DebugOptions result;
    if (!tabs.contains(tab)) return result;
    for (const DebugOption& option : tabs[tab].options) {
      if (option.category == category) result.push_back(option);
    }
    return result;
  }
  // GetOptions returns a copy, so the tab's own list can shrink while Remove goes through the
  // matches.
  static bool ClearOptions(std::string tab, std::string category) {
    return RemoveOptions(tab, GetOptions(tab, category));
  }
  static void AddContainer(DebugOptions options) { Add(container, options); }
  static void RemoveContainer(DebugOptions options) { Remove(container, options); }
  static void PinOptions(DebugOptions options) { Add(pinned, options); }
  static void UnPinOptions(DebugOptions options) { Remove(pinned, options); }
  // Replaces the page shown before instead of adding to it.
  static void ShowSubOptions(DebugOptions options, bool showPanel) {
    subPage = options;
    if (showPanel) SetDebugPanelVisible(true);
  }
  // The getter is called once, here, and only its text is kept, so later changes do not show.
  static void AddSystemInfo(std::string category, std::string name, SystemInfoGetter value, bool) {
    info.push_back(category + "." + name + "=" + value().ToString());
  }

  // What a person sees: "Options[Shop.Coins=5 ] pinned[] More@2[...]".
  static std::string Describe() {
    std::string text = "Options" + Describe(container) + " pinned" + Describe(pinned);
    // Tabs come in the order of their names, as the map keeps them; the sort index is only
    // printed, as in "Hall@3[...]".
    for (auto& [name, tab] : tabs) text += " " + name + "@" + std::to_string(tab.sortIndex) + Describe(tab.options);
    if (!subPage.empty()) text += " page" + Describe(subPage);
    return text;
  }
  // Presses a button, or types a value into a field.
  static void Use(std::string name, rt::Box value) {
    // Pinned options are left out: Coins is in both lists, and one use must not count twice. Cheat
    // tabs are not searched either.
    for (auto* options : {&container, &subPage}) {
      // Goes through a copy, because a pressed button may add or remove options and so invalidate
      // the loop.
      for (const DebugOption& option : DebugOptions(*options)) {
        if (option.name != name) continue;
        if (option.method)
          option.method->invoke(Self(option, option.method), {});
        else
          option.property->Set(Self(option, option.property), value);
      }
    }
  }

 private:
  // A member works on the class that declares it, so the target is cast to that owner first.
  static void* Self(const DebugOption& option, rt::Type::Found member) {
    return rt::Type::Cast(option.target.Get(), *member.owner);
  }
  static void Add(DebugOptions& options, const DebugOptions& added) {
    options.insert(options.end(), added.begin(), added.end());
  }
  // Compares targets, not names: options of one name stay apart, and all options of a removed
  // target go together.
  static bool Remove(DebugOptions& options, const DebugOptions& removed) {
    size_t count = options.size();
    for (const DebugOption& option : removed)
      std::erase_if(options, [&](const DebugOption& other) { return other.target == option.target; });
    return options.size() < count;
  }
  static std::string Describe(const DebugOptions& options) {
    std::string text = "[";
    for (const DebugOption& option : options) {
      text += option.category + "." + option.name;
      if (option.property) text += "=" + option.property->Get(Self(option, option.property)).ToString();
      for (const rt::Box& extra : option.extras) text += "|" + extra.ToString();
      text += " ";
    }
    return text + "]";
  }
};

// Only what is listed here can be called by name. Describe has a private overload as well, so the
// one without arguments is picked by its signature.
RT_CLASS(DebugConsoleUtils, RT_METHOD(Initialize), RT_METHOD(ClearEverything), RT_METHOD(IsTabMode),
         RT_METHOD(IsDebugPanelVisible), RT_METHOD(SetDebugPanelVisible), RT_METHOD(OpenTabOptions),
         RT_METHOD(TryAddCheatTab), RT_METHOD(SortTabs), RT_METHOD(RemoveTab), RT_METHOD(GetControlCount),
         RT_METHOD(AddOptions), RT_METHOD(RemoveOptions), RT_METHOD(GetOptions), RT_METHOD(ClearOptions),
         RT_METHOD(AddContainer), RT_METHOD(RemoveContainer), RT_METHOD(PinOptions), RT_METHOD(UnPinOptions),
         RT_METHOD(ShowSubOptions), RT_METHOD(AddSystemInfo), RT_OVERLOAD(Describe, std::string (*)()), RT_METHOD(Use));

}  // namespace Kestrum::E3D::DebugConsole
