/*
 * Hands out square tiles from a row of atlases, each with its own quadtree in one shared array.
 * Reserve tries the open atlases first and opens new ones only when none of them can serve the
 * whole request. Clear just resets the count, so the old nodes are wiped when an atlas is opened
 * again.
 */
#include "rendering/corvane/rendering/lighting/TileAtlases.h"

#include "rendering/corvane/math/QuadTreeUtils.h"

namespace Corvane::Rendering {

namespace Tree = Math::QuadTreeUtils;

rt::Vector2 AtlasTile::GetCell() const {
  const rt::Vector2Int cell = Tree::ComputeOffset(level, tileIndex);
  return {float(cell.x), float(cell.y)};
}

rt::Rect AtlasTile::GetViewport(int atlasSide) const {
  const float side = float(atlasSide >> level);
  return {GetCell().x * side, GetCell().y * side, side, side};
}

TileAtlases::TileAtlases(int deepestLevel, int mostAtlases)
    : m_TreeLength(Tree::ComputeNodeCount(deepestLevel)), m_Trees(m_TreeLength * mostAtlases) {}

bool TileAtlases::Reserve(int level, int budget, std::span<AtlasTile> tiles) {
  const int wanted = int(tiles.size()), perAtlas = 1 << 2 * level;
  int nodes[kMostTilesAtOnce];
  for (int atlas = 0; atlas < m_Count; ++atlas) {
    if (!Tree::Pop(m_Trees, atlas * m_TreeLength, m_TreeLength, level, nodes, wanted)) continue;
    for (int i = 0; i < wanted; ++i) tiles[i] = {atlas, level, nodes[i]};
    return true;
  }
  // Rounds up: six tiles at level 1, where an atlas holds four, need (6 - 1) / 4 + 1 = 2 atlases.
  const int added = (wanted - 1) / perAtlas + 1;
  if (m_Count + added > budget) return false;
  std::fill_n(m_Trees.begin() + m_Count * m_TreeLength, added * m_TreeLength, 0);
  for (int i = 0; i < wanted; ++i) {
    const int atlas = m_Count + i / perAtlas;
    tiles[i] = {atlas, level, Tree::Pop(m_Trees, atlas * m_TreeLength, m_TreeLength, level)};
  }
  m_Count += added;
  return true;
}

int TileAtlases::GetMergeCount() const { return m_Count == 1 ? Tree::GetMergeLevelCount(m_Trees, 0, m_TreeLength) : 0; }

}  // namespace Corvane::Rendering
