// Vectors, colours, rotations and rectangles with their operators, as scripts see them.
#include "engine/lua/LuaExport.h"
#include "engine/math/Color.h"
#include "engine/math/Quaternion.h"
#include "engine/math/Shapes.h"

namespace {

// Three numbers make an opaque colour.
template <class Colour, class Part, int Full>
Colour MakeColour(std::optional<Part> r, std::optional<Part> g, std::optional<Part> b, std::optional<Part> a) {
  // Alpha depends on whether blue was given: Color(1, 0.5, 0) gets alpha 1 and Color32(255, 0, 0)
  // gets 255, but with no numbers at all the result is 0 throughout, alpha included.
  return {r.value_or(0), g.value_or(0), b.value_or(0), a.value_or(b ? Full : 0)};
}
// Optional parameters let one constructor serve calls with none to four numbers. Full is the alpha
// of an opaque colour in the units of Part.
template <class Colour, class Part, int Full>
constexpr rt::Member MakeColourConstructor() {
  using Number = std::optional<Part>;
  return rt::detail::MakeMethod<&MakeColour<Colour, Part, Full>, void, Colour, Number, Number, Number, Number>(
      "", rt::MemberKind::Constructor);
}

}  // namespace

// Lua calls the same __mul whichever side the value stands on, so v * 2 and 2 * v each need an
// overload. Self is resolved where the macro is used, inside RT_LUA.
#define ARITHMETIC                                                                                                    \
  RT_FUNCTION(__add, [](Self a, Self b) { return a + b; }), RT_FUNCTION(__sub, [](Self a, Self b) { return a - b; }), \
      RT_FUNCTION(__mul, [](Self a, float f) { return a * f; }),                                                      \
      RT_FUNCTION(__mul, [](float f, Self a) { return a * f; })
#define VECTOR                                                                                         \
  ARITHMETIC, RT_METHOD(SqrMagnitude), RT_FUNCTION(Dot, [](Self a, Self b) { return rt::Dot(a, b); }), \
      RT_FUNCTION(Lerp, [](Self a, Self b, float t) { return rt::Lerp(a, b, t); })
// Adds to VECTOR what Vector4 goes without. Dividing works by a number alone, and the product of
// two vectors is a third overload of __mul.
#define VECTOR_OF_SPACE                                                                               \
  VECTOR, RT_METHOD(Magnitude), RT_METHOD(Normalized), RT_FUNCTION(__unm, [](Self a) { return -a; }), \
      RT_FUNCTION(__mul, [](Self a, Self b) { return a * b; }),                                       \
      RT_FUNCTION(__div, [](Self a, float f) { return a / f; }),                                      \
      RT_FUNCTION(Distance, [](Self a, Self b) { return rt::Distance(a, b); }),                       \
      RT_FUNCTION(Angle, [](Self a, Self b) { return rt::Angle(a, b); })

// With a place in space the result lies there too, and keeps its depth.
RT_LUA(rt::Vector2, VECTOR_OF_SPACE,
       RT_FUNCTION(__add,
                   [](Self a, rt::Vector3 b) {
                     // Without this overload the place in space could be read as a Vector2 and
                     // lose its z. (1, 2) + (3, 4, 5) gives (4, 6, 5).
                     return rt::Vector3{a.x, a.y} + b;
                   }),
       RT_FUNCTION(__sub, [](Self a, rt::Vector3 b) {
         // The left side has depth 0, so the depth of the right one changes its sign: (1, 2) - (3,
         // 4, 5) gives (-2, -2, -5).
         return rt::Vector3{a.x, a.y} - b;
       }));
RT_LUA(rt::Vector3, VECTOR_OF_SPACE, RT_FUNCTION(Cross, [](Self a, Self b) { return rt::Cross(a, b); }),
       RT_FUNCTION(MoveTowards, [](Self a, Self b, float step) { return rt::MoveTowards(a, b, step); }));
RT_LUA(rt::Vector4, VECTOR);
RT_LUA(rt::Vector2Int);
RT_LUA(rt::Vector3Int);
// The extra parentheses keep the commas between the template arguments from splitting the macro's
// arguments.
RT_LUA(rt::Color, (MakeColourConstructor<Self, float, 1>()), ARITHMETIC, RT_METHOD(ToHtmlRGB), RT_METHOD(ToHtmlRGBA),
       RT_FUNCTION(Parse, [](std::string text) { return Self::Parse(text); }),
       RT_FUNCTION(Lerp, [](Self a, Self b, float t) { return rt::Lerp(a, b, t); }));
// The parts are read as uint8_t, so 256 or 0.5 does not fit and no colour is made of it.
RT_LUA(rt::Color32, (MakeColourConstructor<Self, uint8_t, 255>()));
RT_LUA(rt::Quaternion, RT_METHOD(GetEulerAngles), RT_METHOD(Inverse), RT_METHOD(Identity), RT_METHOD(AngleAxis),
       RT_METHOD(FromTo), RT_FUNCTION(Euler, [](float x, float y, float z) { return Self::Euler(x, y, z); }),
       RT_FUNCTION(LookRotation,
                   [](rt::Vector3 forward, std::optional<rt::Vector3> up) {
                     // The second argument may be left out or nil; up is then Vector3::Up().
                     return Self::LookRotation(forward, up.value_or(rt::Vector3::Up()));
                   }),
       RT_FUNCTION(Slerp, [](Self a, Self b, float t) { return rt::Slerp(a, b, t); }),
       RT_FUNCTION(__mul, [](Self a, Self b) { return a * b; }),
       RT_FUNCTION(__mul, [](Self a, rt::Vector3 b) { return a * b; }));
RT_LUA(rt::Rect, RT_METHOD(Contains), RT_METHOD(Overlaps));
RT_LUA(rt::Bounds, RT_METHOD(Contains), RT_METHOD(Intersects));
RT_LUA(rt::Ray);
