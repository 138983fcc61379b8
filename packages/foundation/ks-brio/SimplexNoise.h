#pragma once
#include <array>
#include <cstdint>

// Smooth noise in one, two and three dimensions, roughly between -1 and 1. The same place of the same table always has
// the same value.
class SimplexNoise {
 public:
  // Picks the gradients. The lattice repeats every 256 cells, so the second half serves sums of two entries.
  using Perm = std::array<uint8_t, 512>;
  static const Perm PermOriginal;
  // A table of its own for each seed; 0 gives the original one.
  static Perm MakePerm(int seed);

  static float Generate(float x, const Perm& perm = PermOriginal);
  static float Generate(float x, float y, const Perm& perm = PermOriginal);
  static float Generate(float x, float y, float z, const Perm& perm = PermOriginal);

  // Returns the dot product of an offset with the gradient that the hash picks.
  static float Grad(int hash, float x);
  static float Grad(int hash, float x, float y);
  static float Grad(int hash, float x, float y, float z);
  static float Grad(int hash, float x, float y, float z, float t);

  // The remainder, never negative.
  static int Mod(int x, int m);
};
