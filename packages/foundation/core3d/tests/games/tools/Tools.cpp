#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "foundation/core3d/helpers/DebugConsoleHelper.h"

using Kestrum::Zaziv::Core3D::DebugOption;
using Kestrum::Zaziv::Core3D::DebugOptions;
using Kestrum::Zaziv::Core3D::SystemInfoGetter;

// Tools that write down what they are asked for. All three lie in this one module.
namespace Kestrum::E3D::DebugConsole {
struct DebugConsoleUtils {
  RT_RECORD(DebugConsoleUtils)
  static inline DebugOptions options;
  static void Initialize(std::string platform, bool sourceMode) {
    // For "android" and false this logs "console android False".
    rt::Log(rt::Format("console {0} {1}", platform, sourceMode));
  }
  static bool AddOptions(std::string tab, DebugOptions added) {
    // Replaces the earlier options whatever the tab, and GetOptions returns them whatever the tab
    // or name.
    options = added;
    return true;
  }
  static DebugOptions GetOptions(std::string tab, std::string name) { return options; }
  // Throws so that a failure inside a tool can be seen from the helper's side.
  static int GetControlCount(std::string tab) { throw rt::InvalidOperationException("no tab " + tab); }
  static void AddSystemInfo(std::string category, std::string name, SystemInfoGetter value, bool isPrivate) {
    // Calls the getter at once, so a getter returning 4096 gives "device.ram = 4096".
    rt::Log(rt::Format("{0}.{1} = {2}", category, name, value()));
  }
  static void RemoveSystemInfo(std::string category) { rt::Log("without " + category); }
  static void RemoveSystemInfoLine(std::string category, std::string name) {
    rt::Log("without " + category + "." + name);
  }
};
}  // namespace Kestrum::E3D::DebugConsole

namespace Kestrum::E3D::RuntimeInspector {
struct InspectorManager {
  RT_RECORD(InspectorManager)
  static void OpenInspector(std::string platform, bool) { rt::Log("inspector " + platform); }
};
}  // namespace Kestrum::E3D::RuntimeInspector

namespace Remote::Inspectors {
struct RemoteInspector {
  RT_RECORD(RemoteInspector)
  static void Open() { rt::Log("remote open"); }
  static void Destroy() { rt::Log("remote destroyed"); }
};
}  // namespace Remote::Inspectors

// The two removing methods share one registered name, so a caller reaches either by its number of
// arguments.
RT_CLASS(Kestrum::E3D::DebugConsole::DebugConsoleUtils, RT_METHOD(Initialize), RT_METHOD(AddOptions),
         RT_METHOD(GetOptions), RT_METHOD(GetControlCount), RT_METHOD(AddSystemInfo), RT_METHOD(RemoveSystemInfo),
         RT_METHOD(RemoveSystemInfoLine).As("RemoveSystemInfo"));
RT_CLASS(Kestrum::E3D::RuntimeInspector::InspectorManager, RT_METHOD(OpenInspector));
RT_CLASS(Remote::Inspectors::RemoteInspector, RT_METHOD(Open), RT_METHOD(Destroy));
