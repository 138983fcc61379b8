/*
 * Finds an optional code module, loads it and calls static methods of its entry type by name.
 * Start passes through Load, which fills _module, and then through Call into Invoke, which looks
 * the method up anew each time. The module is one already loaded when the editor has the package's
 * sources, and otherwise comes from bytes in a text asset under the platform's name. While _module
 * is null, Call gives nothing back and Ask gives a default.
 */
#include "foundation/core3d/helpers/DebugTool.h"

#include "engine/assets/Resources.h"
#include "engine/assets/TextAsset.h"
#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "engine/device/Application.h"
#include "engine/files/Directory.h"
#include "engine/modules/ModuleLoader.h"
#include "foundation/core3d/Core3DUtils.h"

namespace Kestrum::Zaziv::Core3D {

bool DebugTool::UseAssetBundle() { return !rt::Application::Get().isEditor; }

bool DebugTool::UseSourceMode() const {
  // The order matters: outside the editor the answer is false before the directory is looked up.
  return !UseAssetBundle() && rt::Directory::Exists(rt::Format("Packages/{0}/Sources/_Resources", _identity.packageId));
}

void DebugTool::Load() {
  rt::Log(rt::Format("[{0}] {1}. targetName: {2}, useSourceMode: {3}", _identity.packageId, _identity.start,
                     Core3DUtils::GetPlatformName(), UseSourceMode()));
  // A failed load leaves _module null, so the next Load tries again.
  if (!_module) _module = LoadModule();
}

void DebugTool::Unload() {
  // _module is emptied first, so a second Unload does nothing.
  if (auto module = std::exchange(_module, nullptr)) rt::ModuleLoader::Unload(module, {.searchMemory = false});
}

void DebugTool::Start(const char* operation) {
  Load();
  // The operation must take exactly two parameters, or Find passes it over and nothing is called.
  Call(operation, Core3DUtils::GetPlatformName(), UseSourceMode());
}

rt::Ref<rt::Module> DebugTool::LoadModule() const {
  const std::string prefix = rt::Format("[{0}] ", _identity.packageId);
  rt::Ref<rt::Module> module;
  if (UseSourceMode()) {
    module = rt::Module::Find(_identity.moduleName);
  } else {
    auto resource =
        rt::Resources::Load<rt::TextAsset>(Core3DUtils::GetPlatformName() + "/" + _identity.packageId + ".dll");
    if (!resource) {
      (_identity.canBeMissing ? rt::Log : rt::LogError)(prefix + _identity.noResource, nullptr);
      return nullptr;
    }
    if (resource->GetBytes().empty()) {
      rt::LogError(prefix + "Failed to load assembly bytes");
      return nullptr;
    }
    rt::Guarded(
        [&] { module = rt::ModuleLoader::Load(resource->GetBytes(), rt::Format("{0}.dll", _identity.packageId)); });
  }
  if (!module) {
    rt::LogError(prefix + "Failed to load assembly");
  } else if (!module->FindType(_identity.entryType)) {
    rt::LogError(prefix + _identity.noType);
    return nullptr;
  }
  return module;
}

const rt::Member* DebugTool::Find(std::string_view operation, size_t parameterCount) const {
  const rt::Type* type = _module ? _module->FindType(_identity.entryType) : nullptr;
  if (!type) return nullptr;
  for (const rt::Member& member : type->GetOwnMembers()) {
    // Overloads are told apart by their number of parameters alone, not by the types, and the
    // first match wins.
    if (member.kind == rt::MemberKind::StaticMethod && !member.hidden && member.name == operation &&
        member.parameterCount == parameterCount)
      return &member;
  }
  return nullptr;
}

std::optional<rt::Box> DebugTool::Invoke(const char* operation, std::vector<rt::Box> arguments, bool isRequired) const {
  const rt::Member* found = Find(operation, arguments.size());
  if (!found && !isRequired) return {};
  try {
    // Thrown inside the try, so that a missing required method is logged the same way as a failure
    // of the method itself.
    if (!found) throw rt::MissingMemberException(rt::Format("[{0}] has no {1}", _identity.packageId, operation));
    return found->invoke(nullptr, arguments);
  } catch (...) {
    rt::LogException(std::current_exception());
    return {};
  }
}

}  // namespace Kestrum::Zaziv::Core3D
