#pragma once
#include <array>

#include "app-3d/hotfix-core/ui/UIProfile.h"
#include "engine/core/OrderedMap.h"
#include "services/zqv/res/Res.h"

namespace rt {
class Camera;
class Canvas;
class RawImage;
class RectTransform;
}  // namespace rt

namespace Hotfix::Core {

// The windows of one scene, in layers below a UI root.
//
//   auto shop = rt::New<UIProfile>("shop.template", UISchema::Normal, ShopView::StaticType(), UIMaskType::GrayShut);
//   AppCore::GetUI()->Show(shop, {7, "pear"});   ...   AppCore::GetUI()->Close(shop);
class UIManager : public rt::Object {
  RT_OBJECT(UIManager)
 public:
  using Profile = rt::Ref<UIProfile>;
  using Data = std::vector<rt::Box>;
  using ResManager = rt::Ref<ZQV::Res::IResourceManager>;

  UIManager(const rt::Ref<rt::SceneObject>& uiRoot, std::string sceneName);

  const rt::Ref<rt::SceneObject>& GetUIRoot() const { return _root; }
  const std::string& GetSceneName() const { return _sceneName; }
  const rt::Ref<rt::Canvas>& GetUICanvas() const { return _canvas; }
  const rt::Ref<rt::Camera>& GetUICamera() const { return _camera; }
  // The picture behind everything.
  const rt::Ref<rt::RawImage>& GetBackgroundRT() const { return _backgroundRT; }

  // While a guide leads the child, no window closes pop-ups.
  void SetGuideStatus(bool isGuide) { _isGuideStatus = isGuide; }

  // Whether the window is there now. Its template is loaded with the running game's own manager unless another is
  // given. A profile without a class is an ArgumentNullException.
  bool Show(const Profile& profile, Data data = {});
  bool Show(Profile profile, const ResManager& manager, Data data);
  rt::Task<bool> ShowAsync(Profile profile, Data data = {});
  rt::Task<bool> ShowAsync(Profile profile, rt::CancelToken token, Data data);
  rt::Task<bool> ShowAsync(Profile profile, ResManager manager, Data data);
  // Without a token, the running game's.
  rt::Task<bool> ShowAsync(Profile profile, ResManager manager, rt::CancelToken token, Data data);

  // Switches it off. Showing it again is quick.
  void Hide(Profile profile);
  void Close(Profile profile);
  void CloseAll();
  // Handles the back key for the top window that is not hidden. Returns true when the key was for a window, whether or
  // not it closed.
  bool CloseTopView();

  bool Exists(const Profile& profile) const;
  bool Exists(const rt::Ref<ViewMediator>& mediator) const;
  bool IsExit(const Profile& profile) const { return Exists(profile); }
  bool IsExit(const rt::Ref<ViewMediator>& mediator) const { return Exists(mediator); }
  bool IsShowing(const Profile& profile) const;
  bool HasViewInCaches(const Profile& profile) const;
  // The UI root's when the layer has none of its own.
  rt::RectTransform* GetLayerTransform(ViewLayer layer) const;

  // Makes a window of an object that is in the scene already.
  static void BindUI(const rt::Ref<rt::Transform>& transform, const rt::Type& viewClass, const Profile& profile);

 private:
  static constexpr size_t kLayers = 8;
  using Profiles = std::vector<Profile>;
  struct Cached {
    Profile profile;
    uint64_t load = 0;  // the number of the load that brings its window
  };

  bool CanShow(const Profile& profile) const;
  bool DoShow(const Profile& profile, const Data& data);
  void HidePopUps();
  // Reserves the view class and gives the number of the load, or 0 when the template must not be loaded.
  uint64_t PrepareLoad(const Profile& profile, const char* what);
  bool OnLoadViewAsset(const rt::Ref<ZQV::Res::IRes>& loaded, const Profile& profile, uint64_t load, Data data);
  bool IsCurrent(const Profile& profile, uint64_t load) const;
  // Takes it out of the stack, and frees its view class unless another profile has that.
  void Release(const Profile& profile);
  static rt::Ref<WindowView> MakeView(const rt::Ref<rt::SceneObject>& object, const Profile& profile,
                                      const rt::Type& viewClass);
  void SetUp(const Profile& profile, const rt::Ref<WindowView>& view);
  void AddView(const Profile& profile);
  void AddMaskLayer(const Profile& profile);
  // Ends the window; with `leavesObject` all but its object.
  void DeleteView(Profile profile, bool leavesObject = false);
  void ClosePopViewNoMask(const Profile& opening);
  static bool CheckNeedStackUI(const Profile& profile);
  const rt::Ref<rt::Transform>& GetContainer(const Profile& profile) const;
  Profiles& GetLayer(const Profile& profile) { return _layerStack[size_t(profile->schema.attachLayer)]; }

  const rt::Ref<rt::SceneObject> _root;
  const std::string _sceneName;
  rt::Ref<rt::Canvas> _canvas;
  rt::Ref<rt::Camera> _camera;
  rt::Ref<rt::RawImage> _backgroundRT;
  bool _isGuideStatus = false;
  Profiles _viewStack;
  rt::OrderedMap<const rt::Type*, Cached> _viewCaches;  // also those being loaded
  uint64_t _lastLoad = 0;
  // Their mediators are hearing of their end. Until that is over they are neither closed again nor shown.
  Profiles _closing;
  std::array<rt::Ref<rt::Transform>, kLayers> _layerTrans;
  std::array<Profiles, kLayers> _layerStack;
};

}  // namespace Hotfix::Core
