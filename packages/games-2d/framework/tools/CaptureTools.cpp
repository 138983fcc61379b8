#include "games-2d/framework/tools/CaptureTools.h"

#include <deque>

#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Format.h"
#include "engine/device/AndroidDevice.h"
#include "engine/device/Screen.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Path.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/graphics/TextureTools.h"
#include "engine/lua/LuaExport.h"
#include "engine/render/RenderPipeline.h"
#include "engine/render/Renderer.h"
#include "engine/scene/content/Copy.h"
#include "engine/tasks/Waits.h"
#include "engine/text/DateTime.h"
#include "games-2d/framework/GameUtility.h"
#include "games-2d/framework/ILuaBehaviour.h"
#include "services-2d/base/CoroutineTool.h"

RT_CLASS(Kestrum::Framework::Tools::Screenshot, RT_METHOD(ShotFullScene), RT_METHOD(ShotGo), RT_METHOD(GetBoundsRect),
         RT_METHOD(SavePngToFile));
RT_LUA(Kestrum::Framework::Tools::Screenshot);

namespace Kestrum::Framework::Tools {

RT_CLASS(RenderCameraTool);

namespace {

using Base::Tools::CoroutineTool;
using Utilities::GameUtility;

struct Request {
  rt::Ref<rt::Transform> target;
  PictureCallback callback;
  std::string filename;
  int width, height;
  float scaleFactor;
};

rt::Ref<rt::Camera> m_shotCamera;
std::string savePath;
std::deque<Request> captureQueue;
rt::Ref<rt::RunningRoutine> capturing;
const rt::StateReset reset([] {
  m_shotCamera = nullptr;
  savePath.clear();
  captureQueue.clear();
  capturing = nullptr;
});

// Writes the file, and tells the callback where it is.
void Write(const std::string& path, const std::vector<uint8_t>& bytes, const PictureCallback& callback) {
  const bool isWritten = GameUtility::SafeWriteAllBytes(path, bytes);
  if (callback) callback(isWritten ? std::optional(path) : std::nullopt);
}

rt::Image RenderInto(const rt::Ref<rt::Camera>& camera, const rt::Ref<rt::RenderTexture>& texture, rt::RectInt area) {
  rt::GraphicsDevice& device = rt::GraphicsDevice::Get();
  camera->SetTargetTexture(texture);
  rt::RenderLoop::Render(camera);
  camera->SetTargetTexture(nullptr);
  return device.ReadPixels(texture, area);
}

// A screen has no holes, whatever the cameras leave in its alpha.
rt::Image ReadScreen() {
  rt::Image image = rt::GraphicsDevice::Get().ReadPixels(rt::TargetId::CameraTarget());
  for (rt::Color32& pixel : image.pixels) pixel.a = 255;
  return image;
}

// Returns the picture, or none where there is nothing to see.
std::optional<rt::Image> Shoot(const Request& request) {
  const auto renderer = request.target ? request.target->GetComponent<rt::Renderer>() : nullptr;
  if (!renderer) {
    rt::LogError("目标对象未找到 Renderer 组件。");
    return {};
  }
  struct OnShotLayer {
    explicit OnShotLayer(const rt::Ref<rt::SceneObject>& object) {
      SceneObjectShotTool::SetLayerRecursively(object, SceneObjectShotTool::ShotLayer, layers);
    }
    ~OnShotLayer() { SceneObjectShotTool::RestoreLayers(layers); }
    SceneObjectShotTool::Layers layers;
  } onShotLayer(request.target->GetSceneObject());

  const rt::Bounds bounds = renderer->GetBounds();
  const rt::Ref<rt::Camera> camera = SceneObjectShotTool::GetShotCamera();
  const rt::Ref<rt::Transform>& place = camera->GetTransform();
  const float distance = SceneObjectShotTool::CalculateDistance(bounds.extents, request.scaleFactor);
  place->SetPosition(bounds.center - place->GetForward() * distance);
  place->LookAt(bounds.center);
  auto texture = rt::New<rt::RenderTexture>(request.width, request.height);
  rt::Image image = RenderInto(camera, texture, {0, 0, request.width, request.height});
  texture->DestroyImmediate();
  return image;
}

rt::Routine CaptureAll() {
  while (!captureQueue.empty()) {
    co_yield rt::New<rt::WaitForEndOfFrame>();
    if (captureQueue.empty()) break;
    const Request request = std::move(captureQueue.front());
    captureQueue.pop_front();
    std::optional<std::string> path;
    rt::Guarded([&] {
      const std::optional<rt::Image> image = Shoot(request);
      if (!image) return;
      std::string wanted = request.filename;
      if (wanted.empty()) wanted = SceneObjectShotTool::GetDefaultFilePath(request.target);
      rt::Log("save " + wanted);
      if (GameUtility::SafeWriteAllBytes(wanted, rt::EncodePng(*image))) path = wanted;
    });
    if (path) co_yield rt::New<rt::WaitForEndOfFrame>();
    rt::Guarded([&] {
      if (request.callback) request.callback(path);
    });
  }
}

// Returns the part of the screen that the object covers for a camera at `eye`.
rt::Rect FindRect(const rt::Ref<rt::SceneObject>& object, float pixelsPerUnit, rt::Vector3 eye) {
  const std::vector<rt::Ref<rt::Renderer>> renderers = object->GetComponentsInChildren<rt::Renderer>();
  if (renderers.empty()) return {};
  rt::Bounds box = renderers.front()->GetBounds();
  for (const rt::Ref<rt::Renderer>& renderer : renderers) box.Encapsulate(renderer->GetBounds());
  box.center -= eye;
  const rt::Screen& screen = rt::Screen::Get();
  auto toPixel = [&](float value, int size) {
    const float pixel = value * pixelsPerUnit + float(size / 2);
    return std::trunc(std::clamp(pixel, 0.0f, float(size)));
  };
  const float xMin = toPixel(box.Min().x, screen.width), xMax = toPixel(box.Max().x, screen.width);
  const float yMin = toPixel(box.Min().y, screen.height), yMax = toPixel(box.Max().y, screen.height);
  return {xMin, yMin, xMax - xMin, yMax - yMin};
}

// Returns the part of the main camera's picture that the object covers, with the object alone. None where it covers
// nothing.
std::optional<rt::Image> ShootAlone(const rt::Ref<rt::SceneObject>& object) {
  constexpr int kLayer = 31;
  const rt::Ref<rt::Camera> main = rt::Camera::GetMain();
  if (!main || !object) throw rt::InvalidOperationException("There is nothing to see: no main camera, or no object");
  // What is put up for the picture goes whatever fails, and before the main camera sees it.
  struct Stage {
    rt::Ref<rt::SceneObject> camera = rt::New<rt::SceneObject>("ScreenshotCamera"),
                             asleep = rt::New<rt::SceneObject>("Asleep"), copy;
    SceneObjectShotTool::Layers layers;
    ~Stage() {
      SceneObjectShotTool::RestoreLayers(layers);
      for (const auto& each : {camera, asleep, copy}) rt::DestroyImmediate(each);
    }
  } stage;
  auto camera = stage.camera->AddComponent<rt::Camera>();
  camera->CopyFrom(*main);
  camera->SetCullingMask(int(1u << kLayer));
  const rt::Vector3 eye = main->GetTransform()->GetPosition();
  camera->GetTransform()->SetPosition(eye);

  // What is in the scene shows as it has become, such as paper that was painted on. What sleeps, as assets do, is woken
  // in a copy, without its scripts: they would begin their game's part anew.
  rt::Ref<rt::SceneObject> shown = object;
  if (!object->GetActiveInHierarchy()) {
    const rt::Transform& place = *object->GetTransform();
    stage.asleep->SetActive(false);
    shown = stage.copy = rt::Copy(object, place.GetPosition(), place.GetRotation(), stage.asleep->GetTransform());
    for (const auto& script : shown->GetComponentsInChildren<Luas::ILuaBehaviour>(true))
      rt::DestroyImmediate(rt::Cast<rt::Component>(script));
    shown->GetTransform()->SetParent(nullptr);
    shown->GetTransform()->SetLocalScale(place.GetLossyScale());
  }
  SceneObjectShotTool::SetLayerRecursively(shown, kLayer, stage.layers);

  const rt::Screen& screen = rt::Screen::Get();
  const rt::Rect rect = FindRect(shown, float(screen.height) / (2 * camera->GetOrthographicSize()), eye);
  const rt::RectInt area{int(rect.x), int(rect.y), int(rect.width), int(rect.height)};
  if (area.width <= 0 || area.height <= 0) return {};
  auto texture =
      rt::New<rt::RenderTexture>(screen.width, screen.height, rt::TextureFormat::RGBA8, rt::TextureFormat::None);
  return RenderInto(camera, texture, area);
}

rt::Routine ShootScreen(std::string filePath, PictureCallback callback) {
  rt::GraphicsDevice::Get();
  co_yield rt::New<rt::WaitForEndOfFrame>();
  Write(filePath, rt::EncodePng(ReadScreen()), callback);
}

rt::Routine ShootScreenAsJpg(std::string filePath, PictureCallback callback) {
  rt::GraphicsDevice::Get();
  co_yield rt::New<rt::WaitForEndOfFrame>();
  const rt::Image image = ReadScreen();
  co_yield nullptr;
  const bool isWritten = GameUtility::SafeWriteAllBytes(filePath, rt::EncodeJpg(image, 75));
  co_yield rt::New<rt::WaitForEndOfFrame>();
  if (callback) callback(isWritten ? std::optional(filePath) : std::nullopt);
}

}  // namespace

rt::Routine CaptureScreen(rt::Ref<rt::Texture2D>* place) {
  rt::GraphicsDevice::Get();
  co_yield rt::New<rt::WaitForEndOfFrame>();
  rt::Destroy(*place);
  *place = rt::New<rt::Texture2D>(ReadScreen());
}

void SceneObjectShotTool::CaptureImage(const rt::Ref<rt::Transform>& target, PictureCallback callback,
                                       const std::string& filename, int width, int height, float scaleFactor) {
  if (!target) throw rt::ArgumentNullException("target");
  captureQueue.push_back({target, std::move(callback), filename, width, height, scaleFactor});
  if (!capturing || !capturing->IsRunning()) capturing = CoroutineTool::GetInstance()->StartRoutine(CaptureAll());
}

rt::Ref<rt::Camera> SceneObjectShotTool::GetShotCamera() {
  if (!m_shotCamera) m_shotCamera = CreateCamera();
  return m_shotCamera;
}

rt::Ref<rt::Camera> SceneObjectShotTool::CreateCamera() {
  auto camera = rt::New<rt::SceneObject>("ScreenshotCamera")->AddComponent<rt::Camera>();
  camera->SetCullingMask(1 << ShotLayer);
  camera->SetEnabled(false);
  camera->SetNearClipPlane(0.1f);
  return camera;
}

std::string SceneObjectShotTool::GetBaseSavePath() {
  return rt::Path::Combine(rt::AppFolders::GetPersistentData(), "PrefabThumbnails");
}
std::string SceneObjectShotTool::GetSavePath() {
  if (savePath.empty()) savePath = rt::Path::Combine(GetBaseSavePath(), rt::DateTime::Now().ToText("yyyyMMdd"));
  return savePath;
}
std::string SceneObjectShotTool::GetDefaultFilePath(const rt::Ref<rt::Transform>& target) {
  // A name is no way through folders.
  std::string name = target->GetName();
  std::ranges::replace(name, '/', '_');
  return rt::Path::Combine(GetSavePath(), rt::Format("{0}_{1:yyyyMMddHHmmssfff}.png", name, rt::DateTime::Now()));
}

float SceneObjectShotTool::CalculateDistance(rt::Vector3 extents, float scaleFactor) {
  return std::max({extents.x, extents.y, extents.z}) * scaleFactor * 2;
}

void SceneObjectShotTool::SetLayerRecursively(const rt::Ref<rt::SceneObject>& object, int layer, Layers& record) {
  record.emplace_back(object->GetTransform(), object->GetLayer());
  object->SetLayer(layer);
  for (const rt::Ref<rt::Transform>& child : object->GetTransform()->GetChildren())
    SetLayerRecursively(child->GetSceneObject(), layer, record);
}

void SceneObjectShotTool::RestoreLayers(const Layers& record) {
  for (const auto& [transform, layer] : record) {
    if (transform) transform->GetSceneObject()->SetLayer(layer);
  }
}

void Screenshot::ShotFullScene(const std::string& filePath, PictureCallback callback) {
  CoroutineTool::GetInstance()->StartRoutine(ShootScreen(filePath, std::move(callback)));
}

void Screenshot::ShotGo(const std::string& filePath, const rt::Ref<rt::SceneObject>& object, PictureCallback callback) {
  if (const auto image = ShootAlone(object)) return Write(filePath, rt::EncodePng(*image), callback);
  rt::LogError("No picture of " + object->GetName() + ": it covers nothing of the screen");
  if (callback) callback({});
}

rt::Rect Screenshot::GetBoundsRect(const rt::Ref<rt::SceneObject>& object, float pixelsPerUnit) {
  return FindRect(object, pixelsPerUnit, {});
}

bool Screenshot::SavePngToFile(const std::string& filePath, const std::vector<uint8_t>& bytes) {
  return GameUtility::SafeWriteAllBytes(filePath, bytes);
}

void ScreenshotTool::CaptureImage(const std::string& filePath, PictureCallback callback) {
  CoroutineTool::GetInstance()->StartRoutine(ShootScreenAsJpg(filePath, std::move(callback)));
}

void ScreenshotTool::RefreshPhoto(const std::string& path) { rt::AndroidDevice::Get().ScanFile(path); }

rt::Ref<RenderCameraTool> RenderCameraTool::CreateRender(const rt::Ref<rt::Camera>& camera,
                                                         const rt::Ref<rt::RawImage>& image, int width, int height,
                                                         int depth, rt::TextureFormat format) {
  rt::Ref<RenderCameraTool> tool = CreateRender(camera, width, height, depth, format);
  image->SetTexture(tool->renderTexture);
  return tool;
}

rt::Ref<RenderCameraTool> RenderCameraTool::CreateRender(const rt::Ref<rt::Camera>& camera, int width, int height,
                                                         int depth, rt::TextureFormat format) {
  auto tool = rt::New<RenderCameraTool>();
  tool->AddRenderTex(camera, width, height, depth, format);
  return tool;
}

void RenderCameraTool::AddRenderTex(const rt::Ref<rt::Camera>& camera, int width, int height, int depth,
                                    rt::TextureFormat format) {
  renderCamera = camera;
  using enum rt::TextureFormat;
  const rt::TextureFormat depthFormat = depth <= 0 ? None : depth <= 16 ? D16 : D24S8;
  if (!renderTexture) renderTexture = rt::New<rt::RenderTexture>(width, height, format, depthFormat);
  camera->SetTargetTexture(renderTexture);
}

void RenderCameraTool::SetTarget(const rt::Ref<rt::SceneObject>& object, std::optional<rt::Vector3> position,
                                 std::optional<rt::Vector3> eulerAngles) {
  target = object;
  const rt::Ref<rt::Transform>& transform = renderCamera->GetTransform();
  transform->SetParent(object->GetTransform(), false);
  transform->SetLocalPosition(position.value_or(TARGET_POS));
  transform->SetLocalEulerAngles(eulerAngles.value_or(TARGET_ROT));
}

void RenderCameraTool::SetVisible(bool visible) {
  if (renderCamera) renderCamera->GetSceneObject()->SetActive(visible);
}

void RenderCameraTool::Destroy() {
  if (renderCamera) rt::Destroy(renderCamera->GetSceneObject());
  rt::Destroy(renderTexture);
}

RenderCameraTool::Bytes RenderCameraTool::GetBytes(const rt::Ref<rt::RenderTexture>& texture) {
  return rt::EncodePng(rt::GraphicsDevice::Get().ReadPixels(texture));
}
RenderCameraTool::Bytes RenderCameraTool::GetBytes(const rt::Ref<rt::RawImage>& image) {
  return rt::EncodePng(TextureToTexture2D(image->GetTexture())->ToImage());
}

rt::Ref<rt::Texture2D> RenderCameraTool::TextureToTexture2D(const rt::Ref<rt::Texture>& texture) {
  return rt::MakeScaledCopy(texture, texture->GetWidth(), texture->GetHeight());
}

rt::Ref<rt::Camera> RenderCameraTool::CreateCamera(rt::CameraClear clearFlags, int cullingMask) {
  auto camera = rt::New<rt::SceneObject>("ModelCamera")->AddComponent<rt::Camera>();
  camera->SetClearFlags(clearFlags);
  camera->SetCullingMask(cullingMask);
  camera->SetBackgroundColor({0, 0, 0, 0});
  camera->SetFieldOfView(10);
  return camera;
}

}  // namespace Kestrum::Framework::Tools
