#pragma once
#include "engine/core/OrderedMap.h"
#include "engine/graphics/GraphicsTypes.h"
#include "engine/graphics/ShaderValues.h"

namespace rt {

// Drawing order of materials: lower numbers first. Up to kLastOpaque objects are drawn front to back, above it back to
// front.
namespace RenderQueue {
constexpr int Background = 1000, Geometry = 2000, AlphaTest = 2450, LastOpaque = 2500, Transparent = 3000,
              Overlay = 4000;
}

// What a pass without the tag "LightMode" counts as.
constexpr const char* kDefaultLightMode = "SRPDefaultUnlit";

struct ShaderPass {
  std::string name;
  OrderedMap<std::string, std::string> tags;
  PassState state;
  // Each entry is a choice: the first of its keywords that is enabled is defined in the code, or none (id 0).
  std::vector<std::vector<int>> variants;
  std::string vertex, fragment;
  PropertyId lightMode = kDefaultLightMode;
};

// How surfaces are drawn: passes with fixed states and code, and the properties that materials fill in. Written as
// text:
//
//   shader "Leaf/Simple"
//   queue Transparent
//   property texture _MainTex white         white, black or clear until a material sets one
//   property color _Color 1 1 1 1           also float, int, vector
//
//   pass "Draw"
//   tag LightMode Forward                   any names
//   blend SrcAlpha OneMinusSrcAlpha         a second pair is for the alpha channel
//   depth LessEqual off                     test, and whether depth is written
//   cull Off
//   variants _ GRAY                         at most one of these keywords is defined
//   vertex:
//     out vec2 uv;
//     void main() { uv = inUV0.xy; gl_Position = ObjectToClip(inPosition.xyz); }
//   fragment:
//     ...
//
// Lines that start with '#' are comments. Code is GLSL ES 3.2 up to the next "vertex:", "fragment:" or "pass" line;
// "shared:" in front of the first pass is part of all of it. Every stage sees the functions and attributes that
// gl/Programs.cpp puts in front, and VERTEX_STAGE or FRAGMENT_STAGE. Paths name files of the app's resources:
//
//   #include "Leaf/Wind.glsl"               in code: that file's code
//   include "Leaf/Shadows.passes"           at the start of a line: lines of this format, such as whole passes
class Shader : public GraphicsResource {
  RT_OBJECT(Shader)
  Shader() = default;

  // Reads the text and makes the shader known by its name. An InvalidDataException names the file and the line.
  static Ref<Shader> Parse(std::string_view text, std::string_view fileName);
  // A built-in one or one that was read, else the resource "Shaders/<name>.shader"; none for an unknown name.
  static Ref<Shader> Find(std::string_view name);

  const std::string& GetFileName() const { return _fileName; }
  const std::vector<ShaderPass>& GetPasses() const { return _passes; }
  int FindPass(std::string_view name) const;  // -1: none
  // What the shader's properties are until a material says otherwise.
  const ShaderValues& GetDefaults() const { return _defaults; }
  int GetRenderQueue() const { return _renderQueue; }
  const OrderedMap<std::string, std::string>& GetTags() const { return _tags; }

 private:
  friend class ShaderReader;
  std::string _fileName;
  std::vector<ShaderPass> _passes;
  ShaderValues _defaults;
  OrderedMap<std::string, std::string> _tags;
  int _renderQueue = RenderQueue::Geometry;
};

// The texts of the shaders that come with the engine.
std::span<const char* const> GetBuiltInShaders();

}  // namespace rt
