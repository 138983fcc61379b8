#pragma once
#include <span>
#include <vector>

#include "engine/math/Shapes.h"

namespace Corvane::Rendering {

// One of the 4^level equal squares of an atlas.
struct AtlasTile {
  int atlasIndex = 0, level = 0, tileIndex = 0;

  // Returns its column and row, and its side as a share of the atlas's.
  rt::Vector2 GetCell() const;
  float GetScale() const { return 1.0f / float(1 << level); }
  rt::Rect GetViewport(int atlasSide) const;
};

// Hands out the tiles of one frame's shadow or cookie atlases, opening as few of them as it can.
class TileAtlases {
 public:
  static constexpr int kMostTilesAtOnce = 6;
  TileAtlases(int deepestLevel, int mostAtlases);

  void Clear() { m_Count = 0; }
  int GetCount() const { return m_Count; }
  // Takes all the tiles from one open atlas, or else from new ones. Takes none and returns false when that would make
  // more than `budget` atlases.
  bool Reserve(int level, int budget, std::span<AtlasTile> tiles);
  // Returns how often a single atlas can be cut down to its first quarter; 0 when there are several.
  int GetMergeCount() const;

 private:
  int m_TreeLength, m_Count = 0;
  std::vector<int> m_Trees;  // one quadtree for each atlas, back to back
};

}  // namespace Corvane::Rendering
