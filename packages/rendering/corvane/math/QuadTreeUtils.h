#pragma once
#include <span>

#include "engine/math/Vector.h"

// Hands out squares of an atlas. A tree is `length` ints of an array from `startIndex` on, level after level, and all
// zero when everything is free. Level L has 4^L squares, numbered in Z order. A tree that leaves its array is an
// IndexOutOfRangeException; a level that it does not reach has nothing free.
namespace Corvane::Math::QuadTreeUtils {

// Returns the length of a tree down to the level, which is at most 14.
constexpr int ComputeNodeCount(int level) { return int(((1u << (2 * (level + 1) & 31)) - 1) / 3); }
// Returns the square's column and row among those of its level.
rt::Vector2Int ComputeOffset(int level, int index);

// Claims the first free square of the level and returns its number, or -1.
int Pop(std::span<int> indices, int startIndex, int length, int level);
// Claims `bufferLength` squares or none.
bool Pop(std::span<int> indices, int startIndex, int length, int level, std::span<int> buffer, int bufferLength);

// Returns how often the atlas can be cut down to its first quarter without losing a claimed square.
int GetMergeLevelCount(std::span<const int> indices, int startIndex, int length);

}  // namespace Corvane::Math::QuadTreeUtils
