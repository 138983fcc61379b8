/*
 * Finds the objects of a cell through a counting sort by hash. Fill hashes the cells in parallel,
 * counts each hash in m_Table, and deals the object numbers into m_Indices; Find then reads two
 * neighbouring table entries as the range of one hash.
 */
#include "rendering/corvane/math/SpatialHashGrid.h"

#include <numeric>

#include "engine/core/Exception.h"
#include "rendering/corvane/core/Core.h"

namespace Corvane::Math {

SpatialHashGrid::SpatialHashGrid(int numElements, rt::Allocator allocator)
    : m_Table(2 * numElements + 1, allocator), m_Indices(numElements, allocator) {}

void SpatialHashGrid::Dispose() {
  m_Table.Dispose();
  m_Indices.Dispose();
}

int SpatialHashGrid::ToHash(rt::Vector3Int cell, int tableSize) {
  if (tableSize == 0) throw rt::DivideByZeroException();
  auto mixed = int32_t((cell.x * 92837111u) ^ (cell.y * 689287499u) ^ (cell.z * 283923481u));
  // The remainder comes first: it is smaller than the table size, so std::abs never meets the
  // lowest int.
  return std::abs(mixed % tableSize);
}

NativeIterator<int> SpatialHashGrid::Find(rt::Vector3Int cell) const {
  // An empty grid has a table size of 0 or less, which ToHash must not see.
  if (m_Indices.GetLength() == 0) return {};
  int hash = ToHash(cell, m_Table.GetLength() - 1);
  return {m_Indices, m_Table[hash], m_Table[hash + 1]};
}

template <class Cell>
void SpatialHashGrid::Fill(std::span<const Cell> cells) {
  if (cells.size() > m_Indices.size()) throw rt::ArgumentException("SpatialHashGrid: numObjects are to large.");
  const int count = int(cells.size()), tableSize = m_Table.GetLength() - 1;
  rt::ScopedArray<int> hashes(count, rt::NativeArrayOptions::UninitializedMemory);
  Core::ScheduleParallel([&](int i) { hashes[i] = ToHash(cells[i], tableSize); }, count, {}).Complete();
  std::fill(m_Table.begin(), m_Table.end(), 0);
  for (int hash : hashes) ++m_Table[hash];
  std::partial_sum(m_Table.begin(), m_Table.end(), m_Table.begin());
  // Each entry starts as the end of its range and counts down to the start. Hashes 1, 0, 1 give
  // ends 1, 3 and then starts 0, 1, with m_Indices 1, 2, 0.
  for (int i = 0; i < count; ++i) m_Indices[--m_Table[hashes[i]]] = i;
}
template void SpatialHashGrid::Fill(std::span<const rt::Vector2Int>);
template void SpatialHashGrid::Fill(std::span<const rt::Vector3Int>);

}  // namespace Corvane::Math
