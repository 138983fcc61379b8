#pragma once
#include <optional>

#include "engine/graphics/RenderTexture.h"
#include "engine/graphics/Texture2D.h"
#include "engine/render/Camera.h"
#include "engine/tasks/Routine.h"
#include "engine/ui/RawImage.h"

// Pictures of the screen and of single objects, as files. Main thread only.
namespace Kestrum::Framework::Tools {

// Hears where the picture was written; none when there is no picture.
using PictureCallback = rt::Action<const std::optional<std::string>&>;

// Puts a picture of the whole screen, as it is at the end of the frame, in the place of the texture that is there. The
// place must last as long as the routine.
rt::Routine CaptureScreen(rt::Ref<rt::Texture2D>* place);

// Makes thumbnails of single objects with a camera of its own, one after the other.
//
//   SceneObjectShotTool::CaptureImage(lamp, {this, &Album::OnPicture}, "", 256, 256, 1);
class SceneObjectShotTool {
 public:
  static constexpr int ShotLayer = 30;

  // The target needs a renderer on its own object. Without a file name the picture gets one in a folder of the day. The
  // camera stands off by twice the largest half of the object, times the factor.
  static void CaptureImage(const rt::Ref<rt::Transform>& target, PictureCallback callback, const std::string& filename,
                           int width, int height, float scaleFactor);
  static rt::Ref<rt::Camera> GetShotCamera();
  static rt::Ref<rt::Camera> CreateCamera();
  // The folder of all thumbnails, and that of the day on which the first was asked for.
  static std::string GetBaseSavePath();
  static std::string GetSavePath();
  static std::string GetDefaultFilePath(const rt::Ref<rt::Transform>& target);
  static float CalculateDistance(rt::Vector3 extents, float scaleFactor);

  using Layers = std::vector<std::pair<rt::Ref<rt::Transform>, int>>;
  // Puts the object and all below it on the layer, and notes where they were.
  static void SetLayerRecursively(const rt::Ref<rt::SceneObject>& object, int layer, Layers& record);
  static void RestoreLayers(const Layers& record);
};

class Screenshot {
 public:
  RT_RECORD(Screenshot)
  // Writes the whole screen, at the end of the frame.
  static void ShotFullScene(const std::string& filePath, PictureCallback callback);
  // Writes the object with all below it as the main camera sees them, before its background and cut to their size. The
  // camera must be orthographic. One that is not active, such as an asset, is drawn as a new copy.
  static void ShotGo(const std::string& filePath, const rt::Ref<rt::SceneObject>& object, PictureCallback callback);
  // Returns the part of the screen that the renderers of the object and of all below it cover, in whole pixels. The
  // camera must stand at the world's origin.
  static rt::Rect GetBoundsRect(const rt::Ref<rt::SceneObject>& object, float pixelsPerUnit);
  static bool SavePngToFile(const std::string& filePath, const std::vector<uint8_t>& bytes);
};

class ScreenshotTool {
 public:
  // Writes the whole screen as a JPEG file, and takes three frames for it.
  static void CaptureImage(const std::string& filePath, PictureCallback callback);
  // Tells the device's gallery of a new picture.
  static void RefreshPhoto(const std::string& path);
};

// Has a camera draw into a texture, and gives the picture as the bytes of a PNG file.
class RenderCameraTool : public rt::Object {
  RT_OBJECT(RenderCameraTool)
  using Bytes = std::vector<uint8_t>;
  static constexpr rt::Vector3 TARGET_POS{0, 0.55f, 7};
  static constexpr rt::Vector3 TARGET_ROT{0, 180, 0};

  rt::Ref<rt::Camera> renderCamera;
  rt::Ref<rt::SceneObject> target;
  rt::Ref<rt::RenderTexture> renderTexture;

  // The depth is given in bits. The first shows the texture in the image too.
  static rt::Ref<RenderCameraTool> CreateRender(const rt::Ref<rt::Camera>& camera, const rt::Ref<rt::RawImage>& image,
                                                int width, int height, int depth, rt::TextureFormat format);
  static rt::Ref<RenderCameraTool> CreateRender(const rt::Ref<rt::Camera>& camera, int width, int height, int depth,
                                                rt::TextureFormat format);
  // Takes over the camera. A texture that was made before stays.
  void AddRenderTex(const rt::Ref<rt::Camera>& camera, int width, int height, int depth, rt::TextureFormat format);
  // Seats the camera in front of the object, or where it is told.
  void SetTarget(const rt::Ref<rt::SceneObject>& object, std::optional<rt::Vector3> position = {},
                 std::optional<rt::Vector3> eulerAngles = {});
  void SetVisible(bool visible);
  void Destroy();

  Bytes GetBytes() const { return GetBytes(renderTexture); }
  static Bytes GetBytes(const rt::Ref<rt::RenderTexture>& texture);
  static Bytes GetBytes(const rt::Ref<rt::RawImage>& image);
  static rt::Ref<rt::Texture2D> TextureToTexture2D(const rt::Ref<rt::Texture>& texture);
  static rt::Ref<rt::Camera> CreateCamera(rt::CameraClear clearFlags, int cullingMask);
};

}  // namespace Kestrum::Framework::Tools
