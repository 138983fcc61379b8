#include "app-3d/hotfix-core/ui/UIManager.h"

#include "app-3d/hotfix-core/AppCore.h"
#include "app-3d/hotfix-core/mvc/MvcUtil.h"
#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "engine/device/Screen.h"
#include "engine/render/Camera.h"
#include "engine/scene/Layers.h"
#include "engine/scene/content/Copy.h"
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
Ref<ViewMediator> MediatorOf(const UIManager::Profile& profile) {
  return profile->view ? profile->view->mediator.Lock() : nullptr;
}
bool IsActive(const UIManager::Profile& profile) { return profile->uiObj && profile->uiObj->GetActiveSelf(); }
void Remove(std::vector<UIManager::Profile>& profiles, const UIManager::Profile& profile) {
  auto found = std::ranges::find(profiles, profile);
  if (found != profiles.end()) profiles.erase(found);
}

}  // namespace

UIManager::UIManager(const Ref<rt::SceneObject>& uiRoot, std::string sceneName)
    : _root(uiRoot), _sceneName(std::move(sceneName)) {
  _root->SetName("UI_Root");
  _canvas = _root->GetComponent<rt::Canvas>();
  _camera = _root->GetComponentInChildren<rt::Camera>(true);
  if (auto background = _root->GetTransform()->Find("Background_RT"))
    _backgroundRT = background->GetComponent<rt::RawImage>();
  for (size_t layer = 0; layer < kLayers; ++layer) {
    std::string name = rt::EnumName(ViewLayer(layer));
    _layerTrans[layer] = _root->GetTransform()->Find("Container/" + name);
    if (!_layerTrans[layer]) Log::Error("Can not find view layer: " + name);
  }
  if (auto events = rt::EventSystem::GetCurrent())
    events->pixelDragThreshold = int(std::ceil(rt::Screen::Get().dpi / 10));
  if (rt::SceneObject::Find("/EventSystem")) {
    if (auto own = _root->GetTransform()->Find("EventSystem")) own->GetSceneObject()->DestroyImmediate();
  }
}

bool UIManager::Show(const Profile& profile, Data data) { return Show(profile, AppCore::GetRes(), std::move(data)); }
bool UIManager::Show(Profile profile, const ResManager& manager, Data data) {
  if (!CanShow(profile)) return false;
  if (DoShow(profile, data)) return true;
  const uint64_t load = PrepareLoad(profile, "同步加载UI: ");
  if (!load) return false;
  return OnLoadViewAsset(manager->Load<rt::SceneObject>(profile->assetName, Res::ReleasePolicy::OnSceneChange), profile,
                         load, std::move(data));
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
  if (!CanShow(profile)) co_return false;
  if (DoShow(profile, data)) co_return true;
  const uint64_t load = PrepareLoad(profile, "异步加载UI: ");
  if (!load) co_return false;
  if (!token.CanBeCancelled()) token = AppCore::GetToken();
  auto loading = manager->LoadAsync<rt::SceneObject>(profile->assetName, token, Res::ReleasePolicy::OnSceneChange);
  co_await loading.End();
  const bool isCancelled = token.IsCancelled() || loading.GetStatus() == rt::TaskStatus::Cancelled;
  if (isCancelled && IsCurrent(profile, load)) Release(profile);
  const Ref<Res::IRes> loaded = loading.GetResult();
  co_return !isCancelled && OnLoadViewAsset(loaded, profile, load, data);
}

