#include "games-2d/framework/tools/DeviceTools.h"

#include "engine/core/Describe.h"
#include "engine/device/AndroidDevice.h"
#include "engine/device/Input.h"
#include "engine/device/Screen.h"
#include "engine/render/Camera.h"
#include "engine/render/Gizmos.h"
#include "engine/tasks/Threads.h"
#include "engine/tween/Tweens.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Text.h"
#include "engine/ui/UIImage.h"
#include "games-2d/framework/GameUtility.h"

namespace Kestrum::Framework::Tools {

RT_CLASS(PhysicsTool, RT_BASES(rt::Behaviour));
RT_CLASS(WebCamTool, RT_BASES(rt::Behaviour), RT_FIELD(Scale));

namespace {

uint32_t BitOf(int layer) { return 1u << (uint32_t(layer) % 32); }

const char* PermissionOf(UserAuthorization mode) {
  return mode == UserAuthorization::WebCam ? "android.permission.CAMERA" : "android.permission.RECORD_AUDIO";
}

class PermissionRequest : public rt::AsyncOperation {
  RT_LOCAL_OBJECT(PermissionRequest, rt::AsyncOperation)
  explicit PermissionRequest(UserAuthorization mode) {
    rt::AndroidDevice::Get().RequestPermissions({PermissionOf(mode)}, int(mode));
  }
  void End() { Complete(); }
};

}  // namespace

bool PhysicsTool::Linecast(rt::Vector3 begin, rt::Vector3 end, rt::RayHit& hit) {
  const Hit found = LineCastLayers(begin, end - begin, (end - begin).Magnitude(), rt::Physics::kDefaultRayLayers);
  if (found) hit = *found;
  return found.has_value();
}

PhysicsTool::Hit PhysicsTool::RayCastLayer(float distance, int layer) { return RayCastLayers(distance, BitOf(layer)); }

PhysicsTool::Hit PhysicsTool::RayCastLayers(float distance, uint32_t layers) {
  const rt::Vector2 pointer = rt::Input::GetMousePosition();
  return rt::Physics::Raycast(rt::Camera::GetMain()->ScreenPointToRay({pointer.x, pointer.y, 0}), distance, layers);
}

PhysicsTool::Hit PhysicsTool::LineCastLayer(rt::Vector3 origin, rt::Vector3 direction, float distance, int layer) {
  rt::Gizmos& gizmos = rt::Gizmos::Get();
  const rt::Color before = std::exchange(gizmos.color, rt::Color{1, 0, 0, 1});
  gizmos.DrawLine(origin, origin + direction * distance);
  gizmos.color = before;
  return LineCastLayers(origin, direction, distance, BitOf(layer));
}

PhysicsTool::Hit PhysicsTool::LineCastLayers(rt::Vector3 origin, rt::Vector3 direction, float distance,
                                             uint32_t layers) {
  return rt::Physics::Raycast(rt::Ray::Towards(origin, direction), distance, layers);
}

void ToastSystem::Show(const std::string& text, float duration) {
  const rt::Ref<rt::Canvas> canvas = Utilities::GameUtility::GetRootCanvas();
  if (!canvas) throw rt::InvalidOperationException("A toast needs a root canvas");
  auto toast = rt::New<rt::SceneObject>("ToastSystem");
  toast->GetTransform()->SetParent(canvas->GetTransform(), false);
  toast->AddComponent<rt::UIImage>()->SetColor({0, 0, 0, 0.5f});
  rt::RectTransform& rect = rt::RectTransform::Of(*toast);
  rect.SetSizeDelta({900, 120});
  rect.SetLocalPosition({0, 50, 0});

  auto label = rt::New<rt::SceneObject>("Text");
  label->GetTransform()->SetParent(toast->GetTransform(), false);
  auto line = label->AddComponent<rt::Text>();
  line->SetText(text);
  line->SetFontSize(40);
  line->SetAlignment(rt::TextAnchor::MiddleCenter);
  rt::RectTransform& lineRect = rt::RectTransform::Of(*label);
  lineRect.SetAnchors({0, 0}, {1, 1});
  lineRect.SetSizeDelta({});

  Utilities::GameUtility::AddMaxSortingOrderCanvas(toast);
  rt::Tweens::LocalMove(toast->GetTransform(), {0, 500, 0}, 8);
  rt::Destroy(toast, duration);
}

bool UserAuthorizationTool::HasUserAuthorization(UserAuthorization mode) {
  return rt::AndroidDevice::Get().HasPermission(PermissionOf(mode));
}

rt::Ref<rt::AsyncOperation> UserAuthorizationTool::RequestUserAuthorization(UserAuthorization mode) {
  auto request = rt::New<PermissionRequest>(mode);
  rt::PostToMainThread({request, &PermissionRequest::End});
  return request;
}

rt::Ref<rt::CameraTexture> UserAuthorizationTool::OpenCamera(int deviceIndex, int width, int height, int fps) {
  const std::vector<rt::DeviceCamera>& devices = rt::DeviceCamera::GetAll();
  if (deviceIndex < 0 || deviceIndex >= std::ssize(devices)) throw rt::ArgumentOutOfRangeException("deviceIndex");
  return rt::New<rt::CameraTexture>(devices[size_t(deviceIndex)].name, width, height, fps);
}

void WebCamTool::StartWebCamera(const rt::Ref<rt::RawImage>& image, bool front) {
  StopWebCamera();
  background = image;
  isFront = front;
  fit = image->GetComponent<rt::AspectRatioFitter>();
  if (!fit) {
    fit = image->GetSceneObject()->AddComponent<rt::AspectRatioFitter>();
    fit->SetAspectMode(rt::AspectMode::HeightControlsWidth);
  }
  StartRoutine(CoLoadWebCamera());
}

rt::Routine WebCamTool::CoLoadWebCamera() {
  co_yield UserAuthorizationTool::RequestUserAuthorization(UserAuthorization::WebCam);
  const std::vector<rt::DeviceCamera>& devices = rt::DeviceCamera::GetAll();
  const auto device = std::ranges::find(devices, isFront, &rt::DeviceCamera::isFrontFacing);
  if (!UserAuthorizationTool::HasUserAuthorization(UserAuthorization::WebCam) || device == devices.end()) co_return;
  DeviceName = device->name;
  const rt::Screen& screen = rt::Screen::Get();
  webCamera = rt::New<rt::CameraTexture>(DeviceName, screen.width, screen.height, 60);
  webCamera->showsAll = true;
  if (background) background->SetTexture(webCamera);
  webCamera->Play();
}

void WebCamTool::OnFrame() {
  if (!webCamera) return;
  if (!background) return StopWebCamera();
  if (fit) fit->SetAspectRatio(float(webCamera->GetWidth()) / float(webCamera->GetHeight()));
  const rt::Ref<rt::Transform>& transform = background->GetTransform();
  transform->SetLocalScale({Scale, webCamera->GetVideoVerticallyMirrored() ? -Scale : Scale, Scale});
  transform->SetLocalEulerAngles({0, isFront ? 180.0f : 0.0f, -float(webCamera->GetVideoRotationAngle())});
}

void WebCamTool::StopWebCamera() {
  StopAllRoutines();  // one may still be asking for the permission
  if (webCamera) webCamera->Stop();
  webCamera = nullptr;
}

void WebCamTool::Destroy() {
  StopWebCamera();
  rt::Destroy(GetSceneObject());
}

}  // namespace Kestrum::Framework::Tools
