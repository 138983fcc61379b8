/*
 * Computes noise by adding up, for each corner of the lattice cell around a point, a falloff times
 * the dot product of a gradient with the offset from that corner. In two and three dimensions the
 * point is first skewed to find its cell, and the corner unskewed again to get the offset. The
 * table turns cell numbers into the hash that picks the gradient. Beside the constant original
 * table there is no state, so a result depends on the arguments alone.
 */
#include "foundation/ks-brio/SimplexNoise.h"

#include <cmath>
#include <random>

namespace {

constexpr uint8_t kPermutation[256] = {
    151, 160, 137, 91,  90,  15,  131, 13,  201, 95,  96,  53,  194, 233, 7,   225, 140, 36,  103, 30,  69,  142,
    8,   99,  37,  240, 21,  10,  23,  190, 6,   148, 247, 120, 234, 75,  0,   26,  197, 62,  94,  252, 219, 203,
    117, 35,  11,  32,  57,  177, 33,  88,  237, 149, 56,  87,  174, 20,  125, 136, 171, 168, 68,  175, 74,  165,
    71,  134, 139, 48,  27,  166, 77,  146, 158, 231, 83,  111, 229, 122, 60,  211, 133, 230, 220, 105, 92,  41,
    55,  46,  245, 40,  244, 102, 143, 54,  65,  25,  63,  161, 1,   216, 80,  73,  209, 76,  132, 187, 208, 89,
    18,  169, 200, 196, 135, 130, 116, 188, 159, 86,  164, 100, 109, 198, 173, 186, 3,   64,  52,  217, 226, 250,
    124, 123, 5,   202, 38,  147, 118, 126, 255, 82,  85,  212, 207, 206, 59,  227, 47,  16,  58,  17,  182, 189,
    28,  42,  223, 183, 170, 213, 119, 248, 152, 2,   44,  154, 163, 70,  221, 153, 101, 155, 167, 43,  172, 9,
    129, 22,  39,  253, 19,  98,  108, 110, 79,  113, 224, 232, 178, 185, 112, 104, 218, 246, 97,  228, 251, 34,
    242, 193, 238, 210, 144, 12,  191, 179, 162, 241, 81,  51,  145, 235, 249, 14,  239, 107, 49,  192, 214, 31,
    181, 199, 106, 157, 184, 84,  204, 176, 115, 121, 50,  45,  127, 4,   150, 254, 138, 236, 205, 93,  222, 114,
    67,  29,  24,  72,  243, 141, 128, 195, 78,  66,  215, 61,  156, 180};

// The cell below x. Numbers so large that they have no fraction left, and those that are none, share one cell.
int Floor(float x) {
  // Casting a float beyond the range of int is undefined, so the size is tested first. NaN fails
  // the comparison too and gives 0.
  float cell = std::floor(x);
  return std::abs(cell) < 1e9f ? static_cast<int>(cell) : 0;
}

float Fourth(float t) { return t * t * t * t; }

// What a corner gives at a distance from it: nothing beyond its reach.
float Corner(float reach, int hash, float x, float y) {
  // The fourth power takes both value and slope to 0 where t reaches 0, so a corner fades out
  // without an edge. A reach of 0.5 ends at a distance of about 0.707.
  float t = reach - x * x - y * y;
  return t < 0 ? 0 : Fourth(t) * SimplexNoise::Grad(hash, x, y);
}
float Corner(float reach, int hash, float x, float y, float z) {
  float t = reach - x * x - y * y - z * z;
  return t < 0 ? 0 : Fourth(t) * SimplexNoise::Grad(hash, x, y, z);
}

}  // namespace

const SimplexNoise::Perm SimplexNoise::PermOriginal = [] {
  Perm perm;
  for (size_t i = 0; i < perm.size(); ++i) perm[i] = kPermutation[i & 255];
  return perm;
}();

SimplexNoise::Perm SimplexNoise::MakePerm(int seed) {
  if (seed == 0) return PermOriginal;
  // The standard fixes the sequence of mt19937, so a seed gives the same table on every platform.
  // A negative seed wraps to unsigned.
  std::mt19937 random(static_cast<uint32_t>(seed));
  Perm perm;
  for (uint8_t& entry : perm) entry = static_cast<uint8_t>(random());
  return perm;
}

// The low three bits give a slope from 1 to 8, the fourth its sign: hash 13 gives -6 * x.
float SimplexNoise::Grad(int hash, float x) {
  float gradient = 1.0f + (hash & 7);
  return (hash & 8 ? -gradient : gradient) * x;
}

// The lowest two bits are signs and the third swaps the axes: hash 5 gives 2 * x - y.
float SimplexNoise::Grad(int hash, float x, float y) {
  bool swapped = hash & 4;
  float u = swapped ? y : x, v = swapped ? x : y;
  return (hash & 1 ? -u : u) + (hash & 2 ? -2 * v : 2 * v);
}

