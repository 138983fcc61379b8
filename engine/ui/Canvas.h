#pragma once
#include "engine/render/Renderer.h"
#include "engine/ui/CanvasMesh.h"
#include "engine/ui/RectTransform.h"

namespace rt {

class Camera;

enum class CanvasMode { Overlay, Camera, World };
RT_ENUM(CanvasMode, Overlay, Camera, World)

// One of a canvas's elements, as it is seen now.
struct CanvasElement {
  Graphic* graphic;
  Matrix4x4 toCanvas;
  float alpha;
  bool takesHits;            // as its groups have it
  std::optional<Rect> clip;  // in the canvas's space
  // Those of masks that follow their rotation: only points with Dot(edge, (x, y, 1)) >= 0 are shown.
  std::vector<Vector3> edges;
};

// Draws all graphics on its object and below it, later siblings over earlier ones.
// - Overlay: over everything else on the screen. A position in the world is one on the screen, in pixels.
// - Camera: in front of that camera, which alone sees it. It fills the view. Without a camera it is an overlay.
// - World: wherever its object is, like any other renderer.
// In the first two the canvas places itself, and its rectangle is the screen's, divided by the scale factor.
//
// A canvas below another one belongs to it, unless it overrides the sorting: then it is drawn by itself. One that is
// switched off hides all that lies on it, inner canvases too.
class Canvas : public Renderer {
  RT_OBJECT(Canvas)
 public:
  CanvasMode GetMode() const { return _mode; }
  void SetMode(CanvasMode mode);
  // Returns the mode of the topmost canvas. The Camera mode counts as Overlay while the camera is missing.
  CanvasMode GetEffectiveMode() const;
  // In World it only tells where pointers look from.
  const Ref<Camera>& GetWorldCamera() const { return _worldCamera; }
  void SetWorldCamera(const Ref<Camera>& camera);
  float GetPlaneDistance() const { return _planeDistance; }
  void SetPlaneDistance(float distance);

  // Pixels to a unit; a CanvasScaler sets it anew whenever the screen changes.
  float GetScaleFactor() const { return _scaleFactor; }
  void SetScaleFactor(float factor);
  // Pixels of a sprite that has as many to its unit are one unit large.
  float GetReferencePixelsPerUnit() const { return _referencePixelsPerUnit; }
  void SetReferencePixelsPerUnit(float pixels) { _referencePixelsPerUnit = pixels; }
  // Elements begin at whole pixels. Not in World.
  bool GetPixelPerfect() const { return _pixelPerfect; }
  void SetPixelPerfect(bool on) { _pixelPerfect = on; }
  // Returns the rectangle that the canvas covers on the screen; in World, the topmost canvas's own rectangle.
  Rect GetPixelRect() const;
  // A point on the screen, at the nearest whole pixel where the canvas is pixel perfect.
  Vector2 PixelAdjustPoint(Vector2 point) const;

  bool GetOverrideSorting() const { return _overrideSorting; }
  void SetOverrideSorting(bool on) { _overrideSorting = on; }
  // There is no canvas above it.
  bool GetIsRoot() const { return GetRootCanvas().Get() == this; }
  Ref<Canvas> GetRootCanvas() const;
  // The nearest one upwards that draws by itself.
  Ref<Canvas> GetDrawingCanvas() const;
  // What pointers are seen through; none for overlays.
  Ref<Camera> GetEventCamera() const;

  // Returns the canvases that draw by themselves, in the order in which overlays are drawn.
  static std::vector<Ref<Canvas>> GetDrawn();
  // From the back to the front; none while the canvas is hidden.
  std::vector<CanvasElement> FindElements() const;

  // Places the canvases, arranges what waits for it, and builds what has changed. It happens once a frame before the
  // cameras draw; whoever needs the result earlier calls it.
  static void ForceUpdateCanvases();
  // The first of it alone: the scripts of a frame find the sizes of its screen.
  static void PlaceCanvases();

  // Renderer, for the cameras.
  Bounds GetBounds() const override;
  void CollectDraws(std::vector<RendererDraw>& draws) override;
  bool IsSeenBy(const rt::Camera& camera) const override;
  bool KeepsOrder() const override { return true; }

 protected:
  void OnAdded() override;
  void OnCreated() override;
  void OnDestroyed() override;
  void Enter() override;
  void Leave() override;

 private:
  // It, or a canvas above it, is switched off.
  bool IsHidden() const;
  bool DrawsItself() const { return (_overrideSorting || GetIsRoot()) && !IsHidden(); }
  // Takes the place and size that the screen or the camera gives it.
  void Fit();
  void UpdateMesh();
  static void DrawOverlays(CommandBuffer& commands);

  CanvasMode _mode = CanvasMode::Overlay;
  Ref<Camera> _worldCamera;
  float _planeDistance = 100;
  float _scaleFactor = 1;
  float _referencePixelsPerUnit = 100;
  bool _pixelPerfect = false;
  bool _overrideSorting = false;
  bool _isSeenByCameras = false;
  CanvasMesh _mesh;
};

}  // namespace rt
