#pragma once
#include "engine/fonts/Font.h"

namespace rt {

// What all texts share.
struct TextSettings {
  static TextSettings& Get();
  // As the engine has them. Opens the built-in font, so that the first text need not wait for it.
  static void LoadDefaults();

  Ref<Font> defaultFont;                 // for texts without one; none: the built-in one
  bool isRightAlignedForArabic = false;  // lines that run from right to left begin at the right
  bool isThai = false;                   // words are parted by Thai rules first of all

  const Ref<Font>& GetDefaultFont() const { return defaultFont ? defaultFont : Font::GetBuiltIn(); }
};

// An Arabic text with each letter in the form that its neighbours ask for, in the same order. The engine's own texts
// do that by themselves, and show both alike.
std::string ShapeArabic(std::string_view text);

}  // namespace rt
