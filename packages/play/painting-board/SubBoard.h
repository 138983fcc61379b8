#pragma once
#include "engine/math/SeededRandom.h"
#include "play/painting-board/Configs.h"

// What a PaintingBoard is made of. Nothing here needs the graphics device.
namespace App::Main::TinyModule::Painting {

// A stamp that is not yet part of the stable layer.
struct DynamicObject {
  rt::Vector2 InitPosition, TargetPosition;
  float Rotation = 0;  // radians, clockwise
  float InitScale = 0, TargetScale = 0;
  rt::Ref<rt::Texture> Brush;
  rt::Vector2 Pivot;
  bool FlipY = false;
  rt::Color BaseColor;
  rt::Ref<rt::Material> Mat;
  float Timer = 0, FadeTime = 0;

  float GetFadeFactor() const { return FadeTime == 0 ? 1 : Timer / FadeTime; }
  bool GetIsDynamic() const { return GetFadeFactor() < 1; }
  rt::Vector2 GetPosition() const { return rt::Lerp(InitPosition, TargetPosition, std::sqrt(GetFadeFactor())); }
  float GetScale() const { return rt::Lerp(InitScale, TargetScale, GetFadeFactor()); }
};

struct SubBoard;

// One step along a stroke.
struct StrokeSample {
  rt::Vector2 position, leftNormal;
  float direction;  // radians
  float step;
  float length;  // of the stroke up to here
};

// Walks along strokes and places stamps. The order of its draws of chance is fixed: the same seed and stroke give the
// same painting. What would need a brush where it has none throws IndexOutOfRangeException.
struct Painter : PainterStyle {
  Painter(const PainterConfig& config, uint32_t seed);

  // Each of these two takes one draw.
  float GetScale() { return rt::Lerp(MinimumScale, MaximumScale, random.NextFloat()); }
  float GetAngle() { return rt::Lerp(MinimumAngle, MaximumAngle, random.NextFloat()); }
  float GetCurveOffset(float x) const {
    return CurveParams.w + CurveParams.x * std::sin(CurveParams.y * (x - CurveParams.z));
  }
  int GetRandomBrushIndex(float value) const;

  void Start(rt::Vector2 position);
  // Returns whether it has given the board a stamp.
  bool Sample(const StrokeSample& sample, SubBoard& board);
  void End(rt::Vector2 position, bool strokeHasStamps, SubBoard& board);

  // These four have an entry for each brush.
  std::vector<rt::Color> BaseColors;
  std::vector<rt::Ref<rt::Texture>> Brushes;
  std::vector<rt::Vector2> Offsets, Pivots;
  float FadeTime;
  rt::Vector2 LastDrawPosition;
  int FrameIndex = 0;  // the number of stamps in this stroke
  float Distance = 0;  // since the last stamp
  int PaintBrushIndex;
  rt::SeededRandom random;

 private:
  int GetNextBrushIndex() const;
  void AddStamp(SubBoard& board, rt::Vector2 position, float rotation, float scale);
};

struct SubBoard {
  rt::Ref<rt::RenderTexture> Dynamic, Stable;
  rt::Color BaseColor;
  std::vector<Painter> Painters;
  std::vector<DynamicObject> Objects;

  // Despite its name, it is true while stamps are pending.
  bool GetIsCompleted() const { return !Objects.empty(); }
};

}  // namespace App::Main::TinyModule::Painting
