#include "scene-tools/scroll-panel/ScrollContrllerManager.h"

#include <algorithm>

#include "engine/core/Describe.h"

namespace Kestrum::Nimbo::ScrollPanel {
namespace {

using WeakController = rt::WeakRef<IScrollController>;

bool IsGone(const WeakController& controller) { return !controller.Lock(); }
bool Names(const CompatibleRule& rule, const rt::Type& type) { return rule.one == &type || rule.other == &type; }

}  // namespace

int ScrollContrllerManager::GetCurrentControllerCount() const {
  return int(_curControllers.size() - std::ranges::count_if(_curControllers, IsGone));
}

bool ScrollContrllerManager::IsInCharge(const rt::Ref<IScrollController>& controller) const {
  return controller && std::ranges::count(_curControllers, WeakController(controller)) > 0;
}

bool ScrollContrllerManager::TryTakeControll(const rt::Ref<IScrollController>& controller) {
  if (!controller) return false;
  if (IsInCharge(controller)) return true;
  std::erase_if(_curControllers, IsGone);
  if (!IsCompatibleWithCurrent(controller->AsObject().GetType())) {
    for (const WeakController& current : _curControllers) {
      if (current.Lock()->GetPriority() < controller->GetPriority()) return false;
    }
    _curControllers.clear();
  }
  _curControllers.emplace_back(controller);
  return true;
}

void ScrollContrllerManager::EndControll(const rt::Ref<IScrollController>& controller) {
  std::erase(_curControllers, WeakController(controller));
}

bool ScrollContrllerManager::IsCompatibleWithCurrent(const rt::Type& newcomer) const {
  bool hasRule = false;
  for (const CompatibleRule& rule : CompatibleRules) {
    if (!Names(rule, newcomer)) continue;
    hasRule = true;
    for (const WeakController& current : _curControllers) {
      if (!Names(rule, current.Lock()->AsObject().GetType())) return false;
    }
  }
  return hasRule || _curControllers.empty();
}

RT_CLASS(IScrollController);

}  // namespace Kestrum::Nimbo::ScrollPanel
