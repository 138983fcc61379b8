// Where a place across a room of that size lies on a picture that stands in its middle, as large as there is room for it
// in its own shape. Beside the picture it is outside of 0 to 1.
vec2 Fit(vec2 place, vec2 room, vec2 picture) {
  vec2 share = room / picture;
  return (place - 0.5) * share / min(share.x, share.y) + 0.5;
}
