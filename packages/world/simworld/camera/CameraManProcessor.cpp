/*
 * Keeps a map from tags to cameras, which RegisterCamera components enter when they are created or
 * when Setup is called. A component that finds its tag taken stays out until the holder is
 * destroyed, which removes the entry and lets the others try again.
 */
#include "world/simworld/camera/CameraManProcessor.h"

#include "engine/core/Describe.h"
#include "engine/scene/SceneManager.h"
#include "world/simworld/internal/WorldLog.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(CameraManProcessor, RT_BASES(IProcessor));
RT_CLASS(RegisterCamera, RT_BASES(rt::Component), RT_FIELD(cameraTag), RT_FIELD(setupOnAwake));

void CameraManProcessor::Register(const std::string& tag, const rt::Ref<rt::Camera>& cam) {
  if (!cam) throw rt::ArgumentNullException("cam");
  if (!_cameras.emplace(tag, cam).second) throw rt::ArgumentException("tag: " + tag + " already exists");
}

void CameraManProcessor::Unregister(const std::string& tag, const rt::Ref<rt::Camera>& cam) {
  const auto found = _cameras.find(tag);
  if (found == _cameras.end()) return;
  if (found->second.GetObject() != cam.GetObject())
    return GetWorldLogger()->Error(cam, "tag:{0}和cam和已注册的信息不匹配", tag);
  _cameras.erase(found);
}

rt::Ref<rt::Camera> CameraManProcessor::GetCamera(const std::string& tag, bool useMainCamIfNull) const {
  // An empty tag is not looked up and counts as unknown.
  const auto found = tag.empty() ? _cameras.end() : _cameras.find(tag);
  if (found != _cameras.end()) return found->second;
  return useMainCamIfNull ? rt::Camera::GetMain() : nullptr;
}

void CameraManProcessor::OnDispose() {
  _cameras.clear();
  SingletonProcessor::OnDispose();
}

void RegisterCamera::OnCreated() {
  // The false keeps the main camera from passing for one that holds the tag.
  if (setupOnAwake && !_isSetup && !CameraManProcessor::GetInstance()->GetCamera(cameraTag, false)) Setup(cameraTag);
}

void RegisterCamera::Setup(const std::string& tag) {
  if (_isSetup) throw rt::InvalidOperationException("已经设置过了");
  CameraManProcessor::GetInstance()->Register(tag, GetComponent<rt::Camera>());
  // Set only after Register, so that a refused tag leaves the component free to try again.
  _isSetup = true;
  _registeredTag = tag;
}

void RegisterCamera::OnDestroyed() {
  if (!std::exchange(_isSetup, false)) return;
  const auto cameras = CameraManProcessor::GetInstanceMaybe();
  if (!cameras) return;
  cameras->Unregister(_registeredTag, GetComponent<rt::Camera>());
  // The entry has to be gone by now, or the waiting ones would still find the tag taken. The first
  // of them to take it keeps the rest waiting.
  for (const auto& other : rt::SceneManager::FindComponents<RegisterCamera>())
    if (!other->IsEnding()) other->OnCreated();
}

}  // namespace Kestrum::Nimbo::SimWorld
