#pragma once
#include "engine/math/Vector.h"
#include "engine/scene/SceneObject.h"

namespace rt {
class MediaDisplay;
class RectTransform;
class Sprite;
class Texture;
}  // namespace rt

namespace App::Main {

// Puts loaded content under a container, and sizes it to the place that the scene's author has made for it.
class LoaderUtil {
 public:
  enum class LoadType : int32_t {
    Prefab = 0,
    UIPrefab = 1,
    Texture = 2,
    Sprite = 3,
    Audio = 4,
    Video = 5,
    VideoAlpha = 6
  };
  RT_NESTED_ENUM(LoadType, Prefab, UIPrefab, Texture, Sprite, Audio, Video, VideoAlpha)

  enum class FillMode : int32_t {
    Fill = 0,     // covers the container, and keeps its shape
    Fit = 1,      // lies inside it, and keeps its shape
    Stretch = 2,  // follows its edges
    Center = 3,   // keeps its size
    Align = 4,    // keeps its size, at `alignValue`
  };
  RT_NESTED_ENUM(FillMode, Fill, Fit, Stretch, Center, Align)

  struct VideoOptions {
    RT_RECORD(VideoOptions)
    float volume = 0;  // finished backdrops must not begin to talk
    bool loop = true;
    bool useParentSize = false;
    rt::Vector2Int predefinedSize;  // counts before the container's and the film's size, unless it is (0, 0)
  };

  struct LoadOptions {
    RT_RECORD(LoadOptions)
    rt::Vector3 offset;  // only kept
    FillMode fillMode = FillMode::Fill;
    bool imageRaycastTarget = true;
    bool imageMaskable = true;
    rt::Vector2 alignValue{0.5f, 0.5f};
    VideoOptions videoOptions;
    rt::Vector2 sizeScale{1, 1};
  };

  using Container = rt::Ref<rt::Transform>;
  using Options = std::optional<LoadOptions>;

  // Each returns the object that holds the content now.
  static rt::Ref<rt::SceneObject> LoadIntoContainer(const Container& container, const rt::Ref<rt::Texture>& tex,
                                                    const Options& options = {});
  static rt::Ref<rt::SceneObject> LoadIntoContainer(const Container& container, const rt::Ref<rt::Sprite>& sprite,
                                                    const Options& options = {});
  static rt::Ref<rt::SceneObject> LoadIntoContainer(const Container& container, const rt::Ref<rt::SceneObject>& prefab,
                                                    bool isUI, const Options& options = {});
  // The film is sized when its size is known, and starts with its first picture unless the device is a poor one.
  static rt::Ref<rt::SceneObject> LoadIntoContainer(const Container& container,
                                                    const rt::Ref<rt::MediaDisplay>& display,
                                                    const LoadOptions& options);

  // With Fill and Fit the content goes on following the container's size, unless a layout there arranges it. Nothing
  // happens where the container is no rectangle.
  static void ApplyFillMode(const Container& container, rt::RectTransform& rect, FillMode mode, rt::Vector2 size,
                            const Options& options = {});
};

}  // namespace App::Main
