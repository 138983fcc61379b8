/*
 * Finds rectangles whose layout is out of date and has their controllers arrange them. Controllers
 * stand in one list from Enter to Leave, and marked rectangles wait in another. Update marks
 * controllers whose size or children differ from what the last rebuild noted, climbs from each
 * mark to the topmost rectangle it depends on, and rebuilds from there. GetSize tells controllers
 * what the elements on one object ask for together.
 */
#include "engine/ui/Layout.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/ui/LayoutElement.h"

namespace rt {
namespace {

std::vector<LayoutController*> controllers;
std::vector<WeakRef<RectTransform>> marked;
// An element that has been arranged may ask for another size.
constexpr int kMostRounds = 4;

// With arrangesChildren set, controllers that only size their own rectangle do not count.
bool HasController(const Transform& transform, bool arrangesChildren = false) {
  return std::ranges::any_of(controllers, [&](LayoutController* controller) {
    return controller->GetTransform().Get() == &transform && !(arrangesChildren && controller->ArrangesItself());
  });
}

// The topmost of the rectangles that depend on each other.
Ref<RectTransform> FindRoot(RectTransform& rect) {
  // A parent is climbed to only if it arranges its children: one that carries just a
  // ContentSizeFitter ends the climb.
  RectTransform* root = &rect;
  while (RectTransform* parent = root->GetParentRect()) {
    if (!HasController(*parent, true)) break;
    root = parent;
  }
  return root;
}

int DepthOf(const Transform& transform) {
  int depth = 0;
  for (Ref<Transform> up = transform.GetParent(); up; up = up->GetParent()) ++depth;
  return depth;
}

}  // namespace

void LayoutController::OnAdded() { RectTransform::Of(*GetSceneObject()); }
void LayoutController::Enter() {
  // Comes first so that the rectangle is there, as MarkForRebuild passes over an object without
  // one.
  OnAdded();
  controllers.push_back(this);
  Layout::MarkForRebuild(*this);
}
void LayoutController::Leave() {
  std::erase(controllers, this);
  // Lets a layout above respond; if no controller is concerned any more, Update drops the mark.
  Layout::MarkForRebuild(*this);
}

std::vector<RectTransform*> LayoutController::GetArranged() const {
  std::vector<RectTransform*> arranged;
  for (const Ref<Transform>& child : GetTransform()->GetChildren()) {
    RectTransform* rect = child->AsRect();
    if (!rect || !rect->GetSceneObject()->GetActiveSelf()) continue;
    Ref<LayoutElement> element = rect->GetComponent<LayoutElement>();
    // A disabled LayoutElement cannot keep its child out of the layout.
    if (!element || !element->GetEnabled() || !element->GetIgnoreLayout()) arranged.push_back(rect);
  }
  return arranged;
}

LayoutSize Layout::GetSize(const RectTransform& rect, Axis axis, float unsaid) {
  LayoutSize result;
  // Each of the three values has its own priority. If one element of priority 0 prefers 50 with a
  // minimum of 10, and one of priority 1 prefers 30 with a minimum of -1, the result prefers 30
  // and keeps the minimum of 10. At equal priority the larger value wins.
  std::array<int, 3> priorities{INT32_MIN, INT32_MIN, INT32_MIN};
  for (const Ref<ILayoutElement>& element : rect.GetComponents<ILayoutElement>()) {
    if (!Cast<Component>(element)->IsActiveAndEnabled()) continue;
    LayoutSize size = element->GetLayoutSize(axis);
    int priority = element->GetLayoutPriority();
    auto join = [&](float& to, float value, int& highest) {
      if (value < 0 || priority < highest) return;
      to = priority > highest ? value : std::max(to, value);
      highest = priority;
    };
    join(result.min, size.min, priorities[0]);
    join(result.preferred, size.preferred, priorities[1]);
    join(result.flexible, size.flexible, priorities[2]);
  }
  // Used only when no element gave any value; the preferred size then rises to it as well.
  if (std::max({result.min, result.preferred, result.flexible}) < 0) result.min = unsaid;
  result.min = std::max(result.min, 0.0f);
  result.preferred = std::max(result.preferred, result.min);
  result.flexible = std::max(result.flexible, 0.0f);
  return result;
}
Vector2 Layout::GetPreferredSize(const RectTransform& rect) {
  return {GetSize(rect, Axis::Horizontal).preferred, GetSize(rect, Axis::Vertical).preferred};
}

void Layout::MarkForRebuild(const Component& component) {
  // Content may have put it on an object without a rectangle.
  const Ref<RectTransform> rect = component.GetTransform() ? component.GetTransform()->AsRect() : nullptr;
  // Catches only repeats in a row; Update sees to it that a root is rebuilt once in a round.
  if (rect && (marked.empty() || !(marked.back() == WeakRef(rect)))) marked.push_back(rect);
}

void Layout::RebuildNow(const Ref<RectTransform>& rect) {
  if (!rect) throw ArgumentNullException("rect");
  struct Step {
    int depth;
    bool arrangesChildren;
    size_t place;
    Ref<LayoutController> controller;
  };
  // A list of its own, so that controllers can enter or leave while others arrange without
  // upsetting the loops.
  std::vector<Step> steps;
  for (size_t i = 0; i < controllers.size(); ++i) {
    LayoutController& controller = *controllers[i];
    if (!controller.GetTransform()->IsChildOf(rect)) continue;
    steps.push_back({DepthOf(*controller.GetTransform()), !controller.ArrangesItself(), i, &controller});
  }
  // Parents come before their children. On one object, those that size themselves come before
  // those that place children, which then share out the new size. The order of entering decides
  // the rest.
  std::sort(steps.begin(), steps.end(), [](const Step& a, const Step& b) {
    return std::tie(a.depth, a.arrangesChildren, a.place) < std::tie(b.depth, b.arrangesChildren, b.place);
  });
  // All widths are settled before any height, since heights may follow from widths, as with
  // WidthControlsHeight.
  for (Axis axis : {Axis::Horizontal, Axis::Vertical}) {
    for (const Step& step : steps) {
      Guarded(
          [&] {
            if (step.controller) step.controller->Arrange(axis);
          },
          step.controller.Get());
    }
  }
  for (const Step& step : steps) {
    if (!step.controller) continue;
    // Noted after both passes, because arranging changes the sizes; Update compares against this.
    step.controller->_size = step.controller->GetRect().GetSize();
    step.controller->_children.clear();
    for (RectTransform* child : step.controller->GetArranged())
      step.controller->_children.push_back(child->GetInstanceID());
  }
}

void Layout::Update() {
  for (LayoutController* controller : controllers) {
    if (controller->_size != controller->GetRect().GetSize() ||
        !std::ranges::equal(controller->_children, controller->GetArranged(), {}, {}, &RectTransform::GetInstanceID))
      MarkForRebuild(*controller);
  }
  // Arranging can mark again, as AspectRatioFitter does when its width changes late. What is still
  // marked after the last round waits for the next Update.
  for (int round = 0; round < kMostRounds && !marked.empty(); ++round) {
    std::vector<Ref<RectTransform>> roots;
    // The list is emptied before rebuilding, so that new marks fall to the next round.
    for (const WeakRef<RectTransform>& weak : std::exchange(marked, {})) {
      Ref<RectTransform> rect = weak.Lock();
      if (!rect || !rect->GetSceneObject()->GetActiveInHierarchy()) continue;
      Ref<RectTransform> root = FindRoot(*rect);
      if (root == rect && !HasController(*rect)) continue;  // nobody arranges it
      if (std::find(roots.begin(), roots.end(), root) == roots.end()) roots.push_back(root);
    }
    for (const Ref<RectTransform>& root : roots) RebuildNow(root);
  }
}

RT_CLASS(ILayoutElement);
RT_CLASS(LayoutController, RT_BASES(Component));

}  // namespace rt
