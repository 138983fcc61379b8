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

RT_CLASS(Hotfix::Core::UIManager);

namespace Hotfix::Core {

using rt::Ref;
using ZQV::Log;
using ZQV::Res;

namespace {

std::string NameOf(const UIManager::Profile& profile) { return std::string(profile->viewClass->GetFullName()); }
Ref<ViewMediator> MediatorOf(const UIManager::Profile& profile) {
  return profile->view ? profile->view->mediator.Lock() : nullptr;
}
void SetActive(const UIManager::Profile& profile, bool active) {
  if (profile->uiObj) profile->uiObj->SetActive(active);
  if (profile->maskObj) profile->maskObj->SetActive(active);
}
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
bool UIManager::Show(const Profile& profile, const ResManager& manager, Data data) {
  if (DoShow(profile, data)) return true;
  if (!PrepareLoad(profile, "同步加载UI: ")) return false;
  return OnLoadViewAsset(manager->Load<rt::SceneObject>(profile->assetName, Res::ReleasePolicy::OnSceneChange), profile,
                         std::move(data));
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
  if (DoShow(profile, data)) co_return true;
  if (!PrepareLoad(profile, "异步加载UI: ")) co_return false;
  if (!token.CanBeCancelled()) token = AppCore::GetToken();
  Ref<Res::IRes> loaded =
      co_await manager->LoadAsync<rt::SceneObject>(profile->assetName, token, Res::ReleasePolicy::OnSceneChange);
  if (loaded && loaded->IsLoaded() && token.IsCancelled()) co_return false;
  co_return OnLoadViewAsset(loaded, profile, data);
}

bool UIManager::DoShow(const Profile& profile, const Data& data) {
  if (!_isGuideStatus && profile->uiMaskType != UIMaskType::None) ClosePopViewNoMask(profile);
  Log::Info("Show UI: " + NameOf(profile) + " " + profile->assetName);
  bool isStacked = std::ranges::count(_viewStack, profile) > 0;
  if (!isStacked && profile->schema.attachLayer == ViewLayer::WindowLayer) {
    for (size_t i = _viewStack.size(); i-- > 0;) {
      const Profile& other = _viewStack[i];
      if (other->schema.attachLayer == ViewLayer::PopupLayer && other->binder && !other->IsAniCloseing) Hide(other);
    }
  }
  if (!isStacked && CheckNeedStackUI(profile)) _viewStack.push_back(profile);

  auto cached = _viewCaches.find(profile->viewClass);
  if (cached == _viewCaches.end() || !cached->second->uiObj) return false;
  Profile shown = cached->second;
  bool wasActive = shown->uiObj->GetActiveSelf();
  if (shown->maskObj) shown->maskObj->GetTransform()->SetAsLastSibling();
  shown->uiObj->SetActive(true);
  shown->uiObj->GetTransform()->SetAsLastSibling();
  if (shown->view) shown->view->data = data;
  if (Ref<ViewMediator> mediator = MediatorOf(shown)) mediator->OnShowed();
  if (!shown->uiObj) return true;  // its mediator has closed it
  if (!wasActive || shown->uiObj->GetName() == "UI_Win_Guide") AddMaskLayer(shown);
  shown->uiObj->GetTransform()->SetAsLastSibling();
  return true;
}
bool UIManager::CheckNeedStackUI(const Profile& profile) {
  return profile->schema.attachMode == UIAttachMode::HeapUp && profile->assetName != "UI_Win_Finger";
}
void UIManager::ClosePopViewNoMask(const Profile& opening) {
  if (_isGuideStatus) return;
  if (opening->schema.attachLayer == ViewLayer::PopupLayer && opening->assetName == "UI_Pop_TextTip") return;
  for (const Profile& other : Profiles(_viewStack)) {
    if (other->uiObj && other->uiObj->GetActiveSelf() && other->schema.attachLayer == ViewLayer::PopupLayer &&
        other->IsClosePopView)
      Close(other);
  }
}

bool UIManager::PrepareLoad(const Profile& profile, const char* what) {
  if (AppCore::GetStatus() >= HotfixStatus::Disposing) {
    Log::Error("热更程序集已卸载");
    return false;
  }
  Log::Info(what + profile->assetName);
  if (!_viewCaches.insert(profile->viewClass, profile)) {
    Log::Info("已经加载了界面了" + NameOf(profile));
    return false;
  }
  return true;
}
bool UIManager::OnLoadViewAsset(const Ref<Res::IRes>& loaded, const Profile& profile, Data data) {
  if (!loaded || !loaded->IsLoaded()) {
    Log::Error("Load UI Prefab failed: " + profile->assetName);
    return false;
  }
  if (!_viewCaches.contains(profile->viewClass)) {
    Log::Info("界面已经被提前关闭了: " + NameOf(profile));
    return false;
  }
  Ref<rt::SceneObject> object = rt::Copy(loaded->GetResult<rt::SceneObject>(), GetContainer(profile));
  Ref<WindowView> view = MakeView(object, profile, *profile->viewClass);
  AddView(profile);
  profile->view = view;
  view->data = std::move(data);
  view->Setup();
  Ref<ViewMediator> mediator = view->mediator.Lock();
  if (mediator) mediator->OnShowed();
  if (profile->uiObj) {
    AddMaskLayer(profile);
    profile->uiObj->GetTransform()->SetAsLastSibling();
  }
  if (mediator) mediator->OnInitCompleted();
  return true;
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
  Ref<WindowView> view = MakeView(transform->GetSceneObject(), profile, viewClass);
  if (profile) profile->view = view;
  if (Ref<UIManager> ui = profile ? AppCore::GetUI() : nullptr) {
    if (ui->GetContainer(profile)) ui->GetLayer(profile).push_back(profile);
    ui->_viewCaches[&viewClass] = profile;
  }
  view->Setup();
  if (Ref<ViewMediator> mediator = view->mediator.Lock()) mediator->OnShowed();
}

const Ref<rt::Transform>& UIManager::GetContainer(const Profile& profile) const {
  return _layerTrans[size_t(profile->schema.attachLayer)];
}
void UIManager::AddView(const Profile& profile) {
  Profiles& layer = GetLayer(profile);
  if (profile->schema.attachMode == UIAttachMode::Replace && !layer.empty() && layer.back()->uiObj)
    DeleteView(Profile(layer.back()));
  if (GetContainer(profile)) layer.push_back(profile);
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
}

void UIManager::Hide(const Profile& profile) { SetActive(profile, false); }
void UIManager::Close(const Profile& profile) {
  if (!profile) return;
  _viewCaches.erase(profile->viewClass);
  if (profile->uiObj) Log::Info("Close UI " + profile->assetName);
  UICloseMode mode = profile->schema.closeMode;
  bool leavesObject = mode == UICloseMode::Move || mode == UICloseMode::Recycle;
  if (!profile->uiObj || !leavesObject) DeleteView(profile);
  Remove(_viewStack, profile);
}
void UIManager::DeleteView(const Profile& profile) {
  _viewCaches.erase(profile->viewClass);
  Remove(GetLayer(profile), profile);
  rt::Destroy(std::exchange(profile->maskObj, nullptr));
  if (profile->uiObj) {
    MvcUtil::PrepareDestoryViewObject(profile->view);
    rt::Destroy(profile->uiObj);
    Log::Info("销毁界面:" + profile->assetName);
  }
  if (profile->view) {
    MvcUtil::RemoveViewMediator(profile->view);
    profile->view->mediator = nullptr;
  }
  profile->Forget();
}
void UIManager::CloseAll() {
  Profiles all;
  for (const Profiles& layer : _layerStack) {
    for (const Profile& profile : layer) {
      if (std::ranges::count(all, profile) == 0) all.push_back(profile);
    }
  }
  for (const Profile& profile : all) rt::Guarded([&] { Close(profile); });
  // What is still being loaded does not appear any more.
  _viewCaches.clear();
  _viewStack.clear();
}
bool UIManager::CloseTopView() {
  if (_viewStack.empty()) return false;
  Profile top = _viewStack.back();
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
  return std::ranges::any_of(_viewCaches, [&](const auto& cached) { return cached.second == profile; });
}
rt::RectTransform* UIManager::GetLayerTransform(ViewLayer layer) const {
  const Ref<rt::Transform>& container = _layerTrans[size_t(layer)];
  return (container ? container : _root->GetTransform())->AsRect();
}

}  // namespace Hotfix::Core
