/*
 * Changes which layers touch, on both rows of a pair.
 */
#include "engine/physics/LayerPairs.h"

#include "engine/core/Exception.h"

namespace rt {

int LayerPairs::Check(int layer) {
  if (layer < 0 || layer > 31) throw ArgumentOutOfRangeException("layer");
  return layer;
}

void LayerPairs::Set(int a, int b, bool collide) {
  // Get throws for a bad layer before either row is indexed.
  if (Get(a, b) == collide) return;
  _rows[a] ^= 1u << b;
  // A second flip would undo the first where a equals b.
  if (a != b) _rows[b] ^= 1u << a;
  ++_version;
}

}  // namespace rt
