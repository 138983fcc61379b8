#pragma once
#include <numeric>

#include "engine/math/Vector.h"
#include "rendering/corvane/core/Core.h"
#include "rendering/corvane/core/NativeContainers.h"

namespace Corvane::Math {

// Tells which objects lie in a cell of a grid. Copies share the memory, and exactly one is disposed. After Setup any
// number of jobs may call Find.
class SpatialHashGrid {
 public:
  SpatialHashGrid() = default;
  SpatialHashGrid(int numElements, rt::Allocator allocator)
      : m_Table(2 * numElements + 1, allocator), m_Indices(numElements, allocator) {}
  void Dispose() {
    m_Table.Dispose();
    m_Indices.Dispose();
  }

  // Object i lies in cells[i]. More objects than the grid was made for are an ArgumentException.
  void Setup(std::span<const rt::Vector2Int> cells) { Fill(cells); }
  void Setup(std::span<const rt::Vector3Int> cells) { Fill(cells); }
  // Yields the cell's objects, highest number first, mixed with those of other cells of the same hash.
  NativeIterator<int> Find(rt::Vector3Int cell) const {
    if (m_Indices.GetLength() == 0) return {};
    int hash = ToHash(cell, m_Table.GetLength() - 1);
    return {m_Indices, m_Table[hash], m_Table[hash + 1]};
  }
  NativeIterator<int> Find(rt::Vector2Int cell) const { return Find(rt::Vector3Int{cell.x, cell.y, 0}); }

  static int ToHash(rt::Vector3Int cell, int tableSize) {
    if (tableSize == 0) throw rt::DivideByZeroException();
    auto mixed = int32_t((cell.x * 92837111u) ^ (cell.y * 689287499u) ^ (cell.z * 283923481u));
    return std::abs(mixed % tableSize);
  }
  static int ToHash(rt::Vector2Int cell, int tableSize) { return ToHash(rt::Vector3Int{cell.x, cell.y, 0}, tableSize); }

 private:
  template <class Cell>
  void Fill(std::span<const Cell> cells) {
    if (cells.size() > m_Indices.size()) throw rt::ArgumentException("SpatialHashGrid: numObjects are to large.");
    const int count = int(cells.size()), tableSize = m_Table.GetLength() - 1;
    rt::ScopedArray<int> hashes(count, rt::NativeArrayOptions::UninitializedMemory);
    Core::ScheduleParallel([&](int i) { hashes[i] = ToHash(cells[i], tableSize); }, count, {}).Complete();
    std::fill(m_Table.begin(), m_Table.end(), 0);
    for (int hash : hashes) ++m_Table[hash];
    std::partial_sum(m_Table.begin(), m_Table.end(), m_Table.begin());
    for (int i = 0; i < count; ++i) m_Indices[--m_Table[hashes[i]]] = i;
  }

  // The objects of hash h are m_Indices from m_Table[h] up to m_Table[h + 1].
  rt::NativeArray<int> m_Table, m_Indices;
};

}  // namespace Corvane::Math
