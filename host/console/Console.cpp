// A plain debug console, which the app loads as it would the one of a debug build. The key ` opens and closes it.
#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/device/Input.h"
#include "engine/device/Screen.h"
#include "engine/scene/KeepForApp.h"
#include "engine/ui/Gui.h"
#include "foundation/core3d/helpers/DebugConsoleHelper.h"
#include "foundation/union/DizerUzevudu.h"

namespace Kestrum::E3D::DebugConsole {

using Zaziv::Core3D::DebugOption;
using Zaziv::Core3D::DebugOptions;
using Zaziv::Core3D::SystemInfoGetter;

class Panel : public rt::Behaviour {
  RT_OBJECT(Panel)
  struct Fact {
    std::string category, name;
    SystemInfoGetter value;
  };
  DebugOptions options, subPage;
  std::vector<Fact> facts;
  bool isVisible = false;

  void SetVisible(bool visible) {
    if (!visible) subPage.clear();
    if (std::exchange(isVisible, visible) == visible || !Zaziv::DizerUzevudu::MessengerHub) return;
    for (const char* sender : {"DebugConsole", "com.kestrum.e3d.debug-console"})
      Zaziv::DizerUzevudu::MessengerHub->Broadcast(sender, "VisibilityChanged", visible);
  }

 protected:
  void OnFrame() override {
    if (rt::Input::GetKeyDown(rt::KeyCode::BackQuote)) SetVisible(!isVisible);
  }
  void OnImmediateGui() override {
    const rt::Screen& screen = rt::Screen::Get();
    if (isVisible) rt::Gui::Window(1, {0, 0, float(screen.width), float(screen.height)}, {this, &Panel::DrawWindow});
  }

 private:
  static constexpr float kWidth = 310, kHeight = 28, kGap = 4;

  // Lines fill one column after the other.
  rt::Rect NextLine() {
    const int rows = std::max(1, int(float(rt::Screen::Get().height) / (kHeight + kGap)));
    const int line = _lines++;
    return {kGap + float(line / rows) * (kWidth + kGap), kGap + float(line % rows) * (kHeight + kGap), kWidth, kHeight};
  }

  void DrawWindow(int) {
    _lines = 0;
    const bool isSubPage = !subPage.empty();
    if (rt::Gui::Button(NextLine(), isSubPage ? "Back" : "Close"))
      return isSubPage ? subPage.clear() : SetVisible(false);
    // An option may change the lists.
    for (const DebugOption& option : DebugOptions(isSubPage ? subPage : options)) rt::Guarded([&] { Draw(option); });
    if (isSubPage) return;
    for (const Fact& fact : std::vector(facts)) rt::Gui::Label(NextLine(), fact.name + ": " + fact.value().ToString());
  }

  void Draw(const DebugOption& option) {
    const rt::Type::Found member = option.method ? option.method : option.property;
    void* self = rt::Type::Cast(option.target.Get(), *member.owner);
    if (option.method) {
      if (rt::Gui::Button(NextLine(), option.name)) member->invoke(self, {});
      return;
    }
    const rt::Box value = member->Get(self);
    if (rt::Gui::Button(NextLine(), option.name + ": " + value.ToString())) member->Set(self, FindNext(option, value));
  }

  // A tap gives a field its next value. A free text stays as it is.
  static rt::Box FindNext(const DebugOption& option, const rt::Box& value) {
    if (const bool* on = value.TryGet<bool>()) return !*on;
    if (const int32_t* number = value.TryGet<int32_t>()) return int32_t(uint32_t(*number) + 1);
    if (const float* number = value.TryGet<float>()) return *number > 0.95f && *number <= 1 ? 0 : *number + 0.1f;
    std::vector<std::string> names;
    for (const rt::Box& choice : option.extras) names.push_back(choice.ToString());
    const rt::Type& type = option.property->GetType();
    for (const rt::EnumValue& each : type.GetValues()) names.push_back(each.name);
    if (names.empty()) return value;
    const size_t next = size_t(std::ranges::find(names, value.ToString()) - names.begin() + 1) % names.size();
    if (type.GetKind() != rt::Kind::Enum) return names[next];
    return rt::Box(type, &type.GetValues()[next].value);
  }

  int _lines = 0;
};

// All options stand on one page, so that there are no tabs.
struct DebugConsoleUtils {
  RT_RECORD(DebugConsoleUtils)
  static inline rt::Ref<Panel> panel;

  static Panel& Get() {
    if (!panel) {
      const auto object = rt::New<rt::SceneObject>("DebugConsole");
      rt::KeepForApp(object);
      panel = object->AddComponent<Panel>();
    }
    return *panel;
  }
  static void Initialize(std::string, bool) { Get(); }
  static void ClearEverything() {
    if (const auto last = std::exchange(panel, nullptr)) last->GetSceneObject()->DestroyImmediate();
  }

  static bool IsTabMode(std::string) { return false; }
  static bool IsDebugPanelVisible() { return panel && panel->isVisible; }
  static bool SetDebugPanelVisible(bool visible) {
    Get().SetVisible(visible);
    return true;
  }
  static void OpenTabOptions() { Get().SetVisible(true); }
  static void AddContainer(DebugOptions options) { std::ranges::move(options, std::back_inserter(Get().options)); }
  static void RemoveContainer(DebugOptions options) {
    if (!panel) return;
    for (const DebugOption& option : options)
      std::erase_if(panel->options, [&](const DebugOption& other) { return other.target == option.target; });
  }
  static void ShowSubOptions(DebugOptions options, bool showPanel) {
    Get().subPage = std::move(options);
    if (showPanel) Get().SetVisible(true);
  }

  static void AddSystemInfo(std::string category, std::string name, SystemInfoGetter value, bool) {
    Get().facts.push_back({category, name, value});
  }
  static void InsertSystemInfo(std::string category, int, std::string name, SystemInfoGetter value, bool) {
    Get().facts.insert(std::ranges::find(Get().facts, category, &Panel::Fact::category), {category, name, value});
  }
  static void RemoveSystemInfo(std::string category) {
    if (panel) std::erase_if(panel->facts, [&](const Panel::Fact& fact) { return fact.category == category; });
  }
  static void RemoveFact(std::string category, std::string name) {
    if (panel)
      std::erase_if(panel->facts,
                    [&](const Panel::Fact& fact) { return fact.category == category && fact.name == name; });
  }
};

RT_CLASS(Panel, RT_BASES(rt::Behaviour));
RT_CLASS(DebugConsoleUtils, RT_METHOD(Initialize), RT_METHOD(ClearEverything), RT_METHOD(IsTabMode),
         RT_METHOD(IsDebugPanelVisible), RT_METHOD(SetDebugPanelVisible), RT_METHOD(OpenTabOptions),
         RT_METHOD(AddContainer), RT_METHOD(RemoveContainer), RT_METHOD(ShowSubOptions), RT_METHOD(AddSystemInfo),
         RT_METHOD(InsertSystemInfo), RT_METHOD(RemoveSystemInfo), RT_METHOD(RemoveFact).As("RemoveSystemInfo"));

}  // namespace Kestrum::E3D::DebugConsole
