#pragma once
#include "engine/core/Enum.h"
#include "engine/scene/Behaviour.h"

namespace rt {
class Text;
}

namespace Kestrum::Nimbo::UEToolkit {

// Counters and keywords of a test session, saved across restarts. Outside the test mode nothing is recorded.
//
//   Statistics::Count("fed the frog");
class Statistics {
 public:
  static constexpr const char* ENTRANCE_SCENE_NAME = "__UE_Entrance__";
  // In which scene a record is listed.
  enum class DisplayType : int32_t { CurrentScene = 0, EntranceScene = 1, Any = 2 };
  RT_NESTED_ENUM(DisplayType, CurrentScene, EntranceScene, Any)
  struct DataItem {
    RT_RECORD(DataItem)
    std::string keyword;
    int32_t count = 0;
    std::string sceneName;  // empty for all scenes
    bool removeAfterSceneChange = false;
  };

  // Returns the custom name, or the active scene's while none is set.
  static std::string GetCurrentSceneName();
  // The name holds until a scene is unloaded.
  static void SetCustomSceneName(std::string name);

  // Count adds one, and Keyword only makes sure that the record exists. The latest call says where it is listed.
  static void Count(const std::string& name, DisplayType type = DisplayType::CurrentScene,
                    bool removeAfterSceneChange = false);
  static void Keyword(const std::string& name, DisplayType type = DisplayType::CurrentScene,
                      bool removeAfterSceneChange = false);
  // Deletes the records that are marked for it, and forgets the custom scene name.
  static void AutoRemoveData();
  static std::vector<DataItem> GetData();
};

// Lists the current scene's records on the screen, for as long as the app runs.
class StatisticsDisplay : public rt::Behaviour {
  RT_OBJECT(StatisticsDisplay)
  // Returns the overlay, made from its template when there is none.
  static rt::Ref<StatisticsDisplay> GetIns();
  static bool GetHasIns();
  void UpdateData();

 protected:
  void OnCreated() override;
  void OnDestroyed() override;

 private:
  void OnSceneUnloaded(const rt::Ref<rt::Scene>&);
  void OnActiveSceneChanged(const rt::Ref<rt::Scene>&, const rt::Ref<rt::Scene>&) { UpdateSoon(); }
  void UpdateSoon();
  void RemoveTimers();

  rt::Ref<rt::Text> _display;
};

}  // namespace Kestrum::Nimbo::UEToolkit
