# Finds edges between pixels, follows each to its ends, and blends by the areas that the true outline would cut off.
# The two tables are explained in tests/MorphologicalTables.h.
shader "Hidden/Corvane/SubpixelMorphologicalAntialiasing"
shared:
uniform sampler2D _SMAABaseTexture;
#if defined(_SMAA_PRESET_LOW)
const float kThreshold = 0.15, kCornerShare = 1.0;
const int kSearchSteps = 4, kDiagonalSteps = 0;
#elif defined(_SMAA_PRESET_MEDIUM)
const float kThreshold = 0.1, kCornerShare = 1.0;
const int kSearchSteps = 8, kDiagonalSteps = 0;
#else
const float kThreshold = 0.1, kCornerShare = 0.25;
const int kSearchSteps = 16, kDiagonalSteps = 8;
#endif

pass "Edge"
variants _ _SMAA_PRESET_LOW _SMAA_PRESET_MEDIUM
include "Corvane/Effect.pass"
fragment:
// Red marks an edge to the pixel on the left, green one to the pixel below.
#include "Corvane/Effect.glsl"
vec3 At(int x, int y) { return min(Texel(_SMAABaseTexture, ivec2(gl_FragCoord.xy) + ivec2(x, y)).rgb, 1.0); }
vec2 Contrasts(vec3 a, vec3 b, vec3 c, vec3 d) { return vec2(Largest(abs(a - b)), Largest(abs(c - d))); }
void main() {
  vec3 own = At(0, 0), left = At(-1, 0), below = At(0, -1);
  vec2 contrast = Contrasts(own, left, own, below);
  // The eye misses an edge beside one that is twice as strong.
  vec2 around = max(contrast, max(Contrasts(own, At(1, 0), own, At(0, 1)), Contrasts(left, At(-2, 0), below, At(0, -2))));
  color = vec4(step(max(kThreshold, 0.5 * max(around.x, around.y)), contrast), 0.0, 0.0);
}

pass "Blend"
variants _ _SMAA_PRESET_LOW _SMAA_PRESET_MEDIUM
include "Corvane/Effect.pass"
fragment:
// Red is the share that a pixel takes from the one below and green what that takes from it; blue and alpha are the same
// for the one on the left.
#include "Corvane/Effect.glsl"
uniform sampler2D _AreaTexture, _SearchTexture;
const int kBlock = 33;

// `along` is (1, 0) or (0, 1). The other row lies at -along.yx.
int Crosses(ivec2 place, ivec2 along) { return int(dot(Texel(_SMAABaseTexture, place).rg, vec2(along)) + 0.5); }
int CrossingBefore(ivec2 place, ivec2 along) { return Crosses(place - along.yx, along) + 2 * Crosses(place, along); }

// Returns how many more pixels the edge has in a direction, 1 or -1.
int Search(ivec2 place, ivec2 along, int direction) {
  if (direction < 0 && CrossingBefore(place, along) != 0) return 0;
  int found = 0;
  for (int i = 0; i < kSearchSteps; ++i) {
    vec2 at = vec2(place) + 0.5 + vec2(along * direction) * (float(found) + 1.25) - 0.125 * vec2(along.yx);
    vec2 edges = textureLod(_SMAABaseTexture, at / vec2(textureSize(_SMAABaseTexture, 0)), 0.0).rg;
    ivec2 entry = ivec2((along.x == 1 ? edges : edges.yx) * 32.0 + 0.5) + ivec2(direction > 0 ? kBlock : 0, 0);
    vec2 walk = texelFetch(_SearchTexture, entry, 0).rg;
    found += int(walk.r * 2.0 + 0.5);
    if (walk.g < 0.5) break;
  }
  return found;
}

// A stair of single pixels: a tread is the edge between a pixel and the other row, a riser the one on a side of it.
bool HasTread(ivec2 place, ivec2 along) { return Crosses(place, along.yx) == 1; }
bool HasRiser(ivec2 place, ivec2 along, int side) { return Crosses(place + along * max(side, 0), along) == 1; }

