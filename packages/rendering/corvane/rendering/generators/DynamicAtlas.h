#pragma once
#include "engine/graphics/CommandBuffer.h"

namespace Corvane::Rendering {

// Draws textures into rectangles of one large texture, later ones over earlier ones. The caller chooses the rectangles,
// in pixels, and makes the target.
//
//   atlas.Initialize(rt::New<rt::Material>(rt::Shader::Find("Hidden/Corvane/Copy Color")));
//   atlas.Add(brush, {0, 0, 64, 64});  atlas.Generate(target);
class DynamicAtlas {
 public:
  int GetWidth() const { return m_Width; }
  void SetWidth(int width) { m_Width = std::min(width, kLargest); }
  int GetHeight() const { return m_Height; }
  void SetHeight(int height) { m_Height = std::min(height, kLargest); }
  // It reads false unless the app draws in linear colours.
  bool GetSRGB() const;
  void SetSRGB(bool srgb) { m_SRGB = srgb; }

  // Drops all entries. The material's first pass copies "_SourceTexture".
  void Initialize(const rt::Ref<rt::Material>& util);
  // A rectangle of less than a pixel is refused with an error in the log.
  void Add(const rt::Ref<rt::Texture>& texture, rt::Rect rect);
  void RemoveAll(const rt::Ref<rt::Texture>& texture);
  void Clear() { m_Entries.clear(); }

  // The first draws at once, the second only records. Both throw NullReferenceException without a material.
  void Generate(const rt::TargetId& target) const;
  void Generate(rt::CommandBuffer& command, const rt::TargetId& target) const;

 private:
  static constexpr int kLargest = 8192;
  struct Entry {
    rt::TargetId texture;
    rt::Rect viewPort;
  };

  int m_Width = 4, m_Height = 4;
  bool m_SRGB = true;
  rt::Ref<rt::Material> m_Util;
  std::vector<Entry> m_Entries;
};

}  // namespace Corvane::Rendering
