#pragma once
#include "engine/ui/CanvasGroup.h"
#include "engine/ui/RectTransform.h"
#include "play/story-plus/controls/StoryLessonsProgress.h"
#include "play/story-plus/routines/Delays.h"

namespace Kestrum::Nimbo::StoryPlus {

// The panel that opens a part of a lesson: an alarm clock drops in, its hand spins, the part's title flies in, and a
// card flies to the lessons bar. The story goes on when the card sets out, after some four and a half seconds.
class JumpPrefabBase : public rt::Behaviour {
  RT_OBJECT(JumpPrefabBase)
  using Part = rt::Ref<rt::SceneObject>;

  rt::Action<> ExitAc;  // is called once, when the story is to go on
  rt::Ref<StoryPlus::StoryLessonsProgress> StoryLessonsProgress;
  Part xue, xi, shi, jian;  // the four characters of the Chinese title
  Part xueEndpos, xiEndpos, shiEndpos, jianEndpos;
  Part naozhongwai, Pointer;  // the clock and its hand
  rt::Ref<rt::Transform> naozhongEndPOS, naozhongInitPos, naozhongDropPos;
  Part yellow;  // lights up when the hand has turned
  Part UIpos;   // where the card flies to
  Part AllUI;
  rt::Ref<rt::Transform> learnChooseInitPos;
  Part LearnChoose;  // the card
  rt::Ref<rt::CanvasGroup> CanvasGroup;
  Part yuyin;                   // the voice's icon, shown with the title
  float quxianPosY = 20;        // how far the card's way rises above a straight line
  float huangchongjiange = 20;  // how far the clock and the characters overshoot
  Part DianliangEff;            // travels with the card, and lights up below `Uiwai`
  rt::Ref<rt::RectTransform> Uiwai;
  Part _internationalShowingLabel;               // the title in other languages
  std::vector<Part> _internationalEffectLabel1;  // the title's effect for Chinese, and for other languages

  // Shows the panel from its beginning. With `send` the analytics hear the key, the story's title and the value.
  virtual void EnterJumpPrefab(const std::string& key, const std::string& value, bool send) = 0;
  virtual void ExitJumpPrefab() = 0;
  // Puts all parts where they begin.
  void Reset();
  // Hides the panel wherever it is, and forgets `ExitAc`.
  void Cancel();
  static rt::Routine WaitForSeconds(rt::Action<> action, float seconds);
  static rt::Routine WaitForEndOfFrame(rt::Action<> action);

 protected:
  // A panel that is put away ends. The story may be hidden with its panel, and go on afterwards.
  void OnDisabled() override {
    if (!GetSceneObject()->GetActiveSelf()) EndWaits();
  }
  void OnDestroyed() override { Halt(); }

  // What the panels of the two parts do differently.
  struct Style {
    float handAngle, cardScale;
    bool isPractice;
  };
  void Begin(Style style, const std::string& key, const std::string& value, bool send);

 private:
  using Step = void (JumpPrefabBase::*)();
  void RotatePointer();
  void TurnHand();
  void Hide();
  void ZitiShow();
  void ZitiHide();
  void GatherCharacters();
  void SettleClock();
  void Fly();
  void Land();

  void Run(const rt::Routine& wait);
  void After(float seconds, Step step);
  void AfterUnscaled(float seconds, rt::Action<> action);
  rt::Tween* Keep(rt::Ref<rt::Tween> tween);
  void EndWaits();
  void Halt();
  void EnableClockAnimator(bool enabled);
  void ShowTitleEffect(size_t index, bool shown);
  std::array<Part, 4> GetCharacters() const { return {xue, xi, shi, jian}; }

  Style _style{};
  std::array<std::optional<rt::Vector2>, 4> _titleStarts;  // where the characters fly in from
  std::vector<rt::Ref<rt::RunningRoutine>> _waits;
  std::vector<rt::Ref<rt::Tween>> _tweens;
};

class LearnJumpPrefab : public JumpPrefabBase {
  RT_OBJECT(LearnJumpPrefab)
  void EnterJumpPrefab(const std::string& key, const std::string& value, bool send) override {
    Begin({.handAngle = -760, .cardScale = 0.25f, .isPractice = false}, key, value, send);
  }
  void ExitJumpPrefab() override {}
};

class PrecticeJumpPrefab : public JumpPrefabBase {
  RT_OBJECT(PrecticeJumpPrefab)
  void EnterJumpPrefab(const std::string& key, const std::string& value, bool send) override {
    Begin({.handAngle = -942, .cardScale = 0.625f, .isPractice = true}, key, value, send);
  }
  void ExitJumpPrefab() override {}
};

}  // namespace Kestrum::Nimbo::StoryPlus