bool UIManager::CanShow(const Profile& profile) const {
  if (!profile->viewClass) throw rt::ArgumentNullException("viewClass");
  return !std::ranges::count(_closing, profile);
}
bool UIManager::DoShow(const Profile& profile, const Data& data) {
  // A window whose object went with something else is over, and is loaded again.
  if (auto last = _viewCaches.find(profile->viewClass); last != _viewCaches.end()) {
    if (const Profile& held = last->second.profile; held->view && !held->uiObj) DeleteView(held);
  }
  if (!_isGuideStatus && profile->uiMaskType != UIMaskType::None) ClosePopViewNoMask(profile);
  Log::Info("Show UI: " + NameOf(profile) + " " + profile->assetName);
  if (!std::ranges::count(_viewStack, profile) && profile->schema.attachLayer == ViewLayer::WindowLayer) HidePopUps();

  // Another profile may have the one window of the class.
  auto cached = _viewCaches.find(profile->viewClass);
  const Profile shown = cached == _viewCaches.end() ? profile : cached->second.profile;
  if (!std::ranges::count(_viewStack, shown) && CheckNeedStackUI(shown)) _viewStack.push_back(shown);
  if (cached == _viewCaches.end() || !shown->uiObj) return false;

  const Ref<rt::SceneObject> object = shown->uiObj;
  bool wasActive = object->GetActiveSelf();
  if (shown->maskObj) shown->maskObj->GetTransform()->SetAsLastSibling();
  object->GetTransform()->SetAsLastSibling();
  object->SetActive(true);
  if (shown->view) shown->view->data = data;
  if (Ref<ViewMediator> mediator = MediatorOf(shown)) rt::Guarded([&] { mediator->OnShowed(); });
  if (!IsActive(shown)) return true;  // its mediator has closed or hidden it
  if (!wasActive || shown->uiObj->GetName() == "UI_Win_Guide") AddMaskLayer(shown);
  shown->uiObj->GetTransform()->SetAsLastSibling();
  return true;
}
void UIManager::HidePopUps() {
  // Their mediators may show and close windows.
  for (const Profile& other : Profiles(_viewStack.rbegin(), _viewStack.rend())) {
    if (other->schema.attachLayer == ViewLayer::PopupLayer && other->binder && !other->IsAniCloseing) Hide(other);
  }
}
bool UIManager::CheckNeedStackUI(const Profile& profile) {
  return profile->schema.attachMode == UIAttachMode::HeapUp && profile->assetName != "UI_Win_Finger";
}
void UIManager::ClosePopViewNoMask(const Profile& opening) {
  if (_isGuideStatus) return;
  if (opening->schema.attachLayer == ViewLayer::PopupLayer && opening->assetName == "UI_Pop_TextTip") return;
  for (const Profile& other : Profiles(_viewStack)) {
    if (IsActive(other) && other->schema.attachLayer == ViewLayer::PopupLayer && other->IsClosePopView) Close(other);
  }
}

uint64_t UIManager::PrepareLoad(const Profile& profile, const char* what) {
  if (AppCore::GetStatus() >= HotfixStatus::Disposing) {
    Log::Error("热更程序集已卸载");
    return 0;
  }
  Log::Info(what + profile->assetName);
  if (!_viewCaches.insert(profile->viewClass, {profile, ++_lastLoad})) {
    Log::Info("已经加载了界面了" + NameOf(profile));
    return 0;
  }
  return _lastLoad;
}
bool UIManager::IsCurrent(const Profile& profile, uint64_t load) const {
  auto cached = _viewCaches.find(profile->viewClass);
  return cached != _viewCaches.end() && cached->second.load == load;
}
void UIManager::Release(const Profile& profile) {
  Remove(_viewStack, profile);
  if (HasViewInCaches(profile)) _viewCaches.erase(profile->viewClass);
}
bool UIManager::OnLoadViewAsset(const Ref<Res::IRes>& loaded, const Profile& profile, uint64_t load, Data data) {
  if (!loaded || !loaded->IsLoaded()) {
    Log::Error("Load UI Prefab failed: " + profile->assetName);
    return false;
  }
  if (!IsCurrent(profile, load)) {
    Log::Info("界面已经被提前关闭了: " + NameOf(profile));
    return false;
  }
  Ref<rt::SceneObject> object = rt::Copy(loaded->GetResult<rt::SceneObject>(), GetContainer(profile));
  Ref<WindowView> view = MakeView(object, profile, *profile->viewClass);
  profile->view = view;
  view->data = std::move(data);
  // From here on mediators are called, and each may close the window.
  auto isOpen = [&] { return profile->view == view; };
  AddView(profile);
  if (!isOpen()) return false;
  SetUp(profile, view);
  Ref<ViewMediator> mediator = view->mediator.Lock();
  if (mediator && isOpen()) rt::Guarded([&] { mediator->OnShowed(); });
  if (isOpen() && IsActive(profile)) {
    AddMaskLayer(profile);
    profile->uiObj->GetTransform()->SetAsLastSibling();
  }
  if (mediator && isOpen()) mediator->OnInitCompleted();
  return true;
}
void UIManager::SetUp(const Profile& profile, const Ref<WindowView>& view) {
  try {
    view->Setup();
  } catch (...) {
    // Half a window would stay without its mask and its mediator's calls.
    if (profile->view == view) DeleteView(profile);
    throw;
  }
}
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
void UIManager::BindUI(const Ref<rt::Transform>& transform, const rt::Type& viewClass, const Profile& profile) {
  if (profile) profile->viewClass = &viewClass;
  Ref<WindowView> view = MakeView(transform->GetSceneObject(), profile, viewClass);
  if (profile) profile->view = view;
  if (Ref<UIManager> ui = profile ? AppCore::GetUI() : nullptr) {
    if (ui->GetContainer(profile)) ui->GetLayer(profile).push_back(profile);
    ui->_viewCaches[&viewClass] = {profile};
  }
  view->Setup();
  if (Ref<ViewMediator> mediator = view->mediator.Lock()) mediator->OnShowed();
}

