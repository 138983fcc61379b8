#include "engine/ui/ScrollView.h"

#include "engine/ui/Fitters.h"
#include "engine/ui/LayoutElement.h"
#include "engine/ui/StackLayout.h"
#include "engine/ui/events/EventSystem.h"
#include "engine/ui/events/GraphicRaycaster.h"
#include "engine/ui/events/StandaloneInputModule.h"
#include "engine/ui/tests/UIFixture.h"

namespace rt {
namespace {

using ScrollViewTest = UIFixture;

TEST_F(ScrollViewTest, CodeAndFingersMoveTheContentBetweenItsEdges) {
  canvas->GetSceneObject()->AddComponent<GraphicRaycaster>();
  auto events = New<SceneObject>("events");
  events->AddComponent<EventSystem>();
  events->AddComponent<StandaloneInputModule>();
  auto view = Add<ScrollView>("view", {0, 0, 200, 100});
  view->content = AddImage("strip", {0, 0, 1000, 100}, Color::White(), view->GetTransform())->GetRectTransform();
  view->SetNormalizedPosition({0.25f, 1});
  EXPECT_EQ(view->content->GetAnchoredPosition(), (Vector2{-200, 0}));
  EXPECT_EQ(view->GetNormalizedPosition(), (Vector2{0.25f, 0}));

  loop.Step();
  InputFeed::TouchDown(0, {20, 20});
  for (int i = 1; i <= 5; ++i) InputFeed::TouchMove(0, {20 + 20.f * i, 20 + 5.f * i});
  for (int i = 0; i < 6; ++i) loop.Step();
  EXPECT_EQ(view->content->GetAnchoredPosition(), (Vector2{-100, 0}));
  InputFeed::TouchUp(0);
  loop.Pass(2);
  EXPECT_NEAR(view->GetHorizontalNormalizedPosition(), 0, 1e-6f) << "it glides to the edge, and no further";

  InputFeed::MouseMove({20, 20});
  loop.Step();
  InputFeed::Scroll({0, -1});
  loop.Step();
  EXPECT_NEAR(view->content->GetAnchoredPosition().x, -30, 1) << "a wheel that turns upright moves a row, too";
}

TEST_F(ScrollViewTest, APageMovesWhereverOnItsShelvesTheFingerIs) {
  canvas->GetSceneObject()->AddComponent<GraphicRaycaster>();
  auto events = New<SceneObject>("events");
  events->AddComponent<EventSystem>();
  events->AddComponent<StandaloneInputModule>();
  auto page = Add<ScrollView>("page", {0, 0, 200, 200});
  page->horizontal = false;
  page->content = AddImage("column", {0, -200, 200, 400}, Color::White(), page->GetTransform())->GetRectTransform();
  auto shelf = Add<ScrollView>("shelf", {0, 200, 200, 100}, page->content);
  shelf->vertical = false;
  shelf->content = AddImage("books", {0, 0, 900, 100}, Color::White(), shelf->GetTransform())->GetRectTransform();
  struct {
    Vector2 press, way;
    float page, shelf;
  } cases[] = {{{100, 50}, {-10, 30}, -80, 0}, {{100, 170}, {-30, 10}, -80, -120}};
  for (const auto& c : cases) {
    loop.Step();
    InputFeed::TouchDown(0, c.press);
    for (int i = 1; i <= 4; ++i) loop.Step(), InputFeed::TouchMove(0, c.press + c.way * float(i));
    loop.Step();
    EXPECT_NEAR(page->content->GetAnchoredPosition().y, c.page, 1);
    EXPECT_NEAR(shelf->content->GetAnchoredPosition().x, c.shelf, 1);
    loop.Pass(1);
    InputFeed::TouchUp(0);
    loop.Step();
  }
}

TEST_F(ScrollViewTest, AListThatShrinksStaysInView) {
  auto view = Add<ScrollView>("view", {0, 0, 100, 100});
  view->content = AddImage("list", {0, 0, 100, 300}, Color::White(), view->GetTransform())->GetRectTransform();
  view->content->SetPivot({0, 1});
  view->content->SetAnchoredPosition({0, 100});
  for (auto [height, top] : {std::pair(150.f, 150.f), {50.f, 100.f}}) {
    view->content->SetSizeDelta({100, 300});
    view->SetVerticalNormalizedPosition(0);
    loop.Step();
    EXPECT_EQ(view->content->GetAnchoredPosition(), (Vector2{0, 300}));
    view->content->SetSizeDelta({100, height});
    loop.Step();
    EXPECT_EQ(view->content->GetAnchoredPosition(), (Vector2{0, top}));
  }
}

TEST_F(ScrollViewTest, AListThatGrowsFromItsMiddleLeavesNoGap) {
  auto view = Add<ScrollView>("view", {0, 0, 100, 100});
  view->content = AddImage("list", {0, 0, 100, 40}, Color::White(), view->GetTransform())->GetRectTransform();
  view->content->SetPivot({0, 0.5f});
  view->content->SetAnchoredPosition({0, 80});
  loop.Step();
  EXPECT_EQ(view->content->GetAnchoredPosition(), (Vector2{0, 80}));
  view->content->SetSizeDelta({100, 120});
  loop.Step();
  EXPECT_EQ(view->content->GetAnchoredPosition(), (Vector2{0, 60}));
}

TEST_F(ScrollViewTest, AListThatHasJustGrownScrollsToItsNewEnd) {
  auto view = Add<ScrollView>("view", {0, 0, 100, 100});
  auto list = Add<StackLayout>("list", {0, 0, 100, 100}, view->GetTransform());
  list->GetSceneObject()->AddComponent<ContentSizeFitter>()->SetVerticalFit(FitMode::PreferredSize);
  view->content = list->GetTransform()->AsRect();
  view->content->SetPivot({0, 1});
  for (int height = 60; height <= 300; height += 60) {
    Add<LayoutElement>("line", {0, 0, 100, 60}, list->GetTransform())->SetPreferredHeight(60);
    view->SetVerticalNormalizedPosition(0);
    loop.Step();
    EXPECT_EQ(view->content->GetSize().y, height);
    EXPECT_EQ(view->GetVerticalNormalizedPosition(), 0);
  }
}

}  // namespace
}  // namespace rt
