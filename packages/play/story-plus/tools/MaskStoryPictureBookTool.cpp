#include "play/story-plus/tools/MaskStoryPictureBookTool.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/device/Screen.h"
#include "engine/scene/content/Authored.h"
#include "engine/scene/content/Copy.h"
#include "engine/tween/Tweens.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Gui.h"
#include "engine/ui/RectTransform.h"
#include "play/story-plus/internal/Helpers.h"
#include "play/story/StoryModel.h"
#include "services/zqv/res/Res.h"

namespace Kestrum::Nimbo::StoryPlus {

using Self = MaskStoryPictureBookTool;

rt::Ref<PictureBookInteract> Self::GetPage(int32_t position) const {
  return size_t(position) < pictureBookInteracts.size() ? pictureBookInteracts[position] : nullptr;
}

void Self::Turn(rt::Action<> then) {
  rt::Tweens::To<float>([] { return 0.0f; }, {rt::WeakRef(this), &Self::SetPageAngle}, 1, PageTime)
      ->SetEase(rt::Ease::Linear)
      ->SetTarget(this)
      ->OnComplete(std::move(then));
}

void Self::PageChangeShow() {
  if (GetPage(InteractIndex)) return pictureBookMeshRender->GetMaterial()->SetTexture(PageTwoName, bookChunse);
  Turn([this] {
    pictureBookMeshRender->GetSceneObject()->SetActive(false);
    if (PictureAnimator) PictureAnimator->SetEnabled(true);
  });
}

void Self::PageChangeNext(rt::Action<> complete, ObjectAction completeSceneObject) {
  // Two turns at once would tear at one page. The end of the first may have begun the next, which is this one then.
  rt::Tweens::Kill(this, true);
  _pageTurned.Add(std::move(complete));
  _pageShown.Add(std::move(completeSceneObject));
  if (rt::Tweens::IsTweening(this)) return;
  PageChangeShow();
  InteractIndex > 0 ? Turn({rt::WeakRef(this), &Self::EndTurn}) : EndTurn();
}

void Self::EndTurn() {
  auto turned = std::exchange(_pageTurned, {});
  NextPage([shown = std::exchange(_pageShown, {})](rt::Ref<rt::SceneObject> page) mutable { RaiseOnce(shown, page); });
  turned.Raise();
}

void Self::NextPage(ObjectAction CreatSceneobject) {
  if (InteractParentNewSceneobject) {
    if (const auto shown = GetPage(InteractIndex - 1); shown && shown->EndAc) shown->EndAc();
    rt::Destroy(InteractParentNewSceneobject);
  }
  InteractParentNewSceneobject = rt::New<rt::SceneObject>("节点");
  const auto page = GetPage(InteractIndex);
  if (!page) return rt::Log("警告--绘本翻页请求超出上限");
  if (page->NeedLoadAddressable) {
    const auto show = [=, this](rt::Ref<rt::SceneObject> loaded) {
      // A second request may have shown the page meanwhile.
      if (page != GetPage(InteractIndex)) return rt::Destroy(loaded);
      page->Interact = loaded;
      AwakePictureBookInteracts(CreatSceneobject);
    };
    return LoadSceneobject(show, page->NeedLoadAddressableName).Forget();
  }
  if (page->NeedInstantiate) page->Interact = rt::Copy(page->Interact);
  page->Interact->SetActive(true);
  AwakePictureBookInteracts(CreatSceneobject);
}

void Self::AwakePictureBookInteracts(const ObjectAction& CreatSceneobject) {
  const auto page = GetPage(InteractIndex);
  const auto node = InteractParentNewSceneobject->GetTransform();
  const auto toy = page->Interact->GetTransform();
  // A new element was on no canvas before. Its author has placed it on the parent.
  const bool isNewElement = rt::Is<rt::RectTransform>(toy) && !toy->GetParent() && !toy->GetComponent<rt::Canvas>();
  node->SetParent(InteractParent, !isNewElement);
  toy->SetParent(node, !isNewElement);
  // These find the page's own number, and may still choose its picture.
  if (CreatSceneobject) CreatSceneobject(page->Interact);
  if (page->StartAc) page->StartAc();
  if (page->LoadABStartAc) page->LoadABStartAc(page->Interact);
  pictureBookMeshRender->GetMaterial()->SetTexture(PageOneName, page->InteractTexture);
  SetPageAngle(0);
  SetActiveIfAny(PictureWaterEff, false);
  SetActiveIfAny(PictureWaterEff, true);
  ++InteractIndex;
}

rt::Task<> Self::LoadSceneobject(ObjectAction callback, std::string address) {
  const auto loaded =
      co_await ::ZQV::Res::GetOrNewManager(GetStoryId(), GetStoryId())->LoadAsync<rt::SceneObject>(address);
  if (!rt::Ref(this)) co_return;
  if (loaded->GetException()) std::rethrow_exception(loaded->GetException());
  const auto copy = rt::Copy(loaded->GetResult<rt::SceneObject>());
  if (callback) callback(copy);
}

void Self::SetPageAngle(float value) {
  CurpageAngleValue = value;
  pictureBookMeshRender->GetSharedMaterial()->SetFloat(CurpageAngle, value);
}

rt::Ref<PictureBookInteract> Self::GetBookInteract(int32_t index) const {
  for (const auto& page : pictureBookInteracts)
    if (page->index == index) return page;
  return nullptr;
}

void Self::SetIndex() {
  for (int32_t position = 0; const auto& page : pictureBookInteracts) page->index = position++;
}

rt::Vector2 Self::ViewPosToPictureViewPos(rt::Vector2 viewPos) const {
  const rt::Vector3 seenLeft = See(LeftPoint), seenRight = See(RightPoint);
  const rt::Vector3 left = LeftPoint->GetPosition(), right = RightPoint->GetPosition();
  return {(std::min(std::max(viewPos.x, seenLeft.x), seenRight.x) - left.x) / (right.x - left.x),
          (std::min(std::max(viewPos.y, seenLeft.y), seenRight.y) - left.y) / (right.y - left.y)};
}

rt::Vector2 Self::PictureViewPosToViewPos(rt::Vector2 picturePos) const {
  const rt::Vector3 left = See(LeftPoint), right = See(RightPoint);
  return {picturePos.x * (picturePos.x < 0.5f ? left.x + 1 : right.x),
          picturePos.y * (picturePos.y < 0.5f ? left.y + 1 : left.y)};
}

void Self::OnImmediateGui() {
  if (Story::StoryModel::IsDebug() && rt::Gui::Button({0, 0.2f * float(rt::Screen::Get().height), 100, 50}, "下一页"))
    PageChangeNext();
}

RT_CLASS(PictureBookInteract, RT_MARK(rt::Serializable), RT_FIELD(index), RT_FIELD(NeedLoadAddressable),
         RT_FIELD(NeedLoadAddressableName), RT_FIELD(NeedInstantiate), RT_FIELD(InteractTexture), RT_FIELD(Interact));
RT_CLASS(MaskStoryPictureBookTool, RT_BASES(rt::Behaviour), RT_FIELD(pictureCamera), RT_FIELD(pictureBookMeshRender),
         RT_FIELD(PictureWaterEff), RT_FIELD(PictureAnimator), RT_FIELD(bookChunse), RT_FIELD(InteractIndex),
         RT_FIELD(PageTime), RT_FIELD(InteractParent), RT_FIELD(LeftPoint), RT_FIELD(RightPoint),
         RT_FIELD(pictureBookInteracts), RT_FIELD(CurpageAngleValue), RT_FIELD(PageOneName), RT_FIELD(PageTwoName),
         RT_FIELD(CurpageAngle), RT_FIELD(InteractParentNewSceneobject));

}  // namespace Kestrum::Nimbo::StoryPlus
