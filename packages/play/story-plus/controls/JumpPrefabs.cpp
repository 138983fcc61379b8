#include "play/story-plus/controls/JumpPrefabs.h"

#include "engine/animation/Animator.h"
#include "engine/core/Describe.h"
#include "engine/tween/Tweens.h"
#include "play/story-plus/MaskStoryEvent.h"
#include "play/story-plus/MaskStoryManager.h"
#include "play/story-plus/controls/MaskUIStoryManager.h"
#include "play/story-plus/internal/Helpers.h"
#include "play/story-plus/routines/CoroutineManage.h"

namespace Kestrum::Nimbo::StoryPlus {

using Self = JumpPrefabBase;
using rt::Ease;
using rt::Tweens;
using rt::Vector2;
using rt::Vector3;

namespace {
template <class T>
rt::Ref<rt::RectTransform> RectOf(const rt::Ref<T>& part) {
  return part->template GetComponent<rt::RectTransform>();
}
}  // namespace

rt::Routine Self::WaitForSeconds(rt::Action<> action, float seconds) {
  return ScriptComponentExtension::ActionCoroutine(std::move(action), rt::WaitSeconds(seconds));
}

rt::Routine Self::WaitForEndOfFrame(rt::Action<> action) {
  return ScriptComponentExtension::ActionCoroutine(std::move(action), rt::New<rt::WaitForEndOfFrame>());
}

// Not a routine of the panel itself, which would end when the story is hidden.
void Self::Run(const rt::Routine& wait) { _waits.push_back(CrossSceneCorotineManage::GetIns()->StartRoutine(wait)); }

void Self::After(float seconds, Step step) { Run(WaitForSeconds({rt::WeakRef(this), step}, seconds)); }

// A routine and not a tween, for the back button kills all of those.
void Self::AfterUnscaled(float seconds, rt::Action<> action) {
  Run(DeLayWantToExtenSion::DelayIgnoreTimeToDo(seconds, std::move(action)));
}

rt::Tween* Self::Keep(rt::Ref<rt::Tween> tween) { return _tweens.emplace_back(std::move(tween)).Get(); }

void Self::EndWaits() {
  for (const auto& wait : std::exchange(_waits, {})) wait->Stop();
}

void Self::Halt() {
  EndWaits();
  for (const auto& tween : std::exchange(_tweens, {})) tween->Kill();
  ExitAc = nullptr;
}

void Self::Cancel() {
  Halt();
  // A flight that is broken off may have lit it. After the landing it may glow on.
  if (GetSceneObject()->GetActiveSelf()) SetActiveIfAny(DianliangEff, false);
  GetSceneObject()->SetActive(false);
}

void Self::EnableClockAnimator(bool enabled) {
  if (const auto animator = naozhongwai->GetComponent<rt::Animator>()) animator->SetEnabled(enabled);
}

void Self::ShowTitleEffect(size_t index, bool shown) {
  if (index < _internationalEffectLabel1.size()) SetActiveIfAny(_internationalEffectLabel1[index], shown);
}

void Self::Reset() {
  RectOf(naozhongwai)->SetAnchoredPosition(RectOf(naozhongInitPos)->GetAnchoredPosition());
  Pointer->GetTransform()->SetEulerAngles({});
  SetActiveIfAny(yellow, false);
  SetActiveIfAny(AllUI, true);
  RectOf(LearnChoose)->SetAnchoredPosition(RectOf(learnChooseInitPos)->GetAnchoredPosition());
  RectOf(LearnChoose)->SetLocalScale(learnChooseInitPos->GetLocalScale());
  for (const Part& part : {LearnChoose, xue, xi, shi, jian, yuyin}) SetActiveIfAny(part, false);
  naozhongwai->SetActive(true);
  CanvasGroup->alpha = 1;
  if (IsChinese() || !_internationalShowingLabel) return;
  _internationalShowingLabel->SetActive(false);
  ShowTitleEffect(1, false);
}

void Self::Begin(Style style, const std::string& key, const std::string& value, bool send) {
  Halt();
  _style = style;
  SetActiveIfAny(DianliangEff, false);
  MaskUIStoryManager::GetIns()->HideAllButton();
  Reset();
  if (send) StoryPlusEventCollect::Sends(key, MaskStoryManager::GetIns()->StorySendTitle, value);
  GetSceneObject()->SetActive(true);
  Run(WaitForEndOfFrame({rt::WeakRef(this), &Self::RotatePointer}));
}

void Self::RotatePointer() {
  Keep(Tweens::Move(naozhongwai->GetTransform(), naozhongDropPos->GetPosition(), 0.3f))->OnComplete([this] {
    EnableClockAnimator(true);
  });
  AfterUnscaled(0.8f, [this] { TurnHand(); });
  AfterUnscaled(1.3f, [this] { EnableClockAnimator(false); });
}

void Self::TurnHand() {
  Keep(Tweens::Rotate(Pointer->GetTransform(), {0, 0, _style.handAngle}, 1, rt::RotateMode::Full, rt::Space::Self))
      ->SetEase(Ease::Linear)
      ->OnComplete([this] { SetActiveIfAny(yellow, true); });
  AfterUnscaled(1.5f, [this] { Hide(); });
}

void Self::Hide() {
  SetActiveIfAny(yellow, true);
  After(0.3f, &Self::ZitiShow);
  const auto move = [this](float aside, float seconds, Ease ease) {
    return rt::Ref(
        Tweens::Move(naozhongwai->GetTransform(), naozhongEndPOS->GetPosition() + Vector3{aside, 0, 0}, seconds)
            ->SetEase(ease));
  };
  const auto way = Tweens::Sequence();
  way->Append(move(-huangchongjiange, 0.3f, Ease::OutQuart));
  way->Append(move(huangchongjiange, 0.3f, Ease::Linear));
  way->Append(move(0, 0.5f, Ease::OutQuart));
  Keep(way);
}

void Self::ZitiShow() {
  SetActiveIfAny(yuyin, true);
  ShowTitleEffect(0, IsChinese());
  After(IsChinese() ? 1.5f : 1, &Self::ZitiHide);
  if (!IsChinese()) {
    SetActiveIfAny(_internationalShowingLabel, true);
    return ShowTitleEffect(1, true);
  }
  const std::array<Part, 4> ends{xueEndpos, xiEndpos, shiEndpos, jianEndpos};
  for (size_t i = 0; i < ends.size(); ++i) {
    const auto character = RectOf(GetCharacters()[i]);
    if (!_titleStarts[i]) _titleStarts[i] = character->GetAnchoredPosition();
    character->SetAnchoredPosition(*_titleStarts[i]);
    const Vector2 end = RectOf(ends[i])->GetAnchoredPosition();
    character->GetSceneObject()->SetActive(true);
    character->SetLocalScale(ends[i]->GetTransform()->GetLocalScale());
    Keep(Tweens::AnchoredMove(character, end + Vector2{huangchongjiange + 5 * float(i), 0}, 0.2f + 0.05f * float(i)))
        ->SetEase(Ease::Linear)
        ->OnComplete([=, this] { Keep(Tweens::AnchoredMove(character, end, 0.4f))->SetEase(Ease::OutQuart); });
  }
}

void Self::ZitiHide() {
  Keep(Tweens::Scale(naozhongwai->GetTransform(), Vector3::One() * 1.2f, 0.25f))->SetEase(Ease::Linear);
  if (IsChinese()) return GatherCharacters();
  After(0.25f, &Self::SettleClock);
  After(0.5f, _style.isPractice ? &Self::GatherCharacters : &Self::Fly);
}

void Self::GatherCharacters() {
  for (const Part& character : GetCharacters()) {
    const auto rect = RectOf(character);
    Keep(Tweens::AnchoredMove(rect, {40, rect->GetAnchoredPosition().y}, 0.25f))->OnComplete([character] {
      character->SetActive(false);
    });
  }
  AfterUnscaled(0.25f, [this] { SettleClock(); });
  AfterUnscaled(0.5f, [this] { Fly(); });
}

void Self::SettleClock() {
  Keep(Tweens::Scale(naozhongwai->GetTransform(), Vector3::One(), 0.25f))->SetEase(Ease::Linear);
}

void Self::Fly() {
  LearnChoose->SetActive(true);
  naozhongwai->SetActive(false);
  MaskUIStoryManager::GetIns()->StopOnClikShow();
  MaskUIStoryManager::GetIns()->OnlyShowLessons();
  StoryLessonsProgress->JumpCome();
  Keep(Tweens::Fade(CanvasGroup, 0, 0.3f))->SetEase(Ease::Linear);

  const auto card = LearnChoose->GetTransform();
  if (DianliangEff) {
    DianliangEff->SetActive(false);
    DianliangEff->GetTransform()->SetParent(card);
    RectOf(DianliangEff)->SetAnchoredPosition({-2, 0});
  }
  const Vector3 from = card->GetPosition(), to = UIpos->GetTransform()->GetPosition();
  Keep(Tweens::Path({card, &rt::Transform::GetPosition}, {card, &rt::Transform::SetPosition},
                    {from, (from + to) / 2 + Vector3{0, quxianPosY, 0}, to}, 0.5f, rt::PathType::CatmullRom, 10))
      ->SetEase(Ease::OutQuart);
  Keep(Tweens::Scale(card, Vector3::One() * _style.cardScale, 0.3f))->OnComplete([this] {
    if (!DianliangEff) return;
    DianliangEff->GetTransform()->SetParent(Uiwai);
    DianliangEff->GetTransform()->SetLocalScale(Vector3::One() * 80);
    DianliangEff->SetActive(true);
  });
  AfterUnscaled(0.8f, [this] { Land(); });
  if (const rt::Action<> goOn = std::exchange(ExitAc, nullptr)) goOn();
}

void Self::Land() {
  SetActiveIfAny(yuyin, false);
  LearnChoose->SetActive(false);
  if (_style.isPractice) {
    StoryLessonsProgress->EnterPactiveSlide();
    StoryLessonsProgress->EnterPracticeTime();
  } else {
    StoryLessonsProgress->EnterLearnSlide();
    StoryLessonsProgress->EnterLearnTime();
    SetActiveIfAny(DianliangEff, false);
  }
  GetSceneObject()->SetActive(false);
  ExitJumpPrefab();
}

RT_CLASS(JumpPrefabBase, RT_BASES(rt::Behaviour), RT_FIELD(StoryLessonsProgress), RT_FIELD(xue), RT_FIELD(xi),
         RT_FIELD(shi), RT_FIELD(jian), RT_FIELD(xueEndpos), RT_FIELD(xiEndpos), RT_FIELD(shiEndpos),
         RT_FIELD(jianEndpos), RT_FIELD(naozhongwai), RT_FIELD(Pointer), RT_FIELD(naozhongEndPOS),
         RT_FIELD(naozhongInitPos), RT_FIELD(naozhongDropPos), RT_FIELD(yellow), RT_FIELD(UIpos), RT_FIELD(AllUI),
         RT_FIELD(learnChooseInitPos), RT_FIELD(LearnChoose), RT_FIELD(CanvasGroup), RT_FIELD(yuyin),
         RT_FIELD(quxianPosY), RT_FIELD(huangchongjiange), RT_FIELD(DianliangEff), RT_FIELD(Uiwai),
         RT_FIELD(_internationalShowingLabel), RT_FIELD(_internationalEffectLabel1));
RT_CLASS(LearnJumpPrefab, RT_BASES(JumpPrefabBase));
RT_CLASS(PrecticeJumpPrefab, RT_BASES(JumpPrefabBase));

}  // namespace Kestrum::Nimbo::StoryPlus