// Twelve different gradients, each along two axes. The hashes 12 to 15 repeat four of them, so
// that a mask of four bits is enough: 12 gives x + y, as 0 does.
float SimplexNoise::Grad(int hash, float x, float y, float z) {
  int h = hash & 15;
  float u = h < 8 ? x : y;
  float v = h < 4 ? y : h == 12 || h == 14 ? x : z;
  return (h & 1 ? -u : u) + (h & 2 ? -v : v);
}

// Each gradient leaves out one axis: t below 8, z below 16, y below 24, and x from there on.
float SimplexNoise::Grad(int hash, float x, float y, float z, float t) {
  int h = hash & 31;
  float u = h < 24 ? x : y, v = h < 16 ? y : z, w = h < 8 ? z : t;
  return (h & 1 ? -u : u) + (h & 2 ? -v : v) + (h & 4 ? -w : w);
}

// The % operator rounds towards zero, so -1 % 256 is -1 and becomes 255 here. m must be positive.
int SimplexNoise::Mod(int x, int m) {
  int rest = x % m;
  return rest < 0 ? rest + m : rest;
}

// Both offsets lie within 1, so each end fades out just as the other is reached and no cut-off is
// needed. At a whole number x0 is 0 and x1 is -1, which makes both terms 0.
float SimplexNoise::Generate(float x, const Perm& perm) {
  int i = Floor(x);
  float x0 = x - std::floor(x), x1 = x0 - 1;  // far out, x is no int any more
  float n0 = Fourth(1 - x0 * x0) * Grad(perm[i & 255], x0);
  float n1 = Fourth(1 - x1 * x1) * Grad(perm[(i + 1) & 255], x1);
  // Halfway between ends with opposite slopes of 8, each gives 0.75^4 * 8 * 0.5 = 1.27; the factor
  // brings their sum of 2.53 to about 1.
  return 0.395f * (n0 + n1);
}

float SimplexNoise::Generate(float x, float y, const Perm& perm) {
  // The plane is skewed so that its triangles become halves of unit squares.
  constexpr float kSkew = 0.3660254f, kUnskew = 0.21132487f;
  float skew = (x + y) * kSkew;
  int i = Floor(x + skew), j = Floor(y + skew);
  // Floor keeps both numbers below 1e9 in size, so their sum still fits an int.
  float unskew = static_cast<float>(i + j) * kUnskew;
  float x0 = x - (i - unskew), y0 = y - (j - unskew);
  // The middle corner lies one step along the larger offset: the point (0.5, 0.1) of cell (0, 0)
  // takes (1, 0), while (0.1, 0.5) takes (0, 1).
  int i1 = x0 > y0, j1 = !i1;

  // Wrapped only now, because the offsets above need the true cell. The largest index is then 255
  // + 1 + 255 = 511, the last of the table.
  i = Mod(i, 256);
  j = Mod(j, 256);
  float sum = Corner(0.5f, perm[i + perm[j]], x0, y0) +
              Corner(0.5f, perm[i + i1 + perm[j + j1]], x0 - i1 + kUnskew, y0 - j1 + kUnskew) +
              Corner(0.5f, perm[i + 1 + perm[j + 1]], x0 - 1 + 2 * kUnskew, y0 - 1 + 2 * kUnskew);
  return 40 * sum;
}

float SimplexNoise::Generate(float x, float y, float z, const Perm& perm) {
  constexpr float kSkew = 1 / 3.0f, kUnskew = 1 / 6.0f;
  float skew = (x + y + z) * kSkew;
  int i = Floor(x + skew), j = Floor(y + skew), k = Floor(z + skew);
  // Added as floats, since three cell numbers near 1e9 would overflow an int.
  float unskew = (static_cast<float>(i) + j + k) * kUnskew;
  float x0 = x - (i - unskew), y0 = y - (j - unskew), z0 = z - (k - unskew);

  // From the cell's first corner to its last along the largest offset, then the middle one, then the smallest. The
  // ranks say how many of the others each offset beats.
  bool xy = x0 >= y0, yz = y0 >= z0, xz = x0 >= z0;
  // Offsets of 0.5, 0.2 and 0.3 get the ranks 2, 0 and 1. Equal offsets still get different ranks,
  // so each step adds exactly one axis.
  int xRank = xy + xz, yRank = !xy + yz, zRank = !xz + !yz;
  // Step 1 moves along the axis of rank 2, step 2 also along that of rank 1, step 3 along all. It
  // captures i, j and k by reference and may be called only once they are wrapped below.
  auto corner = [&](int step) {
    int di = xRank >= 3 - step, dj = yRank >= 3 - step, dk = zRank >= 3 - step;
    float back = step * kUnskew;
    int hash = perm[i + di + perm[j + dj + perm[k + dk]]];
    return Corner(0.6f, hash, x0 - di + back, y0 - dj + back, z0 - dk + back);
  };
  i = Mod(i, 256);
  j = Mod(j, 256);
  k = Mod(k, 256);
  return 32 * (corner(0) + corner(1) + corner(2) + corner(3));
}
