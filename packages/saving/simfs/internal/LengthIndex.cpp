/*
 * Groups free places by exact length in a sorted list, so that the best fit takes one search, and
 * borrows the position list of each length from a pool for as long as it holds entries.
 */
#include "saving/simfs/internal/LengthIndex.h"

namespace SimFS {

void LengthIndex::Add(int length, int position) {
  int index = _byLength.Search(length);
  if (index < 0) {
    _byLength.Add({length, _pool.Get()});
    index = ~index;
  }
  _byLength.DangerouslyAt(index).positions.push_back(position);
}

bool LengthIndex::Remove(int length, int position) {
  int index = _byLength.Search(length);
  if (index < 0) return false;
  std::vector<int>& positions = _byLength.DangerouslyAt(index).positions;
  // Mostly it is the one that FindBest gave.
  auto found = std::find(positions.rbegin(), positions.rend(), position);
  if (found != positions.rend()) positions.erase(std::prev(found.base()));
  // No empty list may stay, because FindBest takes the last position without asking.
  if (positions.empty()) RemoveAt(index);
  return true;
}

std::optional<SimpleRange> LengthIndex::FindBest(int length) const {
  int index = _byLength.Search(length);
  // Without an exact match the complement is the next longer length: of 3 and 8, a wish for 5
  // gives 8.
  if (index < 0) index = ~index;
  if (index == _byLength.GetCount()) return std::nullopt;
  return SimpleRange{_byLength[index].positions.back(), _byLength[index].length};
}

void LengthIndex::Clear() {
  while (_byLength.GetCount() > 0) RemoveAt(_byLength.GetCount() - 1);
}

void LengthIndex::RemoveAt(int index) {
  _pool.Return(std::move(_byLength.DangerouslyAt(index).positions));
  _byLength.RemoveAt(index);
}

}  // namespace SimFS
