#pragma once
#include <string>
#include <vector>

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
  // Returns the steps of the named services in that order, as far as this build has them. A service that has entered
  // itself and is not named would never start or be reset: that is logged as an error.
  static std::vector<const ModuleSteps*> InOrder(const std::vector<std::string_view>& names);
  // Hands the start-up actions of all services to the Bootstrapper, as the launcher does at app start.
  static void AddStarts();

  std::string GetName() const { return std::string(_name); }
  Step GetCleanUp() const { return _cleanUp; }

 private:
  const std::string_view _name;
  const Step _start;
  const Step _cleanUp;
  const ModuleSteps* _older;
};

}  // namespace ZQV::Impl
