#pragma once
#include <array>

#include "app-3d/hotfix-core/ui/UIProfile.h"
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
  // Handles the back key for the window that was shown last, of those that pile up and are not hidden, whatever their
  // layers. Returns true when the key was for a window, whether or not it closed.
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
  // A profile's window, from its first show to its end.
  struct Window {
    enum State { Loading, Open, Closing, Left };  // Left: closed, but its object stays
    const Profile profile;
    State state;
    double shownAt = 0;  // in awake time; 0 for a panel of the scene that no call has shown yet
  };
  using WindowRef = std::shared_ptr<Window>;

  WindowRef Find(const Profile& profile) const;
  // The one that is loading or open.
  WindowRef Find(const rt::Type& viewClass) const;
  // In place of what the profile had before.
  WindowRef Add(const Profile& profile, Window::State state);
  void BringToFront(const WindowRef& window);

  // Without `isAsync` it ends at once.
  rt::Task<bool> Show(Profile profile, ResManager manager, rt::CancelToken token, Data data, bool isAsync);
  // Shows a window that is there. False when it has to be loaded.
  bool DoShow(const Profile& profile, const Data& data);
  // Those that pile up. A copy: their mediators may show and close windows.
  std::vector<WindowRef> GetPopUps() const;
  void Open(const WindowRef& window, const rt::Ref<rt::SceneObject>& asset, const Data& data);
  static rt::Ref<WindowView> MakeView(const rt::Ref<rt::SceneObject>& object, const Profile& profile,
                                      const rt::Type& viewClass);
  // The one in front on its layer goes.
  void Replace(const WindowRef& opening);
  void AddMaskLayer(const Profile& profile);
  void Close(const WindowRef& window);
  // Ends the window; with `leavesObject` all but its object.
  void DeleteView(WindowRef window, bool leavesObject = false);
  void ClosePopViewNoMask(const Profile& opening);
  static bool CheckNeedStackUI(const Profile& profile);
  const rt::Ref<rt::Transform>& GetContainer(const Profile& profile) const;

  const rt::Ref<rt::SceneObject> _root;
  const std::string _sceneName;
  rt::Ref<rt::Canvas> _canvas;
  rt::Ref<rt::Camera> _camera;
  rt::Ref<rt::RawImage> _backgroundRT;
  bool _isGuideStatus = false;
  std::array<rt::Ref<rt::Transform>, kLayers> _layerTrans;
  // In the order in which they were last shown, which within a layer is that on the screen.
  std::vector<WindowRef> _windows;
};

}  // namespace Hotfix::Core
