#include "services/zqv/ModuleSteps.h"

#include <algorithm>

#include "engine/core/Log.h"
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

std::vector<const ModuleSteps*> ModuleSteps::InOrder(const std::vector<std::string_view>& names) {
  for (const ModuleSteps* steps = _newest; steps; steps = steps->_older) {
    if (!std::ranges::count(names, steps->_name)) rt::LogError("[3D] ZQV. 启动或清理顺序中缺少: " + steps->GetName());
  }
  std::vector<const ModuleSteps*> found;
  for (std::string_view name : names) {
    if (const ModuleSteps* steps = Find(name)) found.push_back(steps);
  }
  return found;
}

void ModuleSteps::AddStarts() {
  for (const ModuleSteps* steps :
       InOrder({"Log", "Save", "Cheat", "Sys", "Res", "Cast", "DL", "Scene", "Aud", "Request", "TempData"}))
    Bootstrapper::Add(steps->GetName(), steps->_start);
}

}  // namespace ZQV::Impl
