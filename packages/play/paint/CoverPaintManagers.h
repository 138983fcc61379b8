#pragma once
#include "engine/ui/events/EventData.h"
#include "play/paint/PaintBase.h"

// Colouring with a finger: each stamp reveals a picture, or a plain colour, in the shape of a brush, and a second
// texture records where the child has been. The model has a MeshCollider, and "Sheet" somewhere in its name:
//
//   auto painter = NoAlphaCoverPaintManager::GetInstance();
//   painter->Init("Sheet", brush, colouredPicture, outlinePicture, 0.5f, camera, 512);
//   sheetRenderer->GetMaterial()->SetMainTexture(painter->GetRenderTexture());
//   painter->SetPaintColor(brush, {1, 0, 0, 1}, false);       a crayon in place of the picture, if wanted
//
//   if (rt::Input::GetMouseButton(0))                         in every frame, for one finger: there is one stroke
//     painter->Painting(rt::Input::GetMousePosition(), true, true);
//   else
//     painter->EndPaint();
//   if (painter->GetProgress(0.5f) > 0.9f)
//     painter->SaveTexture(painter->GetRenderTexture(), nullptr, false, true, path);
//   painter->Destroy();                                       when the game leaves
//
// The brush's alpha is its shape. For an unbroken line, set PaintMaxDistance to a part of the stamp's width.
//
// A game may bring a shader of its own by the name of a painter's. The first pass draws each stamp: "_MainTex", through
// its scale and offset, cut out by "_Brush".
namespace Kestrum::Nimbo::Paint {

class CoverPaintBase : public PaintBase {
  RT_OBJECT(CoverPaintBase)
  // The progress texture begins white and is marked black. It is set before Init.
  bool progressAntiColor = false;
  // Points of a stroke that lie further apart than this, in UV, get stamps between them.
  float PaintMaxDistance = 0.2f;

  // The painting begins as a copy of `originTexture`, or black without one. Without a camera it takes the main one.
  void Init(std::string modelName, const rt::Ref<rt::Texture>& brushTexture, const rt::Ref<rt::Texture>& pictureTexture,
            const rt::Ref<rt::Texture>& originTexture, float brushScale, const rt::Ref<rt::Camera>& camera,
            int renderTextureSize);
  // Goes on in a new painting. The old one stays with whoever shows it, and the progress stays as it is.
  void ChangePaintTarget(std::string modelName, const rt::Ref<rt::Texture>& originTexture, int renderTextureSize);
  // Destroys all its textures. From then on it paints nothing, and its coverage is 0.
  virtual void Destroy();

  virtual void SetBrushTexture(const rt::Ref<rt::Texture>& brushTexture, const rt::Ref<rt::Texture>& pictureTexture,
                               bool changeBrushSize);
  void SetPaintColor(const rt::Ref<rt::Texture>& brushTexture, rt::Color color, bool changeBrushSize);
  // The picture is repeated so many times across the painting.
  void SetPaintTextureScale(rt::Vector2 scale) { _pictureTextureScale = scale; }
  virtual rt::Ref<rt::Texture> GetPaintTexture() const { return _material->GetMainTexture(); }

  // Each adds one point to the stroke; `lerp` fills the way from the point before.
  void Painting(rt::Vector2 screenPosition, bool recordProgress, bool lerp);
  void PaintingByUV(rt::Vector2 UV, bool recordProgress, bool lerp);
  // These mark the progress and leave the painting as it is.
  void PaintingProgress(rt::Vector2 screenPosition, bool lerp);
  void PaintingProgressByUV(rt::Vector2 UV, bool lerp);
  void EndPaint() { _textureCoord = _lastUVPos = kNoPoint; }
  // Fills the rectangle between two corners.
  void AreaPaint(rt::Vector2 uvStartPos, rt::Vector2 uvEndPos, bool recordProgress);

  const rt::Ref<rt::RenderTexture>& GetRenderTexture() const { return _renderTexture; }
  const rt::Ref<rt::RenderTexture>& GetProgressTexture() const { return _progressTexture; }
  // Returns the texture that holds the colour of SetPaintColor; there is none before that call.
  const rt::Ref<rt::RenderTexture>& GetColorTexture() const { return _colorTexture; }
  void SetProgressTexture(const rt::Ref<rt::Texture>& target);
  void ResetProgressTexture();

