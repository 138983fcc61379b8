#pragma once
#include "engine/core/Delegate.h"
#include "engine/graphics/Immediate.h"
#include "engine/graphics/Texture2D.h"

namespace rt {
class Camera;
class Transform;
struct RayHit;
}  // namespace rt

namespace Kestrum::Nimbo::Paint {

// What the paint managers share: finding the place on a model that a finger points at, and reading a painting back.
// A UV runs from 0 to 1 across the painting, from its bottom left. Main thread only.
class PaintBase : public rt::Object {
  RT_OBJECT(PaintBase)
  static constexpr rt::Vector2 kNoPoint{-1, -1};

  // 2 chooses the mesh's second set of texture coordinates, every other number the first.
  void SetUVIndex(int uvIndex) { _uvIndex = uvIndex; }
  // A stamp is so many times as wide as the brush texture, in pixels of the painting.
  void SetBrushScale(float brushScale) { _brushScale = brushScale; }
  // With `isShv`, SaveTexture tells black from white by a pixel's brightest channel, else by its red one.
  void UseSHV(bool isShv, float brightness);
  void SetWhiteProgressAction(rt::Action<float> action) { _whiteProgressAction = std::move(action); }
  void SetBlackProgressAction(rt::Action<float> action) { _blackProgressAction = std::move(action); }
  // The action is called for each point of a stroke that lands on the target, before it is drawn.
  void SetPaintSuccessAction(rt::Action<> paintSuccessAction) { _paintSuccessAction = std::move(paintSuccessAction); }
  // Returns the last UV, which is kNoPoint after a miss.
  rt::Vector2 GetTextureCoord() const { return _textureCoord; }

  static rt::Ref<rt::RenderTexture> CreateRenderTexture(int renderTextureSize,
                                                        rt::TextureFormat format = rt::TextureFormat::RGBA8);
  static rt::Ref<rt::Texture2D> GetMiniTexture(rt::Color color, int size);

  // Returns a readable copy, which becomes the main texture of `material` if one is given. With `isProgress` the two
  // progress actions hear the shares of black and of white pixels. With `isSave` the copy is written to `path` as a PNG
  // file; where that throws, the old file is still there.
  rt::Ref<rt::Texture2D> SaveTexture(rt::Ref<rt::RenderTexture> renderTexture, rt::Ref<rt::Material> material,
                                     bool isProgress, bool isSave, std::string path);

  virtual void OldPainting(rt::Vector2 screenPosition) { _screenPosition = screenPosition; }
  // Returns the UV under that point of the screen, or kNoPoint.
  virtual rt::Vector2 ScreenPosToUV(rt::Vector2 screenPos);

 protected:
  using Quads = std::vector<rt::Immediate::Corner>;

  PaintBase();
  ~PaintBase() override;
  // Without a camera it takes the main one.
  void SetTarget(std::string modelName, const rt::Ref<rt::Camera>& camera);
  bool IsTarget(const rt::EngineObject& object) const { return object.GetName().find(_modelName) != std::string::npos; }
  // Returns kNoPoint unless a mesh with texture coordinates was hit.
  rt::Vector2 GetUV(const rt::RayHit& hit) const;
  // Looks up the UV of the stored screen position, and tells whether it is on the target.
  bool HitUVPosition();
  void ReportSuccess() const;
  // Returns half the width of a stamp as a share of the painting's.
  float GetStampRadius() const { return _brushScale * float(_brushSize) * 0.5f / float(_renderTextureSize); }
  // Returns the shape of a stamp around that UV: a square, unless a painter has another.
  virtual Quads OnDrawEachCoord(float x, float y);

  // A place on a model, which goes with the model where that moves.
  struct Spot {
    rt::Ref<rt::Transform> model;
    rt::Vector3 position;
  };

  float _brushScale = 0.08f;
  int _brushSize = 0, _renderTextureSize = 0;
  rt::Ref<rt::Camera> _camera;
  std::string _modelName;
  rt::Action<> _paintSuccessAction;
  rt::Vector2 _screenPosition, _textureCoord;
  Spot _spot;  // what ScreenPosToUV has found last; elements of a canvas have none

 private:
  void ReportRatios(const rt::Image& image) const;

  int _uvIndex = 1;
  rt::Action<float> _whiteProgressAction, _blackProgressAction;
  bool _isShv = false;
  float _brightness = 0;
};

}  // namespace Kestrum::Nimbo::Paint
