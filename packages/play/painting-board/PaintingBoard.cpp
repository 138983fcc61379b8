/*
 * Turns stroke positions into pending stamps and draws those onto the render textures of each
 * sub-board. StartPainting, Paint and EndPainting hand the stroke to the painters, which append to
 * a sub-board's Objects; DrawStamps later bakes finished stamps into the stable layer and redraws
 * the others on the dynamic one. Both halves share m_SubBoards, which is unset until ResetBoards
 * fills it: strokes then have nothing to work on, while drawing, clearing and cleaning return
 * quietly.
 */
#include "play/painting-board/PaintingBoard.h"

#include "engine/core/Describe.h"
#include "engine/tasks/Time.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Layout.h"
#include "engine/ui/RawImage.h"
#include "engine/ui/ScreenPoint.h"
#include "play/painting-board/internal/Layers.h"
#include "scene-tools/ks-math/VectorMath.h"

namespace App::Main::TinyModule::Painting {

RT_CLASS(PaintingBoard, RT_BASES(rt::Behaviour), RT_FIELD(m_Configs).Hidden().With(rt::Serialized),
         RT_FIELD(m_BoardMaterial).Hidden().With(rt::Serialized), RT_FIELD(m_Width).Hidden().With(rt::Serialized),
         RT_FIELD(m_Height).Hidden().With(rt::Serialized), RT_FIELD(m_PaintStep).Hidden().With(rt::Serialized),
         RT_FIELD(m_Mask).Hidden().With(rt::Serialized), RT_FIELD(m_MaskColor).Hidden().With(rt::Serialized),
         RT_FIELD(m_Seed).Hidden().With(rt::Serialized), RT_FIELD(m_Quality).Hidden().With(rt::Serialized));
// Layouts that are enabled with it come before it, and so place it before it looks where it is.
RT_CLASS(UIPaintingBoard, RT_BASES(PaintingBoard), RT_MARK(rt::ExecutionOrder, "1"));

using rt::CommandBuffer, rt::Ref, rt::Vector2, rt::Vector4;

namespace {

// Indices into the passes of m_BoardMaterial, so they must follow the order of the passes in its
// shader.
constexpr int kCopyPass = 0, kCleanPass = 2;
const rt::PropertyId kBrush("_PaintBrushTexture"), kRotation("_PaintRotateMatrix"), kUVScale("_PaintUVScale"),
    kColor("_PaintColor"), kPlace("_BoardST"), kMask("_BoardMask"), kMaskColor("_BoardMaskColor"),
    kTemporary("_PainiingBoardTemp0");

// Checks with a signed size, so a negative index throws instead of wrapping round. The reference
// points into the vector and dies with it.
template <class T>
T& ItemAt(std::vector<T>& items, int index) {
  if (index < 0 || index >= std::ssize(items))
    throw rt::IndexOutOfRangeException(
        fmt::format("Index {} is not among the {} that there are.", index, items.size()));
  return items[index];
}

Ref<rt::Camera> FindCamera(const UIPaintingBoard& board) {
  const auto canvas = board.GetComponentInParent<rt::Canvas>();
  return canvas ? canvas->GetEventCamera() : nullptr;
}

}  // namespace

// Gives an empty span before ResetBoards, where RequireSubBoards throws.
std::span<const SubBoard> PaintingBoard::GetSubBoards() const {
  if (!m_SubBoards) return {};
  return *m_SubBoards;
}

std::vector<SubBoard>& PaintingBoard::RequireSubBoards() {
  if (!m_SubBoards) throw rt::NullReferenceException("The painting board has no sub-boards before ResetBoards.");
  return *m_SubBoards;
}

SubBoard& PaintingBoard::GetSubBoard(int i) { return ItemAt(RequireSubBoards(), i); }

Painter& PaintingBoard::GetPainter(int boardIndex, int painterIndex) {
  return ItemAt(GetSubBoard(boardIndex).Painters, painterIndex);
}

// AddStamp copies the colour into each stamp, so a change through this span leaves pending stamps
// as they are.
std::span<rt::Color> PaintingBoard::GetPainterColor(int boardIndex, int painterIndex) {
  return GetPainter(boardIndex, painterIndex).BaseColors;
}

Vector2 PaintingBoard::GetPainterScale(int boardIndex, int painterIndex) {
  const Painter& painter = GetPainter(boardIndex, painterIndex);
  return {painter.MinimumScale, painter.MaximumScale};
}

void PaintingBoard::SetPainterScale(int boardIndex, int painterIndex, float minimumScale, float maximumScale) {
  Painter& painter = GetPainter(boardIndex, painterIndex);
  painter.MinimumScale = minimumScale;
  painter.MaximumScale = maximumScale;
}

// Sets only the size. A temporary texture may still hold old pixels, so ResetBoards and Stretch
// each clear what they take.
Ref<rt::RenderTexture> PaintingBoard::TakeLayer() const {
  return rt::RenderTexture::GetTemporary({.width = m_Width, .height = m_Height});
}

// The list is stored even when it is empty, but then the sub-boards stay. New sub-boards are built
// in a local vector first, so an exception while building leaves the old ones in place.
void PaintingBoard::ResetBoards(ConfigList configs) {
  m_Configs = std::move(configs);
  if (m_Configs.empty()) return;
  std::vector<SubBoard> boards;
  for (const Ref<BoardConfig>& config : m_Configs) {
    SubBoard board{.Stable = TakeLayer(), .BaseColor = config->BaseColor};
    if (config->IsDynamic) {
      board.Dynamic = TakeLayer();
      board.Dynamic->SetName(fmt::format("{}_suboard{}_dynamic", GetName(), boards.size()));
    }
    // Painters of one sub-board get consecutive seeds, such as 2024, 2025 and 2026, so they don't
    // scatter alike. The count starts again in the next sub-board.
    for (const Ref<PainterConfig>& painter : config->Painters)
      board.Painters.emplace_back(*painter, m_Seed + uint32_t(board.Painters.size()));
    boards.push_back(std::move(board));
  }
  // Dispose must come before the assignment, or the old layers would not be given back. ClearBoard
  // must come after it, as it works on m_SubBoards.
  Dispose();
  m_SubBoards = std::move(boards);
  ClearBoard();
}

void PaintingBoard::Dispose() {
  if (!m_SubBoards) return;
  for (SubBoard& board : *m_SubBoards) {
    GiveBack(board.Stable);
    GiveBack(board.Dynamic);
  }
  // Unsetting the list makes a second call return at once, so no layer is given back twice.
  m_SubBoards.reset();
}

void PaintingBoard::Resize() {
  for (SubBoard& board : RequireSubBoards()) {
    // Both layers are taken at the same size, so the stable one answers for the pair. Pending
    // stamps keep their positions in pixels; only what is on the layers gets stretched.
    if (board.Stable && board.Stable->GetWidth() == m_Width && board.Stable->GetHeight() == m_Height) continue;
    Stretch(board.Stable);
    if (board.Dynamic) Stretch(board.Dynamic);
  }
}

void PaintingBoard::Stretch(Ref<rt::RenderTexture>& layer) {
  const Ref<rt::RenderTexture> next = TakeLayer();
  ExecuteAtOnce([&](CommandBuffer& command) {
    BindCleared(command, next);
    if (layer) DrawSource(command, layer, m_BoardMaterial, kCopyPass);
  });
  // The old layer is the source of the copy, so it may go back only after the commands have been
  // executed.
  GiveBack(layer);
  layer = next;
}

void PaintingBoard::StartPainting(Vector2 position) {
  for (SubBoard& board : RequireSubBoards()) {
    for (Painter& painter : board.Painters) painter.Start(position);
  }
  m_SumDistance = 0;
  m_Painting = false;
  m_LastPosition = position;
}

// Walks from m_LastPosition towards the new point in whole steps and leaves the rest for the next
// call. With a distance of 10 and a step of 3 it samples at 3, 6 and 9, and the next call measures
// from 9. A position that is no number fails the first comparison and changes nothing.
void PaintingBoard::Paint(Vector2 position) {
  const Vector2 way = position - m_LastPosition;
  // A step of zero would keep the loop below from ending.
  const float distance = way.Magnitude(), step = std::max(m_PaintStep, 1.0f);
  // A point so far away that steps bring it no nearer would never be reached.
  if (!(distance > step) || distance - step / 2 == distance) return;
  std::vector<SubBoard>& boards = RequireSubBoards();
  const Vector2 along = way / distance;
  const float direction = std::atan2(along.y, along.x);
  for (float remaining = distance; remaining > step; remaining -= step) {
    m_LastPosition += along * step;
    m_SumDistance += step;
    const StrokeSample sample{m_LastPosition, {-along.y, along.x}, direction, step, m_SumDistance};
    for (SubBoard& board : boards) {
      // The |= evaluates its right side even when m_Painting is already true. With || the
      // remaining painters would miss their samples.
      for (Painter& painter : board.Painters) m_Painting |= painter.Sample(sample, board);
    }
  }
}

void PaintingBoard::EndPainting(Vector2 position) {
  for (SubBoard& board : RequireSubBoards()) {
    // m_Painting speaks for all painters together: a stamp by one of them keeps the others from
    // being forced to leave one at the end.
    for (Painter& painter : board.Painters) painter.End(position, m_Painting, board);
  }
  m_LastPosition = position;
}

void PaintingBoard::DrawStamps() {
  if (!m_BoardMaterial || !m_SubBoards) return;
  ExecuteAtOnce([&](CommandBuffer& command) {
    command.BeginSample("Painting");
    for (SubBoard& board : *m_SubBoards) Render(command, board);
    command.EndSample();
  });
}

// A stamp is drawn on the dynamic layer until its timer is full, and the next call bakes it into
// the stable one. Stamps with a FadeTime of 0 count as finished from the start and go straight
// there.
void PaintingBoard::Render(CommandBuffer& command, SubBoard& board) const {
  const auto isFinished = [](const DynamicObject& stamp) { return !stamp.GetIsDynamic(); };
  if (std::ranges::any_of(board.Objects, isFinished)) BindKeeping(command, board.Stable);
  for (const DynamicObject& stamp : board.Objects) {
    if (isFinished(stamp)) DrawStamp(command, stamp, *board.Stable);
  }
  // Erasing keeps the order of the rest, so later stamps still lie over earlier ones.
  std::erase_if(board.Objects, isFinished);
  if (!board.Dynamic) return;
  // Moving stamps are redrawn whole each time, so their last image has to go first, along with
  // those just baked.
  BindCleared(command, board.Dynamic, board.BaseColor);
  for (DynamicObject& stamp : board.Objects) {
    DrawStamp(command, stamp, *board.Dynamic);
    // The timer advances after the draw, so the first image shows the stamp at its InitScale. The
    // clamp lets the fade factor reach exactly 1, which is what marks it finished.
    stamp.Timer = std::min(stamp.FadeTime, stamp.Timer + rt::Time::GetDeltaTime());
  }
}

void PaintingBoard::DrawStamp(CommandBuffer& command, const DynamicObject& stamp, const rt::Texture& layer) const {
  const float scale = stamp.GetScale();
  // Written this way, the test also turns away a scale that is no number. A stamp that starts at
  // scale 0 is skipped until it has grown.
  if (!stamp.Brush || !stamp.Mat || !(scale > 0)) return;
  const auto width = float(stamp.Brush->GetWidth()), height = float(stamp.Brush->GetHeight());
  const float cos = std::cos(stamp.Rotation), sin = std::sin(stamp.Rotation);
  // The viewport is the smallest square that holds the turned brush.
  const float extent = std::abs(cos) + std::abs(sin);
  // A brush of 100 by 50 turned by 45 degrees has an extent of about 1.41, and so a side of about
  // 141 at full scale and quality.
  const float side = extent * std::max(width, height) * m_Quality * scale;
  // A growing stamp keeps its pivot where that will be in the end.
  const Vector2 toCentre = (Vector2{0.5f, 0.5f} - stamp.Pivot) * Vector2{width, height} * (stamp.TargetScale - scale);
  // Turns the offset clockwise, as the brush is. Take an upright brush of 100 by 100 with its
  // pivot at (0.5, 0) and a target scale of 1: at scale 0.5 the offset is (0, 25), the centre sits
  // 25 lower, and the lower edge stays 50 below the stamp's position.
  const Vector2 turned{cos * toCentre.x + sin * toCentre.y, -sin * toCentre.x + cos * toCentre.y};
  const Vector2 corner = (stamp.GetPosition() - turned) * m_Quality - Vector2{side, side} / 2;
  const rt::Rect viewport{std::floor(corner.x), std::floor(corner.y), side, side};
  // The device refuses a viewport at no finite place, and would draw the stamp over the one before.
  if (!(viewport.x + side > 0 && viewport.y + side > 0 && viewport.x < float(layer.GetWidth()) &&
        viewport.y < float(layer.GetHeight())))
    return;

  SetViewport(command, viewport);
  command.SetGlobal(kPlace, GetScaleOffset(viewport, layer));
  command.SetGlobalTexture(kMask, m_Mask);
  command.SetGlobalColor(kMaskColor, m_MaskColor);
  command.SetGlobalTexture(kBrush, stamp.Brush);
  command.SetGlobal(kRotation, Vector4{cos, -sin, sin, cos});
  // The viewport is square, so the middle two carry the brush's proportions: 100 by 50 gives 1 and
  // 2, 50 by 100 gives 2 and 1. A negative sign turns the image upside down.
  command.SetGlobal(kUVScale, Vector4{extent, std::max(height / width, 1.0f),
                                      std::max(width / height, 1.0f) * (stamp.FlipY ? -1.0f : 1.0f), scale});
  command.SetGlobalColor(kColor, stamp.BaseColor);
  FullScreenUtils::Draw(command, stamp.Mat, 0);
}

void PaintingBoard::ClearBoard() { Clear(std::nullopt); }
void PaintingBoard::ClearBoard(rt::Rect viewport) { Clear(viewport); }

void PaintingBoard::Clear(std::optional<rt::Rect> viewport) {
  if (!m_SubBoards) return;
  ExecuteAtOnce([&](CommandBuffer& command) {
    // Clearing heeds the scissor, not the viewport.
    if (viewport)
      command.EnableScissorRect({rt::RoundToInt(viewport->x), rt::RoundToInt(viewport->y),
                                 rt::RoundToInt(viewport->width), rt::RoundToInt(viewport->height)});
    for (SubBoard& board : *m_SubBoards) {
      for (const auto& layer : {board.Stable, board.Dynamic}) {
        // A sub-board that isn't dynamic has no second layer.
        if (!layer) continue;
        BindKeeping(command, layer);
        command.ClearRenderTarget(false, true, board.BaseColor);
      }
      board.Objects.clear();
    }
    // The scissor would otherwise go on clipping whatever is drawn after this.
    command.DisableScissorRect();
  });
}

// The stable layer can't be read while it is drawn to, so it is copied to a temporary texture and
// drawn back through the cleaning pass. Pending stamps and the dynamic layer are not touched, so a
// stamp that finishes later still lands on the cleaned place.
void PaintingBoard::Clean(const Ref<rt::Texture>& alphaTexture, rt::Rect viewport) {
  if (!m_SubBoards) return;
  ExecuteAtOnce([&](CommandBuffer& command) {
    for (const SubBoard& board : *m_SubBoards) {
      command.GetTemporaryRT(kTemporary, board.Stable->GetDescriptor());
      BindDiscarding(command, kTemporary);
      DrawSource(command, board.Stable, m_BoardMaterial, kCopyPass);
      // What lies outside the viewport must survive, so the layer's content is kept.
      BindKeeping(command, board.Stable);
      SetViewport(command, viewport);
      command.SetGlobalColor("_CleanColor", board.BaseColor);
      command.SetGlobalTexture("_AlphaTexture", alphaTexture);
      command.SetGlobal("_ColorST", GetScaleOffset(viewport, *board.Stable));
      DrawSource(command, kTemporary, m_BoardMaterial, kCleanPass);
      command.ReleaseTemporaryRT(kTemporary);
    }
  });
}

void UIPaintingBoard::RefreshRect() {
  if (!GetComponent<rt::RawImage>()) return;
  // In this frame the camera may have moved, and layouts may have been changed or be new.
  rt::Canvas::PlaceCanvases();
  rt::Layout::Update();
  const auto corners =
      ::Kestrum::Nimbo::Math::UIMath::GetUIPoints(GetComponent<rt::RectTransform>(), FindCamera(*this));
  // Corners 0 and 2 lie opposite each other: (100, 50) and (500, 350) give a size of 400 by 300.
  m_Rect = {corners[0].x, corners[0].y, corners[2].x - corners[0].x, corners[2].y - corners[0].y};
}

// Dividing by the quality cancels the factor in DrawStamp. Halfway across a board 1920 wide at
// quality 0.5 gives 1920, which is drawn at 960, the middle.
Vector2 UIPaintingBoard::ScreenToPixel(Vector2 position) const {
  // Strokes draw nothing at no number.
  return rt::ScreenPointToShare(*GetComponent<rt::RectTransform>(), position, FindCamera(*this))
             .value_or(Vector2{NAN, NAN}) *
         Vector2{float(GetWidth()), float(GetHeight())} / GetQuality();
}

}  // namespace App::Main::TinyModule::Painting