  // These return the painted share, judged by every tenth pixel of every tenth row, and wait for the device. A block is
  // given in shares of the painting; one without pixels gives NaN, one that sticks out an ArgumentOutOfRangeException.
  float GetProgress(float minWhiteValue) const { return GetProgress(0, 0, 1, 1, minWhiteValue); }
  float GetProgress(float xPercent, float yPercent, float blockWidthPercent, float blockHeightPercent,
                    float minWhiteValue) const;
  // Returns the share of all the block's pixels that are painted and lie where `limitTexture` is opaque.
  float GetProgress(float xPercent, float yPercent, float blockWidthPercent, float blockHeightPercent,
                    const rt::Ref<rt::Texture>& limitTexture, float minWhiteValue);
  float GetProgressTextureRValue(rt::Vector2 uv) const;

 protected:
  explicit CoverPaintBase(const char* shaderName, bool isShownOpaque = false)
      : _shaderName(shaderName), _isShownOpaque(isShownOpaque) {}
  virtual void CreateMaterials();

  rt::Ref<rt::Material> _material, _progressMat, _areaPaintMat, _areaPaintProgressMat;

 private:
  // Which textures a point of a stroke goes into.
  struct Layers {
    bool color, progress;
  };
  void PaintOnScreen(rt::Vector2 screenPosition, Layers layers, bool lerp);
  void PaintAtUV(rt::Vector2 uv, Layers layers, bool lerp);
  void PaintPoint(bool isHit, Layers layers, bool lerp, const Spot& spot);
  // Has `draw` draw the quads onto the painting, without dark edges where that is clear.
  void PaintOver(const Quads& quads, const std::function<void()>& draw);
  void Stamp(rt::Vector2 place);
  struct Point {
    rt::Vector2 uv, screenPosition;
  };
  using Places = std::vector<rt::Vector2>;
  // These add the stamps that fill the way between two points: on a model, and straight through the painting. On a
  // model the way may lead over a gap, or over an edge of the texture, as on the back of a ball: a straight line would
  // run round the whole model there.
  void FillOverModel(Point from, Point to, Places& stamps);
  void UVLerpPaint(rt::Vector2 from, rt::Vector2 to, Places& stamps);
  rt::RectInt GetBlock(float x, float y, float width, float height) const;
  bool IsPainted(rt::Color32 progress, float minWhiteValue) const;

  const char* const _shaderName;
  const bool _isShownOpaque;
  rt::Ref<rt::RenderTexture> _renderTexture, _progressTexture, _whiteBrushTexture, _colorTexture, _limitTempRT;
  rt::Vector2 _lastUVPos = kNoPoint, _pictureTextureScale{1, 1};
  Spot _lastSpot;
  bool _destroyed = false;
};

// A painter of which there is one at a time.
template <class T>
class SingleCoverPainter : public CoverPaintBase {
 public:
  using CoverPaintBase::CoverPaintBase;
  static rt::Ref<T> GetInstance();
  void Destroy() override;
};

// Paints with a square stamp on models that are shown opaque, whatever their texture's alpha is for. The picture's
// alpha is ignored.
class NoAlphaCoverPaintManager : public SingleCoverPainter<NoAlphaCoverPaintManager> {
  RT_OBJECT(NoAlphaCoverPaintManager)
  NoAlphaCoverPaintManager() : SingleCoverPainter("Kestrum/Glowparlor/TextureBrushNoAlpha", /*isShownOpaque=*/true) {}
};

// Paints with a round stamp on models that may be clear in places. What is clear in the picture leaves the painting as
// it is.
class WithAlphaCoverPaintManager : public SingleCoverPainter<WithAlphaCoverPaintManager> {
  RT_OBJECT(WithAlphaCoverPaintManager)
  WithAlphaCoverPaintManager() : SingleCoverPainter("Kestrum/Glowparlor/TextureBrushWithAlpha") {}

 protected:
  Quads OnDrawEachCoord(float x, float y) override;
};

// Paints with a square stamp on an element of a canvas, which the current event system finds. It looks through that
// canvas's own camera.
class UIPaintManager : public SingleCoverPainter<UIPaintManager> {
  RT_OBJECT(UIPaintManager)
  UIPaintManager() : SingleCoverPainter("Kestrum/Glowparlor/TextureBrush") {}
  // Changes the picture of strokes, but not that of AreaPaint.
  void SetPaintTexture(const rt::Ref<rt::Texture>& texture) { _material->SetMainTexture(texture); }
  rt::Vector2 ScreenPosToUV(rt::Vector2 screenPos) override;

 private:
  std::vector<rt::RaycastResult> _hitResults;
};

}  // namespace Kestrum::Nimbo::Paint
