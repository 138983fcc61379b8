/*
 * Places stamps along a stroke by appending them to a sub-board's Objects. Start resets the
 * stroke, Sample is then called for each step and adds stamps once enough distance has gathered,
 * and End closes the stroke. PaintBrushIndex carries the turn of the brushes between the calls.
 */
#include "play/painting-board/SubBoard.h"

#include "engine/core/Exception.h"

namespace App::Main::TinyModule::Painting {

using rt::Vector2;

// Copies the settings, so later changes to the asset don't reach this painter. The index starts at
// the last brush so that the first stamp uses brush 0. Flipping mirrors a pivot y of 0.2 to 0.8.
Painter::Painter(const PainterConfig& config, uint32_t seed)
    : PainterStyle(config),
      FadeTime(config.GetFadeTime()),
      PaintBrushIndex(int(config.Brushes.size()) - 1),
      random(seed) {
  for (const auto& brush : config.Brushes) {
    BaseColors.push_back(config.BaseColor);
    Brushes.push_back(brush->GetBrush());
    Offsets.push_back(brush->PaintingOffset * Vector2{1, FlipY ? -1.0f : 1.0f});
    Pivots.push_back({brush->Pivot.x, FlipY ? 1 - brush->Pivot.y : brush->Pivot.y});
  }
}

int Painter::GetRandomBrushIndex(float value) const {
  // With four brushes 0.6 gives 2; the minimum brings a value of 1 back to 3.
  return std::min(rt::ToInt(std::floor(float(Brushes.size()) * value)), int(Brushes.size()) - 1);
}

int Painter::GetNextBrushIndex() const {
  if (Brushes.empty()) throw rt::IndexOutOfRangeException("The painter has no brushes.");
  return (PaintBrushIndex + 1) % int(Brushes.size());
}

void Painter::Start(Vector2 position) {
  FrameIndex = 0;
  Distance = 0;
  LastDrawPosition = position;
}

bool Painter::Sample(const StrokeSample& sample, SubBoard& board) {
  Distance += sample.step;
  const int next = GetNextBrushIndex();
  // Scale and angle are drawn even when no stamp follows. Moving them below the return would
  // change what a seed paints.
  const float scale = GetScale();
  const float rotation = GetAngle() * rt::kDegToRad - sample.direction;
  const auto widths = float(Brushes[next]->GetWidth() + Brushes[PaintBrushIndex]->GetWidth());
  // Two brushes 64 wide at scale 0.5 with a StepOffset of 4 give 32 + 2 = 34.
  const float spacing = std::max(scale * widths * 0.5f + scale * float(StepOffset), 1.0f);
  if (Distance < spacing) return false;

  PaintBrushIndex = next;
  // Keeps the surplus, so rounding to steps doesn't add up along the stroke.
  Distance -= spacing;
  const Vector2 position = sample.position + sample.leftNormal * (Offsets[next].y + GetCurveOffset(sample.length));
  AddStamp(board, position, rotation, scale);
  if (ForceContinue && FrameIndex >= 1) {
    const Vector2 gap = position - LastDrawPosition;
    const int count = rt::ToInt(gap.Magnitude() / spacing);
    for (int i = 1; i <= count; ++i) AddStamp(board, LastDrawPosition + gap * float(i) / float(count), rotation, scale);
  }
  LastDrawPosition = position;
  ++FrameIndex;
  return true;
}

void Painter::End(Vector2 position, bool strokeHasStamps, SubBoard& board) {
  if (!ForcePaintEnd || strokeHasStamps) {
    // Lets the next stroke begin with the first brush again.
    PaintBrushIndex = int(Brushes.size()) - 1;
    return;
  }
  Start(position);
  PaintBrushIndex = GetNextBrushIndex();
  const float rotation = GetAngle() * rt::kDegToRad;
  AddStamp(board, position, rotation, GetScale());
}

// Uses the brush at PaintBrushIndex, so callers set that first. Without a dynamic layer the
// FadeTime is 0, and the stamp is finished at once.
void Painter::AddStamp(SubBoard& board, Vector2 position, float rotation, float scale) {
  Vector2 drift;
  if (InitSpeed != 0) {
    const float angle = 2 * rt::kPi * random.NextFloat();
    drift = Vector2{std::cos(angle), std::sin(angle)} * InitSpeed;
  }
  board.Objects.push_back({.InitPosition = position,
                           .TargetPosition = position + drift,
                           .Rotation = rotation,
                           .InitScale = InitScale,
                           .TargetScale = scale,
                           .Brush = Brushes[PaintBrushIndex],
                           .Pivot = Pivots[PaintBrushIndex],
                           .FlipY = FlipY,
                           .BaseColor = BaseColors[PaintBrushIndex],
                           .Mat = PaintMaterial,
                           .FadeTime = board.Dynamic ? FadeTime : 0});
}

}  // namespace App::Main::TinyModule::Painting
