/*
 * Makes random changes to a tree of layout elements and checks after each one that the ordinary
 * frame step left the same result as a forced full rebuild. Each seed grows its own tree from a
 * single root, and both states are written out as text by a recursive helper and compared. The
 * changes add, resize, toggle, move, copy and destroy elements, so they pile up on one another
 * over the steps.
 */
#include "engine/ui/Layout.h"

#include <random>

#include "engine/scene/content/Copy.h"
#include "engine/ui/Fitters.h"
#include "engine/ui/LayoutElement.h"
#include "engine/ui/StackLayout.h"
#include "engine/ui/Text.h"
#include "engine/ui/UIImage.h"
#include "engine/ui/tests/UIFixture.h"

namespace rt {
namespace {

using LayoutSweep = UIFixture;

// Writes position and size, then the active children in order, as nested parentheses, so a change
// in nesting or order shows as well as one in numbers. Rounding to two decimals hides tiny float
// differences. Inactive children are left out with everything below them.
std::string Describe(const Transform& transform) {
  const RectTransform& rect = *transform.AsRect();
  const Vector2 place = rect.GetAnchoredPosition(), size = rect.GetSize();
  std::string text = fmt::format("({:.2f} {:.2f} {:.2f} {:.2f}", place.x, place.y, size.x, size.y);
  for (const Ref<Transform>& child : transform.GetChildren())
    if (child->GetSceneObject()->GetActiveSelf()) text += Describe(*child);
  return text + ")";
}

// Whatever is done to a tree of elements, a frame later they lie as if all had been arranged anew.
TEST_F(LayoutSweep, NoChangeIsMissed) {
  const auto sprite = New<Sprite>(New<Texture2D>(40, 20), Rect{0, 0, 40, 20}, Vector2{0.5f, 0.5f});
  for (unsigned seed = 1; seed <= 8; ++seed) {
    // The seed fixes the whole run of draws, so the seed and step in a failure message are enough
    // to replay it. Adding or reordering a draw changes everything after it.
    std::mt19937 random(seed);
    // Gives 0 to count - 1; count must not be zero.
    auto below = [&](int count) { return int(random() % count); };
    const Ref<RectTransform> root = Add<StackLayout>("root", {0, 0, 200, 200})->GetTransform()->AsRect();
    auto addTo = [&](const Ref<RectTransform>& parent) {
      auto object = New<SceneObject>("element");
      RectTransform::Of(*object);
      object->GetTransform()->SetParent(parent, false);
      // Kinds overlap on purpose of the conditions below: 3 gets a size fitter and a stack on axis
      // 1, 4 a stack on axis 0 and a layout element, 1 just an image. Kind 6 returns early with a
      // plain size of 0 to 89 each way.
      const int kind = below(7);
      if (kind == 6) return RectTransform::Of(*object).SetSizeDelta({float(below(90)), float(below(90))});
      if (kind == 0) object->AddComponent<Text>()->SetText("words that have no room on one line");
      if (kind == 1) object->AddComponent<UIImage>()->SetSprite(sprite);
      if (kind == 2) object->AddComponent<AspectRatioFitter>()->SetAspectMode(AspectMode(1 + below(2)));
      if (kind == 3) object->AddComponent<ContentSizeFitter>()->SetVerticalFit(FitMode::PreferredSize);
      if (kind >= 3) object->AddComponent<StackLayout>()->SetAxis(Axis(kind % 2));
      if (kind % 2 == 0) object->AddComponent<LayoutElement>()->SetPreferredHeight(30);
    };
    for (int step = 0; step < 60; ++step) {
      // Passing true takes in inactive objects too, so a switched-off element can be picked again
      // and switched back on. The root is in the list, hence the checks against it below.
      const auto all = root->GetComponentsInChildren<RectTransform>(true);
      const Ref<RectTransform> one = all[below(int(all.size()))], other = all[below(int(all.size()))];
      const Ref<SceneObject> object = one->GetSceneObject();
      const int action = below(10);
      if (action < 3) addTo(one);
      if (action == 3) root->SetSizeDelta({float(100 + below(200)), float(100 + below(200))});
      if (action == 4) object->GetAllComponents().back()->SetEnabled(!object->GetAllComponents().back()->GetEnabled());
      // The text may come out empty, and has no spaces to break at.
      if (auto text = one->GetComponent<Text>(); text && action == 5) text->SetText(std::string(below(60), 'w'));
      if (one != root && action == 6) object->SetActive(!object->GetActiveSelf());
      if (one != root && action == 7) one->SetSiblingIndex(below(4));
      // The check on other prevents a loop, where an element would hang below its own descendant.
      if (one != root && action == 8 && !other->IsChildOf(one)) one->SetParent(other, false);
      if (one != root && action == 9) below(2) ? object->DestroyImmediate() : (void)Copy(object, one->GetParent());
      loop.Step();
      // Must be taken before the rebuild, which would otherwise cover up a change the frame step
      // had missed.
      const std::string seen = Describe(*root);
      Layout::RebuildNow(root);
      ASSERT_EQ(seen, Describe(*root)) << "seed " << seed << ", step " << step << ", action " << action;
    }
    root->GetSceneObject()->DestroyImmediate();
  }
}

}  // namespace
}  // namespace rt
