#pragma once
#include "engine/animation/Animator.h"
#include "engine/core/Event.h"
#include "engine/render/Camera.h"
#include "engine/render/MeshRenderer.h"
#include "engine/scene/Behaviour.h"
#include "engine/tween/Tween.h"

namespace Kestrum::Nimbo::StoryPlus {

// A page of a picture book: its picture, and the object that the child plays with on it.
class PictureBookInteract : public rt::Object {
  RT_OBJECT(PictureBookInteract)
  int32_t index = 0;
  bool NeedLoadAddressable = false;  // the object is a copy of the asset with the address below
  std::string NeedLoadAddressableName;
  bool NeedInstantiate = false;  // the object is a copy of `Interact`
  rt::Ref<rt::Texture> InteractTexture;
  rt::Ref<rt::SceneObject> Interact;  // once the page is shown, the object itself
  rt::Action<> StartAc, EndAc;
  rt::Action<rt::Ref<rt::SceneObject>> LoadABStartAc;
};

// A book whose material draws a turning page from an angle between 0 and 1 and two textures. Pages turn forwards only;
// a turn after the last one hides the book and enables the animator.
class MaskStoryPictureBookTool : public rt::Behaviour {
  RT_OBJECT(MaskStoryPictureBookTool)
  using ObjectAction = rt::Action<rt::Ref<rt::SceneObject>>;

  rt::Ref<rt::Camera> pictureCamera;
  rt::Ref<rt::MeshRenderer> pictureBookMeshRender;
  rt::Ref<rt::SceneObject> PictureWaterEff;  // begins anew with every page
  rt::Ref<rt::Animator> PictureAnimator;
  rt::Ref<rt::Texture> bookChunse;  // lies under the turning page
  int32_t InteractIndex = 1;        // the page that is shown next
  float PageTime = 1;
  rt::Ref<rt::Transform> InteractParent, LeftPoint, RightPoint;
  std::vector<rt::Ref<PictureBookInteract>> pictureBookInteracts;
  float CurpageAngleValue = 0;
  // The material's names for the shown page, for the one under it, and for the angle.
  std::string PageOneName = "_MainPage1", PageTwoName = "_MainPage2", CurpageAngle = "_PageAngle";
  rt::Ref<rt::SceneObject> InteractParentNewSceneobject;  // holds the shown page's object

  // Turns to the next page; the very first one is shown at once, and a turn that is under way ends at once. Where that
  // end turns the page by itself, no further turn begins. The second callback gets the page's object.
  void PageChangeNext(rt::Action<> complete = nullptr, ObjectAction completeSceneObject = nullptr);
  void ActiveNextPage(ObjectAction CreatSceneobject = nullptr) { NextPage(std::move(CreatSceneobject)); }
  // Destroys the shown page's object and shows the next page, without a turn.
  void NextPage(ObjectAction CreatSceneobject = nullptr);
  // Puts the texture under the turning page, or begins to close the book.
  void PageChangeShow();
  void AwakePictureBookInteracts(const ObjectAction& CreatSceneobject = nullptr);
  // Gives the callback a copy of the running story's asset.
  rt::Task<> LoadSceneobject(ObjectAction callback, std::string address);
  void SetPageAngle(float value);
  // Returns the first page with that `index`, or none. SetIndex numbers them all.
  rt::Ref<PictureBookInteract> GetBookInteract(int32_t index) const;
  void SetIndex();
  // Clamps the position to where the two corner points are seen, and relates it to their places in the world.
  rt::Vector2 ViewPosToPictureViewPos(rt::Vector2 viewPos) const;
  rt::Vector2 PictureViewPosToViewPos(rt::Vector2 picturePos) const;

 protected:
  void OnImmediateGui() override;

 private:
  rt::Ref<PictureBookInteract> GetPage(int32_t position) const;
  void Turn(rt::Action<> then);
  void EndTurn();
  rt::Vector3 See(const rt::Ref<rt::Transform>& point) const {
    return pictureCamera->WorldToViewportPoint(point->GetPosition());
  }

  // Wait for the end of the present turn.
  rt::Event<> _pageTurned;
  rt::Event<rt::Ref<rt::SceneObject>> _pageShown;
};

}  // namespace Kestrum::Nimbo::StoryPlus
