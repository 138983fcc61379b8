#pragma once
#include <string_view>

namespace ZQV::Impl {

// What a service brings to start-up and to the reset. It enters itself, in one of its .cpp files:
//
//   static const ::ZQV::Impl::ModuleSteps steps("Cast", Bootstrapper::Execute, ::ZQV::Cast::ClearEverything);
//
// The newest one of a name counts as long as it exists: tests lay their own over it.
class ModuleSteps {
 public:
  using Step = void (*)();
  ModuleSteps(const char* name, Step start, Step cleanUp);
  ~ModuleSteps();
  ModuleSteps(const ModuleSteps&) = delete;

  // Returns the steps of the named service, or null when this build lacks the service.
  static const ModuleSteps* Find(std::string_view name);
  // Hands the start-up actions of all services to the Bootstrapper, as the launcher does at app start.
  static void AddStarts();

  Step GetCleanUp() const { return _cleanUp; }

 private:
  const std::string_view _name;
  const Step _start;
  const Step _cleanUp;
  const ModuleSteps* _older;
};

}  // namespace ZQV::Impl
