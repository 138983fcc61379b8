#pragma once
#include <optional>

#include "engine/core/Box.h"
#include "engine/core/Module.h"

namespace Kestrum::Zaziv::Core3D {

// A developer's tool that is no part of the shipped code. Debug builds carry it as a code module among the app's
// resources; it is loaded when somebody asks for it, and called by the names of its entry type's static methods.
class DebugTool {
 public:
  struct Identity {
    const char* packageId;
    const char* moduleName;  // in the editor, where the tool may be loaded already
    const char* entryType;
    // What the log says, behind the package's id.
    const char* start = "Initialize";
    const char* noResource = "Failed to load assembly bytes";
    const char* noType = "Failed to load help type";
    bool canBeMissing = false;  // then that is no error
  };
  explicit DebugTool(Identity identity) : _identity(identity) {}

  static bool UseAssetBundle();
  // Logs the start, then loads the tool unless it is there.
  void Load();
  void Forget() { _module = nullptr; }
  // Forgets the tool and takes its code out of the process. The app itself never does.
  void Unload();
  // Loads it, and calls the operation that begins its work with the platform's name and whether it lies in source form.
  void Start(const char* operation);

  // Calls an operation, if there is one. None when there is not, or when it failed, which the log tells.
  template <class... A>
  std::optional<rt::Box> Call(const char* operation, const A&... arguments) const {
    return Invoke(operation, {rt::Box(arguments)...}, false);
  }
  // The same for one whose answer matters: its lack is logged as well. Without an answer this gives T's default.
  template <class T, class... A>
  T Ask(const char* operation, const A&... arguments) const {
    return Invoke(operation, {rt::Box(arguments)...}, true).value_or(rt::Box()).template GetOr<T>(T());
  }

 private:
  bool UseSourceMode() const;
  rt::Ref<rt::Module> LoadModule() const;
  const rt::Member* Find(std::string_view operation, size_t parameterCount) const;
  std::optional<rt::Box> Invoke(const char* operation, std::vector<rt::Box> arguments, bool isRequired) const;

  const Identity _identity;
  rt::Ref<rt::Module> _module;
};

}  // namespace Kestrum::Zaziv::Core3D
