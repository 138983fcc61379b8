#include "scene-tools/screen-adapter/ScreenAdapters.h"

#include "engine/core/Describe.h"
#include "engine/device/Application.h"
#include "engine/device/Screen.h"

namespace Kestrum::Nimbo::ScreenAdapter {
namespace {

// Aspects that differ by less are the same.
constexpr float kAspectTolerance = 0.005f;

float Width() { return float(std::max(rt::Screen::Get().width, 1)); }
float Height() { return float(std::max(rt::Screen::Get().height, 1)); }

// Returns the angle of a view that is so many times as high.
float ScaleAngle(float degrees, float factor) {
  return 2 * std::atan(std::tan(degrees * 0.017453292f / 2) * factor) * 57.29578f;
}

float GetCanvasThreshold(ScreenAdapterType type) {
  return type == ScreenAdapterType::Adapter16x9 ? 0.57f : type == ScreenAdapterType::Adapter4x3 ? 0.8f : 1.8f;
}

}  // namespace

float GetReferenceAspect(ScreenAdapterType type) {
  return type == ScreenAdapterType::Adapter16x9 ? 1.7777778f : 1.3333334f;
}

void BaseScreenAdapter::OnCreated() {
  OnAwake();
  if (rt::Application::Get().isPlaying) CheckScreen();
}

void BaseScreenAdapter::OnEnabled() {
  CallRepeatedly({rt::WeakRef(rt::Ref(this)), &BaseScreenAdapter::CheckScreen}, 1, 1);
}

void BaseScreenAdapter::CheckScreen() {
  const rt::Screen& screen = rt::Screen::Get();
  if (screen.width > 0 && screen.height > 0) CheckScale(Width(), Height());
}

void CameraScreenAdapter::OnAwake() {
  _camera = GetComponent<rt::Camera>();
  if (defaultFieldOfView <= 0 && defaultSize <= 0) Reset();
}

void CameraScreenAdapter::Reset() {
  if (!_camera) _camera = GetComponent<rt::Camera>();
  if (!_camera) return;
  defaultFieldOfView = _camera->GetFieldOfView();
  defaultSize = _camera->GetOrthographicSize();
}

void CameraScreenAdapter::CheckScale(float width, float height) {
  if (!_camera) return;
  const float reference = GetReferenceAspect(ScreenAdapterType);
  auto fit = [&](float value) { return width / height < reference ? reference * (height / width * value) : value; };
  if (_camera->GetIsOrthographic())
    _camera->SetOrthographicSize(fit(defaultSize));
  else
    _camera->SetFieldOfView(fit(defaultFieldOfView));
}

void CameraScreenAdapterV2::Prepare() {
  _camera = GetComponent<rt::Camera>();
  _virtualCamera = GetComponent<VirtualCamera>();
  _currentAspect = 0;
  GetCurrentAspect();
}

void CameraScreenAdapterV2::OnAwake() {
  Prepare();
  if (defaultFieldOfView <= 0 && defaultSize <= 0) Reset();
}

void CameraScreenAdapterV2::Reset() {
  Prepare();
  const LensSettings lens = GetLens();
  defaultFieldOfView = *lens.FieldOfView;
  defaultSize = *lens.OrthographicSize;
}

float CameraScreenAdapterV2::GetCurrentAspect() {
  if (_currentAspect == 0)
    _currentAspect = aspectRatio.x > 0 && aspectRatio.y > 0 ? aspectRatio.x / aspectRatio.y : AspectRatio16x9;
  return _currentAspect;
}

LensSettings CameraScreenAdapterV2::GetLens() const {
  LensSettings lens = _virtualCamera ? _virtualCamera->lens : LensSettings();
  const rt::Ref<rt::Camera> camera = _virtualCamera ? _virtualCamera->FindCamera() : _camera;
  // The main camera's numbers may have been fitted to this screen already.
  if (!lens.FieldOfView)
    lens.FieldOfView = _camera ? _camera->GetFieldOfView() : camera ? DesignView::GetFieldOfView(*camera) : 60;
  if (!lens.OrthographicSize)
    lens.OrthographicSize = _camera  ? _camera->GetOrthographicSize()
                            : camera ? DesignView::GetOrthographicSize(*camera)
                                     : 5;
  if (!lens.Orthographic) lens.Orthographic = camera && camera->GetIsOrthographic();
  if (lens.Aspect <= 0) lens.Aspect = camera && !_virtualCamera ? camera->GetAspect() : Width() / Height();
  return lens;
}

void CameraScreenAdapterV2::SetFieldOfView(float fov) {
  if (_virtualCamera)
    _virtualCamera->lens.FieldOfView = fov;
  else if (_camera)
    _camera->SetFieldOfView(fov);
}

void CameraScreenAdapterV2::SetOrthographicSize(float size) {
  if (_virtualCamera)
    _virtualCamera->lens.OrthographicSize = size;
  else if (_camera)
    _camera->SetOrthographicSize(size);
}

bool CameraScreenAdapterV2::IsNarrowerThanDesign() { return GetCurrentAspect() - GetLens().Aspect >= kAspectTolerance; }

void CameraScreenAdapterV2::CheckScale(float width, float height) {
  const LensSettings lens = GetLens();
  if (std::abs(lens.Aspect - _aspect) <= kAspectTolerance) return;
  _aspect = lens.Aspect;
  const bool widens = IsNarrowerThanDesign();
  if (*lens.Orthographic)
    SetOrthographicSize(widens ? CalOrthographicSize(defaultSize, GetCurrentAspect(), width, height) : defaultSize);
  else
    SetFieldOfView(widens ? CalFOV(defaultFieldOfView, GetCurrentAspect(), width, height) : defaultFieldOfView);
}

void CameraScreenAdapterV2::CheckScaleApplyFOV(float fov) {
  IsNarrowerThanDesign() ? ApplyFOV(fov) : SetFieldOfView(fov);
}

void CameraScreenAdapterV2::CheckScaleApplyOrthographicSize(float size) {
  IsNarrowerThanDesign() ? ApplyOrthographicSize(size) : SetOrthographicSize(size);
}

float CameraScreenAdapterV2::GetDesignFOV() {
  const float fov = *GetLens().FieldOfView;
  return IsNarrowerThanDesign() ? CalFOV(fov, 1 / GetCurrentAspect(), Height(), Width()) : fov;
}

float CameraScreenAdapterV2::GetDesignOrthographicSize() {
  const float size = *GetLens().OrthographicSize;
  return IsNarrowerThanDesign() ? CalOrthographicSize(size, 1 / GetCurrentAspect(), Height(), Width()) : size;
}

void CameraScreenAdapterV2::ApplyOrthographicSize(float size) {
  SetOrthographicSize(CalOrthographicSize(size, GetCurrentAspect()));
}

float CameraScreenAdapterV2::CalOrthographicSize(float size, float aspect) {
  return CalOrthographicSize(size, aspect, Width(), Height());
}

float CameraScreenAdapterV2::CalOrthographicSize(float size, float aspectRatio, float newWidth, float newHeight) {
  return newHeight / newWidth * size * aspectRatio;
}

float CameraScreenAdapterV2::CalFOV(float fov, float aspect) { return CalFOV(fov, aspect, Width(), Height()); }

float CameraScreenAdapterV2::CalFOV(float fov, float aspectRatio, float newWidth, float newHeight) {
  return ScaleAngle(fov, newHeight / newWidth * aspectRatio);
}

float CameraScreenAdapterV2::CalOrthographicSizeTo16x9(float size) { return size * 0.5625f * (Width() / Height()); }

float CameraScreenAdapterV2::CalFOVTo16x9(float fov) { return ScaleAngle(fov, Width() / Height() * 0.5625f); }

static rt::Ref<CameraScreenAdapterV2> FindAdapter(const rt::Camera& camera) {
  const auto adapter = camera.GetComponent<CameraScreenAdapterV2>();
  return adapter && adapter->HasCamera() ? adapter : nullptr;
}

float DesignView::GetFieldOfView(const rt::Camera& camera) {
  const auto adapter = FindAdapter(camera);
  return adapter ? adapter->GetDesignFOV() : camera.GetFieldOfView();
}

void DesignView::SetFieldOfView(rt::Camera& camera, float fov) {
  const auto adapter = FindAdapter(camera);
  adapter ? adapter->CheckScaleApplyFOV(fov) : camera.SetFieldOfView(fov);
}

float DesignView::GetOrthographicSize(const rt::Camera& camera) {
  const auto adapter = FindAdapter(camera);
  return adapter ? adapter->GetDesignOrthographicSize() : camera.GetOrthographicSize();
}

void DesignView::SetOrthographicSize(rt::Camera& camera, float size) {
  const auto adapter = FindAdapter(camera);
  adapter ? adapter->CheckScaleApplyOrthographicSize(size) : camera.SetOrthographicSize(size);
}

void CanvasScreenAdapter::OnAwake() {
  _scale = GetCanvasThreshold(ScreenAdapterType);
  _currentScale = 0;
  _canvasScaler = GetComponent<rt::CanvasScaler>();
}

void CanvasScreenAdapter::CheckScale(float width, float height) {
  const float ratio = height / width;
  if (!_canvasScaler || ratio == _currentScale) return;
  _canvasScaler->SetMatchWidthOrHeight(ratio > _scale ? 0 : 1);
  _currentScale = ratio;
}

RT_CLASS(BaseScreenAdapter, RT_BASES(rt::Behaviour));
RT_CLASS(CameraScreenAdapter, RT_BASES(BaseScreenAdapter), RT_FIELD(ScreenAdapterType), RT_FIELD(defaultFieldOfView),
         RT_FIELD(defaultSize));
RT_CLASS(CameraScreenAdapterV2, RT_BASES(BaseScreenAdapter), RT_FIELD(aspectRatio), RT_FIELD(defaultFieldOfView),
         RT_FIELD(defaultSize));
RT_CLASS(CanvasScreenAdapter, RT_BASES(BaseScreenAdapter), RT_FIELD(ScreenAdapterType));

}  // namespace Kestrum::Nimbo::ScreenAdapter