const Ref<rt::Transform>& UIManager::GetContainer(const Profile& profile) const {
  return _layerTrans[size_t(profile->schema.attachLayer)];
}
void UIManager::AddView(const Profile& profile) {
  Profiles& layer = GetLayer(profile);
  const Profile top = layer.empty() ? nullptr : layer.back();
  if (GetContainer(profile)) layer.push_back(profile);
  if (profile->schema.attachMode == UIAttachMode::Replace && top && top != profile && top->uiObj) DeleteView(top);
}
void UIManager::AddMaskLayer(const Profile& profile) {
  if (profile->uiMaskType == UIMaskType::None) return;
  if (profile->maskObj) return profile->maskObj->SetActive(true);
  const Ref<rt::Transform>& container = GetContainer(profile);
  if (!container) return;

  auto mask = rt::New<rt::SceneObject>(std::string(profile->viewClass->GetName()) + "_Mask");
  auto rect = mask->AddComponent<rt::RectTransform>();
  mask->SetLayer(rt::Layers::GetNumber("UI"));
  rect->SetParent(container, false);
  rect->SetLocalScale(rt::Vector3::One());
  rect->SetSiblingIndex(profile->binder->GetTransform()->GetSiblingIndex());
  rect->SetAnchors({0, 0}, {1, 1});
  rect->SetAnchoredPosition({0, 0});
  rect->SetSizeDelta({80, 80});

  UIMaskType type = profile->uiMaskType;
  if (type == UIMaskType::GrayModal || type == UIMaskType::GrayShut) {
    mask->AddComponent<rt::UIImage>()->SetColor({0, 0, 0, 0.823f});
  } else {
    mask->AddComponent<rt::HitArea>();
  }
  if (type == UIMaskType::GrayShut || type == UIMaskType::TransparentShut) {
    mask->AddComponent<rt::Button>()->onClick->AddListener([self = rt::WeakRef(this), shown = rt::WeakRef(profile)] {
      if (Ref<UIManager> manager = self.Lock()) manager->Close(shown.Lock());
    });
  }
  profile->maskObj = mask;
  // A game may destroy the window's object itself. Nothing below could be touched any more.
  profile->binder->OnViewDestroy.Add([left = rt::WeakRef(mask)] { rt::Destroy(left.Lock()); });
}

void UIManager::Hide(Profile profile) {
  // The mask goes first: the window's mediator may show it again.
  if (profile->maskObj) profile->maskObj->SetActive(false);
  if (profile->uiObj) profile->uiObj->SetActive(false);
}
void UIManager::Close(Profile profile) {
  if (!profile || std::ranges::count(_closing, profile)) return;
  Release(profile);
  if (profile->uiObj) Log::Info("Close UI " + profile->assetName);
  UICloseMode mode = profile->schema.closeMode;
  DeleteView(profile, profile->uiObj && (mode == UICloseMode::Move || mode == UICloseMode::Recycle));
}
void UIManager::DeleteView(Profile profile, bool leavesObject) {
  const Ref<UIManager> self(this);
  _closing.push_back(profile);
  Release(profile);
  if (!leavesObject) Remove(GetLayer(profile), profile);
  rt::Destroy(std::exchange(profile->maskObj, nullptr));
  if (profile->uiObj) {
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
  if (!leavesObject) profile->Forget();
  Remove(_closing, profile);
}
void UIManager::CloseAll() {
  Profiles all;
  for (const Profiles& layer : _layerStack) {
    for (const Profile& profile : layer) {
      if (std::ranges::count(all, profile) == 0) all.push_back(profile);
    }
  }
  for (const Profile& profile : all) Close(profile);
  // What is still being loaded does not appear any more. A window that a mediator has shown meanwhile stays whole.
  all = _viewStack;
  for (const auto& [viewClass, cached] : _viewCaches) all.push_back(cached.profile);
  for (const Profile& profile : all) {
    if (!std::ranges::count(GetLayer(profile), profile)) Release(profile);
  }
}
bool UIManager::CloseTopView() {
  // The key is for what the child sees. A window that is still being loaded counts.
  const auto found = std::find_if(_viewStack.rbegin(), _viewStack.rend(),
                                  [](const Profile& each) { return !each->view || IsActive(each); });
  if (found == _viewStack.rend()) return false;
  const Profile top = *found;
  if (!top->CanAndroidBack || (top->binder && top->binder->OnKeyboardBack())) return true;
  ViewLayer layer = top->schema.attachLayer;
  if (layer != ViewLayer::WindowLayer && layer != ViewLayer::PopupLayer && layer != ViewLayer::ToastLayer) return false;
  Close(top);
  return true;
}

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
bool UIManager::HasViewInCaches(const Profile& profile) const {
  return std::ranges::any_of(_viewCaches, [&](const auto& cached) { return cached.second.profile == profile; });
}
rt::RectTransform* UIManager::GetLayerTransform(ViewLayer layer) const {
  const Ref<rt::Transform>& container = _layerTrans[size_t(layer)];
  return (container ? container : _root->GetTransform())->AsRect();
}

}  // namespace Hotfix::Core
