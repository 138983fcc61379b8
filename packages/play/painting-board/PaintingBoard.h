#pragma once
#include <optional>
#include <span>

#include "engine/graphics/CommandBuffer.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/content/Property.h"
#include "play/painting-board/SubBoard.h"

namespace App::Main::TinyModule::Painting {

// Turns the strokes of a finger into stamps on layered render textures, which a CombineBoardEffect beside it shows. New
// stamps are drawn once a frame.
//
//   board->SetBoardMaterial(rt::New<rt::Material>(rt::Shader::Find("TinyModule/Painting/Board")));
//   board->ResetBoards({config});
//   board->StartPainting(board->ScreenToPixel(touch.position));      then Paint as it moves, and EndPainting
//
// Positions and rectangles are in pixels of the board. Strokes and Resize throw NullReferenceException before
// ResetBoards; a wrong index is an IndexOutOfRangeException.
class PaintingBoard : public rt::Behaviour {
  RT_OBJECT(PaintingBoard)
  using ConfigList = std::vector<rt::Ref<BoardConfig>>;

  AUTHORED_PROPERTY(ConfigList, Configs)
  // Nothing is drawn without it. Its pass 0 copies, its pass 2 cleans.
  AUTHORED_PROPERTY(rt::Ref<rt::Material>, BoardMaterial)
  // A new size takes effect with ResetBoards or Resize.
  AUTHORED_SETTING(int, Width, 1920, 4)
  AUTHORED_SETTING(int, Height, 1080, 4)
  // The painters look at a stroke at steps of so many pixels.
  AUTHORED_SETTING(float, PaintStep, 1, 1)
  // Stamps show only where the mask does, in the channels that the mask colour chooses.
  AUTHORED_PROPERTY(rt::Ref<rt::Texture>, Mask)
  AUTHORED_PROPERTY(rt::Color, MaskColor, rt::Color::Black())
  AUTHORED_PROPERTY(uint32_t, Seed, 2024)
  // The position and size of every stamp are multiplied by it when it is drawn. ScreenToPixel allows for that.
  AUTHORED_SETTING(float, Quality, 1, 0.5f, 1)

  // Begins anew with one sub-board for each configuration. Without any, the old sub-boards stay.
  void ResetBoards() { ResetBoards(m_Configs); }
  void ResetBoards(ConfigList configs);
  // Brings the layers to the board's size, and stretches what is on them.
  void Resize();
  // Forgets the layers, as the two above do with the old ones. Whoever got them from GetStable or GetDynamic keeps
  // them.
  void Dispose();

  virtual rt::Vector2 ScreenToPixel(rt::Vector2 position) const = 0;
  void StartPainting(rt::Vector2 position);
  void Paint(rt::Vector2 position);
  void EndPainting(rt::Vector2 position);

  // Draws the pending stamps, as happens in every frame.
  void DrawStamps();
  // These clear the layers, or a part of them, and drop all pending stamps.
  void ClearBoard();
  void ClearBoard(rt::Rect viewport);
  // Rubs out the stable layers where the texture, stretched over the rectangle, is opaque.
  void Clean(const rt::Ref<rt::Texture>& alphaTexture, rt::Rect viewport);

  // The span is good until the next ResetBoards or Dispose.
  std::span<const SubBoard> GetSubBoards() const;
  int GetNumSubBoards() const { return int(GetSubBoards().size()); }
  int NumPainters(int i) { return int(GetSubBoard(i).Painters.size()); }
  rt::Ref<rt::RenderTexture> GetStable(int i) { return GetSubBoard(i).Stable; }
  rt::Ref<rt::RenderTexture> GetDynamic(int i) { return GetSubBoard(i).Dynamic; }
  // Despite its name, it is true while every sub-board has pending stamps.
  bool GetIsCompleted() const { return std::ranges::all_of(GetSubBoards(), &SubBoard::GetIsCompleted); }
  float GetSumDistance() const { return m_SumDistance; }
  // Tells whether the last stroke has made a stamp.
  bool GetPainting() const { return m_Painting; }
  rt::Vector2 GetLastPosition() const { return m_LastPosition; }

  // Returns the colour of each brush, to be changed for later stamps. It is good as long as the sub-boards.
  std::span<rt::Color> GetPainterColor(int boardIndex, int painterIndex);
  // Returns the least scale and the largest.
  rt::Vector2 GetPainterScale(int boardIndex, int painterIndex);
  void SetPainterScale(int boardIndex, int painterIndex, float minimumScale, float maximumScale);

 protected:
  void OnFrame() override { DrawStamps(); }
  void OnDestroyed() override { Dispose(); }

 private:
  std::vector<SubBoard>& RequireSubBoards();
  SubBoard& GetSubBoard(int i);
  Painter& GetPainter(int boardIndex, int painterIndex);
  rt::Ref<rt::RenderTexture> TakeLayer() const;
  void Stretch(rt::Ref<rt::RenderTexture>& layer);
  void Clear(std::optional<rt::Rect> viewport);
  void Render(rt::CommandBuffer& command, SubBoard& board) const;
  void DrawStamp(rt::CommandBuffer& command, const DynamicObject& stamp, const rt::Texture& layer) const;

  std::optional<std::vector<SubBoard>> m_SubBoards;
  float m_SumDistance = 0;
  bool m_Painting = false;
  rt::Vector2 m_LastPosition;
};

// The board of the RawImage on its object.
class UIPaintingBoard : public PaintingBoard {
  RT_OBJECT(UIPaintingBoard)
  // Returns the element's rectangle on the screen, as it was when it was last looked at.
  rt::Rect GetRect() const { return m_Rect; }
  // Looks at it again, as enabling does.
  void RefreshRect();
  rt::Vector2 ScreenToPixel(rt::Vector2 position) const override;

 protected:
  void OnEnabled() override { RefreshRect(); }

 private:
  rt::Rect m_Rect;
};

}  // namespace App::Main::TinyModule::Painting
