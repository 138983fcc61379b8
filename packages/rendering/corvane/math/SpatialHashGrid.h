#pragma once
#include "engine/math/Vector.h"
#include "rendering/corvane/core/NativeContainers.h"

namespace Corvane::Math {

// Tells which objects lie in a cell of a grid. Copies share the memory, and exactly one is disposed. After Setup any
// number of jobs may call Find.
class SpatialHashGrid {
 public:
  SpatialHashGrid() = default;
  SpatialHashGrid(int numElements, rt::Allocator allocator);
  void Dispose();

  // Object i lies in cells[i]. More objects than the grid was made for are an ArgumentException.
  void Setup(std::span<const rt::Vector2Int> cells) { Fill(cells); }
  void Setup(std::span<const rt::Vector3Int> cells) { Fill(cells); }
  // Yields the cell's objects, highest number first, mixed with those of other cells of the same hash.
  NativeIterator<int> Find(rt::Vector3Int cell) const;
  NativeIterator<int> Find(rt::Vector2Int cell) const { return Find(rt::Vector3Int{cell.x, cell.y, 0}); }

  static int ToHash(rt::Vector3Int cell, int tableSize);
  static int ToHash(rt::Vector2Int cell, int tableSize) { return ToHash(rt::Vector3Int{cell.x, cell.y, 0}, tableSize); }

 private:
  template <class Cell>
  void Fill(std::span<const Cell> cells);

  // The objects of hash h are m_Indices from m_Table[h] up to m_Table[h + 1].
  rt::NativeArray<int> m_Table, m_Indices;
};

}  // namespace Corvane::Math
