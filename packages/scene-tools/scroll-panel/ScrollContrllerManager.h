#pragma once
#include <vector>

#include "engine/core/Type.h"

namespace Kestrum::Nimbo::ScrollPanel {

class ScrollPanel;

// Something that moves a panel. Those on the panel's object and below it are told of the panel when it starts.
class IScrollController : public rt::Interface {
  RT_INTERFACE(IScrollController)
  // The smaller number is the stronger claim.
  virtual int GetPriority() const = 0;
  virtual void SetScroll(const rt::Ref<ScrollPanel>& scroll) = 0;
};

// Two classes of controllers that may be in charge together. Classes derived from them are not meant.
struct CompatibleRule {
  const rt::Type* one = nullptr;
  const rt::Type* other = nullptr;
};

// Decides which controllers may move a panel. One that is destroyed is no longer in charge.
class ScrollContrllerManager {
 public:
  std::vector<CompatibleRule> CompatibleRules;

  int GetCurrentControllerCount() const;
  bool IsInCharge(const rt::Ref<IScrollController>& controller) const;
  // Joins those in charge where the rules allow it. Otherwise it replaces them, unless one of them is stronger.
  bool TryTakeControll(const rt::Ref<IScrollController>& controller);
  void EndControll(const rt::Ref<IScrollController>& controller);

 private:
  bool IsCompatibleWithCurrent(const rt::Type& newcomer) const;

  std::vector<rt::WeakRef<IScrollController>> _curControllers;
};

}  // namespace Kestrum::Nimbo::ScrollPanel