// Walks up (1) or down (-1) a stair that goes on towards a side. Returns the number of steps, and how far above the last
// tread the true outline lies: half a pixel where the stair goes on after a double tread or a double riser.
vec2 WalkStair(ivec2 place, ivec2 along, int side, int climb) {
  ivec2 up = along.yx * climb, toRiser = min(up, 0);
  for (int steps = 0; steps < kDiagonalSteps; ++steps) {
    ivec2 beside = place + along * side;
    if (!HasRiser(place + toRiser, along, side))
      return vec2(steps, HasTread(beside, along) && HasRiser(beside + toRiser, along, side) ? -0.5 * float(climb) : 0.0);
    if (!HasTread(beside + up, along))
      return vec2(steps, HasRiser(place + toRiser + up, along, side) && HasTread(beside + 2 * up, along) ? 0.5 * float(climb) : 0.0);
    place = beside + up;
  }
  return vec2(kDiagonalSteps, 0.0);
}

// The triangles that an outline of about 45 degrees cuts off the two pixels; nothing on a stair of fewer than 4 treads.
vec2 DiagonalShares(ivec2 place, ivec2 along, int risingSide) {
  vec2 above = WalkStair(place, along, risingSide, 1), below = WalkStair(place, along, -risingSide, -1);
  float treads = above.x + below.x + 1.0;
  vec2 legs = 0.5 + vec2(1.0, -1.0) * mix(below.y, above.y, (below.x + 0.5) / treads);
  return treads < 4.0 ? vec2(0.0) : 0.5 * legs * legs;
}

vec2 Shares(ivec2 place, ivec2 along) {
  for (int side = -1; kDiagonalSteps > 0 && side <= 1; side += 2) {
    vec2 diagonal = DiagonalShares(place, along, side);
    if (diagonal != vec2(0.0)) return diagonal;
  }
  ivec2 distances = ivec2(Search(place, along, -1), Search(place, along, 1));
  ivec2 start = place - along * distances.x, end = place + along * (distances.y + 1);
  vec2 shares = texelFetch(_AreaTexture, kBlock * ivec2(CrossingBefore(start, along), CrossingBefore(end, along)) + distances, 0).rg;
  // A crossing edge that runs on for a second pixel is a true corner, which should stay sharp.
  ivec2 nearer = distances.x <= distances.y ? start : end;
  vec2 isCorner = vec2(Crosses(nearer + along.yx, along), Crosses(nearer - 2 * along.yx, along));
  return shares * mix(vec2(1.0), vec2(kCornerShare), isCorner);
}

void main() {
  ivec2 place = ivec2(gl_FragCoord.xy);
  vec2 edges = Texel(_SMAABaseTexture, place).rg;
  color = vec4(0.0);
  if (edges.g > 0.5) color.rg = Shares(place, ivec2(1, 0));
  if (edges.r > 0.5) color.ba = Shares(place, ivec2(0, 1));
}

pass "Neighbor"
include "Corvane/Effect.pass"
fragment:
#include "Corvane/Effect.glsl"
uniform sampler2D _BlendTexture;
void main() {
  ivec2 place = ivec2(gl_FragCoord.xy);
  vec4 own = Texel(_BlendTexture, place);
  vec2 sideways = vec2(own.b, Texel(_BlendTexture, place + ivec2(1, 0)).a);
  vec2 upright = vec2(own.r, Texel(_BlendTexture, place + ivec2(0, 1)).g);
  bool isSideways = max(sideways.x, sideways.y) > max(upright.x, upright.y);
  vec2 shares = isSideways ? sideways : upright;
  ivec2 axis = isSideways ? ivec2(1, 0) : ivec2(0, 1);
  color = Texel(_SMAABaseTexture, place) * (1.0 - shares.x - shares.y) +
          Texel(_SMAABaseTexture, place - axis) * shares.x + Texel(_SMAABaseTexture, place + axis) * shares.y;
}
