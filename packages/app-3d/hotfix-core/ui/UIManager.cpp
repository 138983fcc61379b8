/*
 * Opens, stacks, hides and closes windows on the layers found under one UI root. Each window has a
 * record in an ordered list, newest on top, that goes from Loading to Open to Closing and is then
 * dropped, or kept as Left together with its object. Showing first tries to reuse a live window of
 * the same class, and only otherwise loads the asset, copies it and sets up the view. Mediators
 * called on the way may show or close windows themselves, so later steps look at the state again.
 * Comparisons with Open rely on the order of the states.
 */
#include "app-3d/hotfix-core/ui/UIManager.h"

#include "app-3d/hotfix-core/AppCore.h"
#include "app-3d/hotfix-core/mvc/MvcUtil.h"
#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "engine/device/Screen.h"
#include "engine/render/Camera.h"
#include "engine/scene/Layers.h"
#include "engine/scene/content/Copy.h"
#include "engine/tasks/Time.h"
#include "engine/ui/Button.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/HitArea.h"
#include "engine/ui/RawImage.h"
#include "engine/ui/UIImage.h"
#include "engine/ui/events/EventSystem.h"

namespace Hotfix::Core {

RT_CLASS(UIManager);

using rt::Ref;
using ZQV::Log;
using ZQV::Res;

namespace {

std::string NameOf(const UIManager::Profile& profile) { return std::string(profile->viewClass->GetFullName()); }
// The view refers to its mediator weakly, so this gives null without a view and also once the
// mediator is gone.
Ref<ViewMediator> MediatorOf(const UIManager::Profile& profile) {
  return profile->view ? profile->view->mediator.Lock() : nullptr;
}
// Asks for the object's own flag, not for that of its parents; IsShowing asks for the whole
// hierarchy.
bool IsActive(const UIManager::Profile& profile) { return profile->uiObj && profile->uiObj->GetActiveSelf(); }

// So many seconds after a window was shown, a tap was still meant for what it covers.
constexpr double kSecondTap = 0.4;

}  // namespace

UIManager::UIManager(const Ref<rt::SceneObject>& uiRoot, std::string sceneName)
    : _root(uiRoot), _sceneName(std::move(sceneName)) {
  _root->SetName("UI_Root");
  _canvas = _root->GetComponent<rt::Canvas>();
  _camera = _root->GetComponentInChildren<rt::Camera>(true);
  if (auto background = _root->GetTransform()->Find("Background_RT"))
    _backgroundRT = background->GetComponent<rt::RawImage>();
  // The children of Container must be named like the values of ViewLayer. A missing layer is
  // logged and its entry stays null, which AddMaskLayer and GetLayerTransform allow for.
  for (size_t layer = 0; layer < kLayers; ++layer) {
    std::string name = rt::EnumName(ViewLayer(layer));
    _layerTrans[layer] = _root->GetTransform()->Find("Container/" + name);
    if (!_layerTrans[layer]) Log::Error("Can not find view layer: " + name);
  }
  // A drag starts after about a tenth of an inch, whatever the screen: at 160 dpi that is 16
  // pixels.
  if (auto events = rt::EventSystem::GetCurrent())
    events->pixelDragThreshold = int(std::ceil(rt::Screen::Get().dpi / 10));
  // An event system at the top of the scene wins over the root's own, so that two don't handle the
  // same input.
  if (rt::SceneObject::Find("/EventSystem")) {
    if (auto own = _root->GetTransform()->Find("EventSystem")) own->GetSceneObject()->DestroyImmediate();
  }
}

bool UIManager::Show(const Profile& profile, Data data) { return Show(profile, AppCore::GetRes(), std::move(data)); }
// With isAsync false the coroutine never gets to its co_await, so GetResult has nothing to wait
// for.
bool UIManager::Show(Profile profile, const ResManager& manager, Data data) {
  return Show(std::move(profile), manager, {}, std::move(data), false).GetResult();
}
rt::Task<bool> UIManager::ShowAsync(Profile profile, Data data) {
  return ShowAsync(std::move(profile), AppCore::GetRes(), {}, std::move(data));
}
rt::Task<bool> UIManager::ShowAsync(Profile profile, rt::CancelToken token, Data data) {
  return ShowAsync(std::move(profile), AppCore::GetRes(), std::move(token), std::move(data));
}
rt::Task<bool> UIManager::ShowAsync(Profile profile, ResManager manager, Data data) {
  return ShowAsync(std::move(profile), std::move(manager), {}, std::move(data));
}
rt::Task<bool> UIManager::ShowAsync(Profile profile, ResManager manager, rt::CancelToken token, Data data) {
  // The overloads without a token pass an empty one. It is replaced by the app's token, so that
  // such a load can still be cancelled.
  if (!token.CanBeCancelled()) token = AppCore::GetToken();
  return Show(std::move(profile), std::move(manager), std::move(token), std::move(data), true);
}

// All public overloads end here. A missing view class throws, a refusal gives false, and true
// means that a window was shown.
rt::Task<bool> UIManager::Show(Profile profile, ResManager manager, rt::CancelToken token, Data data, bool isAsync) {
  if (!profile->viewClass) throw rt::ArgumentNullException("viewClass");
  // While a mediator hears of its window's end, that is not shown again.
  if (const WindowRef last = Find(profile); last && last->state == Window::Closing) co_return false;
  // Reuse comes before the check of the status, so only loading is refused once the app is being
  // disposed of.
  if (DoShow(profile, data)) co_return true;
  if (AppCore::GetStatus() >= HotfixStatus::Disposing) {
    Log::Error("热更程序集已卸载");
    co_return false;
  }
  Log::Info((isAsync ? "异步加载UI: " : "同步加载UI: ") + profile->assetName);
  // DoShow has declined although the class has a live record, as happens while its asset is
  // loading. A second request during the load gets false and the first goes on.
  if (Find(*profile->viewClass)) {
    Log::Info("已经加载了界面了" + NameOf(profile));
    co_return false;
  }
  // The record is added before the load so that other calls can see it meanwhile: a repeated show
  // is refused and Close can end it early.
  const WindowRef window = Add(profile, Window::Loading);
  try {
    const auto policy = Res::ReleasePolicy::OnSceneChange;
    const Ref<Res::IRes> loaded = isAsync
                                      ? co_await manager->LoadAsync<rt::SceneObject>(profile->assetName, token, policy)
                                      : manager->Load<rt::SceneObject>(profile->assetName, policy);
    // Close may have run during the co_await. The state tells, and the asset is then not opened.
    if (window->state != Window::Loading)
      Log::Info("界面已经被提前关闭了: " + NameOf(profile));
    else if (!loaded || !loaded->IsLoaded())
      Log::Error("Load UI Prefab failed: " + profile->assetName);
    else if (!token.IsCancelled())
      Open(window, loaded->GetResult<rt::SceneObject>(), data);
  } catch (...) {
    // Half a window would stay without its mask and its mediator's calls.
    if (window->state <= Window::Open) DeleteView(window);
    throw;
  }
  // Still Loading means that the load failed or was cancelled. The record has to go, or the check
  // by class above would refuse later attempts.
  if (window->state == Window::Loading) DeleteView(window);
  // The mediator may have closed the window while it was opening, so the state decides the result.
  co_return window->state == Window::Open;
}

// Compares profiles by identity and returns a record in whatever state, closing or left ones too.
UIManager::WindowRef UIManager::Find(const Profile& profile) const {
  const auto found = std::ranges::find(_windows, profile, &Window::profile);
  return found == _windows.end() ? nullptr : *found;
}
// Looks for live windows only. A window that was closed but kept its object is passed over, so
// showing it loads it anew.
UIManager::WindowRef UIManager::Find(const rt::Type& viewClass) const {
  const auto found = std::ranges::find_if(_windows, [&](const WindowRef& each) {
    return each->profile->viewClass == &viewClass && each->state <= Window::Open;
  });
  return found == _windows.end() ? nullptr : *found;
}
// Keeps one record for each profile: an earlier one, such as that of a closed window whose object
// was left, is dropped first. The new record goes to the end, which is the top.
UIManager::WindowRef UIManager::Add(const Profile& profile, Window::State state) {
  std::erase(_windows, Find(profile));
  profile->Forget();
  return _windows.emplace_back(std::make_shared<Window>(profile, state));
}
// Keeps the list in step with the drawing order. The mask moves before the window and so ends up
// right beneath it: mask A, A, mask B, B becomes mask B, B, mask A, A. The argument must not refer
// to an element of the list, since erasing shifts those.
void UIManager::BringToFront(const WindowRef& window) {
  std::erase(_windows, window);
  _windows.push_back(window);
  window->shownAt = rt::Time::GetAwakeTime();
  for (const auto& object : {window->profile->maskObj, window->profile->uiObj})
    if (object) object->GetTransform()->SetAsLastSibling();
}

// Shows a window that already exists; false tells Show to load one. Pop-ups may have been closed
// or hidden by then in either case.
bool UIManager::DoShow(const Profile& profile, const Data& data) {
  // A window whose object went with something else is over, and is loaded again.
  if (const WindowRef last = Find(*profile->viewClass); last && last->state == Window::Open && !last->profile->uiObj)
    DeleteView(last);
  if (profile->uiMaskType != UIMaskType::None) ClosePopViewNoMask(profile);
  Log::Info("Show UI: " + NameOf(profile) + " " + profile->assetName);
  const bool isNew = !CheckNeedStackUI(profile) || !Find(*profile->viewClass);
  if (isNew && profile->schema.attachLayer == ViewLayer::WindowLayer) {
    // They come back when they are shown again.
    for (const WindowRef& other : GetPopUps()) {
      // Hiding leaves the record Open, which is how a later show finds the window by its class.
      if (other->state == Window::Open && !other->profile->IsAniCloseing) Hide(other->profile);
    }
  }

  // Another profile may have the one window of the class.
  const WindowRef window = Find(*profile->viewClass);
  if (!window) return false;
  BringToFront(window);
  // The record's profile is used from here on, as it may differ from the one passed in.
  const Profile shown = window->profile;
  // A window that is still loading has a record but no object. It has been moved to the front, yet
  // counts as not shown.
  if (!shown->uiObj) return false;
  // Must be read before the object is activated, as it decides below whether the mask has to be
  // brought back.
  const bool wasActive = shown->uiObj->GetActiveSelf();
  shown->uiObj->SetActive(true);
  // Set before OnShowed, where mediators read it.
  if (shown->view) shown->view->data = data;
  if (Ref<ViewMediator> mediator = MediatorOf(shown)) rt::Guarded([&] { mediator->OnShowed(); });
  // Its mediator may have closed or hidden it.
  if (IsActive(shown) && (!wasActive || shown->uiObj->GetName() == "UI_Win_Guide")) AddMaskLayer(shown);
  return true;
}
// Returns a copy, so callers can close windows while they go through it. Hidden and left windows
// are included; the callers sort those out.
std::vector<UIManager::WindowRef> UIManager::GetPopUps() const {
  std::vector<WindowRef> popUps;
  std::ranges::copy_if(_windows, std::back_inserter(popUps), [](const WindowRef& each) {
    return each->shownAt > 0 && each->profile->schema.attachLayer == ViewLayer::PopupLayer &&
           CheckNeedStackUI(each->profile);
  });
  return popUps;
}
// Decides which windows take part in stacking: those attached as HeapUp, except one that is left
// out by its asset name.
bool UIManager::CheckNeedStackUI(const Profile& profile) {
  return profile->schema.attachMode == UIAttachMode::HeapUp && profile->assetName != "UI_Win_Finger";
}
// Clears away visible pop-ups that allow it before another window opens. Windows of the opening
// class stay, and neither guide status nor the text tip closes anything.
void UIManager::ClosePopViewNoMask(const Profile& opening) {
  if (_isGuideStatus) return;
  if (opening->schema.attachLayer == ViewLayer::PopupLayer && opening->assetName == "UI_Pop_TextTip") return;
  for (const WindowRef& other : GetPopUps()) {
    if (other->profile->IsClosePopView && IsActive(other->profile) && other->profile->viewClass != opening->viewClass)
      Close(other);
  }
}

// Expects a record in state Loading. View, data and state are set before the first mediator call,
// so code called from there already finds an open window.
void UIManager::Open(const WindowRef& window, const Ref<rt::SceneObject>& asset, const Data& data) {
  const Profile& profile = window->profile;
  const Ref<WindowView> view = MakeView(rt::Copy(asset, GetContainer(profile)), profile, *profile->viewClass);
  profile->view = view;
  view->data = data;
  window->state = Window::Open;
  BringToFront(window);
  // From here on mediators are called, and each may close the window.
  auto isOpen = [&] { return window->state == Window::Open; };
  // The old window goes before Setup, so its mediator is removed before the new one is made.
  if (profile->schema.attachMode == UIAttachMode::Replace) Replace(window);
  if (isOpen()) view->Setup();
  const Ref<ViewMediator> mediator = view->mediator.Lock();
  if (mediator && isOpen()) rt::Guarded([&] { mediator->OnShowed(); });
  // A mediator that has hidden its window in OnShowed gets no mask over an empty place.
  if (isOpen() && IsActive(profile)) AddMaskLayer(profile);
  if (mediator && isOpen()) rt::Guarded([&] { mediator->OnInitCompleted(); });
}
// The profile may be null, as BindUI allows; the view is then bound to the object without being
// noted anywhere.
Ref<WindowView> UIManager::MakeView(const Ref<rt::SceneObject>& object, const Profile& profile,
                                    const rt::Type& viewClass) {
  auto view = rt::Cast<WindowView>(viewClass.Make());
  view->Bind(object);
  if (profile) {
    profile->uiObj = object;
    profile->binder = view->binder;
  }
  return view;
}
// Turns an object that is already in the scene into a window, without loading. Add has to come
// before MakeView because it makes the profile forget what MakeView then fills in. BringToFront is
// not called, so shownAt, which GetPopUps and CloseTopView ask for, is not set here.
void UIManager::BindUI(const Ref<rt::Transform>& transform, const rt::Type& viewClass, const Profile& profile) {
  if (profile) profile->viewClass = &viewClass;
  if (Ref<UIManager> ui = profile ? AppCore::GetUI() : nullptr) ui->Add(profile, Window::Open);
  Ref<WindowView> view = MakeView(transform->GetSceneObject(), profile, viewClass);
  if (profile) profile->view = view;
  view->Setup();
  if (Ref<ViewMediator> mediator = view->mediator.Lock()) mediator->OnShowed();
}

const Ref<rt::Transform>& UIManager::GetContainer(const Profile& profile) const {
  return _layerTrans[size_t(profile->schema.attachLayer)];
}
// Removes just the topmost other window of the same layer that has an object: with A and B below
// the opening C, B goes and A stays.
void UIManager::Replace(const WindowRef& opening) {
  const auto top = std::find_if(_windows.rbegin(), _windows.rend(), [&](const WindowRef& each) {
    return each != opening && each->state != Window::Closing && each->profile->uiObj &&
           each->profile->schema.attachLayer == opening->profile->schema.attachLayer;
  });
  if (top != _windows.rend()) DeleteView(*top);
}
void UIManager::AddMaskLayer(const Profile& profile) {
  if (profile->uiMaskType == UIMaskType::None) return;
  // A mask is made once for each opening; after a Hide it only has to be switched on again.
  if (profile->maskObj) return profile->maskObj->SetActive(true);
  const Ref<rt::Transform>& container = GetContainer(profile);
  if (!container) return;

  auto mask = rt::New<rt::SceneObject>(std::string(profile->viewClass->GetName()) + "_Mask");
  auto rect = mask->AddComponent<rt::RectTransform>();
  mask->SetLayer(rt::Layers::GetNumber("UI"));
  rect->SetParent(container, false);
  rect->SetLocalScale(rt::Vector3::One());
  // Taking the window's own index pushes the window up by one: a window at 4 moves to 5 and the
  // mask lies at 4, just behind it.
  rect->SetSiblingIndex(profile->binder->GetTransform()->GetSiblingIndex());
  rect->SetAnchors({0, 0}, {1, 1});
  rect->SetAnchoredPosition({0, 0});
  // The anchors stretch the mask over its container and this adds to that size: 1920 by 1080
  // becomes 2000 by 1160, so the edges are covered too.
  rect->SetSizeDelta({80, 80});

  UIMaskType type = profile->uiMaskType;
  if (type == UIMaskType::GrayModal || type == UIMaskType::GrayShut) {
    mask->AddComponent<rt::UIImage>()->SetColor({0, 0, 0, 0.823f});
  } else {
    // The transparent kinds draw nothing, but still need something that catches taps meant for
    // what lies behind.
    mask->AddComponent<rt::HitArea>();
  }
  if (type == UIMaskType::GrayShut || type == UIMaskType::TransparentShut) {
    // Weak references keep the button from holding the manager or the profile alive. The window is
    // looked up at the time of the tap, when it may be gone.
    mask->AddComponent<rt::Button>()->onClick->AddListener([self = rt::WeakRef(this), shown = rt::WeakRef(profile)] {
      const Ref<UIManager> manager = self.Lock();
      const WindowRef window = manager ? manager->Find(shown.Lock()) : nullptr;
      // For a window shown at 10.0 seconds a tap at 10.3 is ignored, and one at 10.5 closes it.
      if (window && rt::Time::GetAwakeTime() - window->shownAt >= kSecondTap) manager->Close(window);
    });
  }
  profile->maskObj = mask;
  // A game may destroy the window's object itself. Nothing below could be touched any more.
  profile->binder->OnViewDestroy.Add([left = rt::WeakRef(mask)] { rt::Destroy(left.Lock()); });
}

// Touches neither the state nor the list, so the window still counts as open and DoShow can bring
// it back without loading.
void UIManager::Hide(Profile profile) {
  // The mask goes first: the window's mediator may show it again.
  if (profile->maskObj) profile->maskObj->SetActive(false);
  if (profile->uiObj) profile->uiObj->SetActive(false);
}
void UIManager::Close(Profile profile) {
  if (!profile) return;
  // The window of another scene is closed all the same.
  const WindowRef window = Find(profile);
  // A profile without a record here gets a temporary one, so that it goes through the same steps;
  // there is then nothing to erase from the list.
  Close(window ? window : std::make_shared<Window>(profile, Window::Open));
}
void UIManager::Close(const WindowRef& window) {
  // Ends the recursion when a mediator closes its window again while that is already closing.
  if (window->state > Window::Open) return;
  const Profile& profile = window->profile;
  if (profile->uiObj) Log::Info("Close UI " + profile->assetName);
  const UICloseMode mode = profile->schema.closeMode;
  // Move and Recycle keep the object, but only if there is one: a window that is still loading is
  // dropped entirely.
  DeleteView(window, profile->uiObj && (mode == UICloseMode::Move || mode == UICloseMode::Recycle));
}
// The record is taken by value because it must outlive its removal from the list; the profile
// below is a reference into it. The extra reference to the manager keeps that alive while
// mediators run.
void UIManager::DeleteView(WindowRef window, bool leavesObject) {
  const Ref<UIManager> self(this);
  const Profile& profile = window->profile;
  window->state = Window::Closing;
  rt::Destroy(std::exchange(profile->maskObj, nullptr));
  if (profile->uiObj) {
    // Comes before the object is destroyed, so that the view can still be prepared with its object
    // in place.
    rt::Guarded([&] { MvcUtil::PrepareDestoryViewObject(profile->view); });
    if (!leavesObject) {
      rt::Destroy(profile->uiObj);
      Log::Info("销毁界面:" + profile->assetName);
    }
  }
  if (profile->view) {
    rt::Guarded([&] { MvcUtil::RemoveViewMediator(profile->view); });
    profile->view->mediator = nullptr;
  }
  if (leavesObject) {
    // The record stays listed with its object until Add replaces it at the next show of the
    // profile.
    window->state = Window::Left;
    return;
  }
  profile->Forget();
  std::erase(_windows, window);
}
// Closes layer by layer in the order of ViewLayer. The copy is needed because Close changes the
// list.
void UIManager::CloseAll() {
  // Their mediators may show others meanwhile, which stay.
  const std::vector all = _windows;
  for (size_t layer = 0; layer < kLayers; ++layer) {
    for (const WindowRef& each : all) {
      if (each->profile->schema.attachLayer == ViewLayer(layer)) Close(each);
    }
  }
}
// Returns true when the key has been used up, even if no window was closed, and false when the
// caller may still act on it.
bool UIManager::CloseTopView() {
  // The key is for what the child sees. A window that is still being loaded counts.
  const auto found = std::find_if(_windows.rbegin(), _windows.rend(), [](const WindowRef& each) {
    return CheckNeedStackUI(each->profile) &&
           (each->state == Window::Loading ||
            (each->state == Window::Open && each->shownAt > 0 && IsActive(each->profile)));
  });
  if (found == _windows.rend()) return false;
  const WindowRef window = *found;
  const Profile& top = window->profile;
  // A window that can't be left this way swallows the key and its binder is not asked. Otherwise
  // the binder may handle the key itself by returning true.
  if (!top->CanAndroidBack || (top->binder && top->binder->OnKeyboardBack())) return true;
  // Those of the kind Full are left by their own buttons.
  ViewLayer layer = top->schema.attachLayer;
  if (layer != ViewLayer::WindowLayer && layer != ViewLayer::PopupLayer && layer != ViewLayer::ToastLayer) return false;
  Close(window);
  return true;
}

// An object alone is not enough: the window also needs a mediator known to the facade, or a
// binder.
bool UIManager::Exists(const Profile& profile) const {
  if (!profile || !profile->uiObj) return false;
  return Exists(MediatorOf(profile)) || profile->binder;
}
bool UIManager::Exists(const Ref<ViewMediator>& mediator) const {
  return mediator && !rt::IsBlank(mediator->GetName()) && AppCore::GetFacade() &&
         AppCore::GetFacade()->HasMediator(mediator->GetName());
}
bool UIManager::IsShowing(const Profile& profile) const {
  return Exists(profile) && profile->uiObj->GetActiveInHierarchy();
}
// Also true while the window is loading, but not once it is closing or only its object is left.
bool UIManager::HasViewInCaches(const Profile& profile) const {
  const WindowRef window = Find(profile);
  return window && window->state <= Window::Open;
}
// Falls back to the root for a layer that the constructor did not find. The caller gets a plain
// pointer and doesn't own the transform.
rt::RectTransform* UIManager::GetLayerTransform(ViewLayer layer) const {
  const Ref<rt::Transform>& container = _layerTrans[size_t(layer)];
  return (container ? container : _root->GetTransform())->AsRect();
}

}  // namespace Hotfix::Core
