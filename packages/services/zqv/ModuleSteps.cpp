#include "services/zqv/ModuleSteps.h"

#include "services/zqv/Bootstrapper.h"

namespace ZQV::Impl {

namespace {
// Services enter themselves before main, in any order.
constinit const ModuleSteps* _newest = nullptr;
}  // namespace

ModuleSteps::ModuleSteps(const char* name, Step start, Step cleanUp)
    : _name(name), _start(start), _cleanUp(cleanUp), _older(_newest) {
  _newest = this;
}

ModuleSteps::~ModuleSteps() {
  if (_newest == this) _newest = _older;
}

const ModuleSteps* ModuleSteps::Find(std::string_view name) {
  const ModuleSteps* steps = _newest;
  while (steps && steps->_name != name) steps = steps->_older;
  return steps;
}

void ModuleSteps::AddStarts() {
  for (const char* name : {"Log", "Save", "Cheat", "Sys", "Res", "Cast", "DL", "Scene", "Aud", "Request", "TempData"}) {
    if (const ModuleSteps* steps = Find(name)) Bootstrapper::Add(name, steps->_start);
  }
}

}  // namespace ZQV::Impl
