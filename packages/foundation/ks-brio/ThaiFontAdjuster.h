#pragma once
#include <string>
#include <string_view>

// Prepares Thai text for drawing without Thai shaping: marks that would collide with a tall consonant, with one that
// reaches below the line, or with each other are replaced by the shifted variants that Thai fonts keep at U+F700 to
// U+F71A.
class ThaiFontAdjuster {
 public:
  // At least one Thai character.
  static bool IsThaiString(std::string_view text);
  static std::string Adjust(std::string_view text);

  static bool IsTop(char16_t c);       // tone marks
  static bool IsLower(char16_t c);     // vowels below
  static bool IsBase(char16_t c);      // what marks stand on
  static bool IsBaseAsc(char16_t c);   // tall consonants
  static bool IsBaseDesc(char16_t c);  // consonants with a tail below the line
  static bool IsUpper(char16_t c);     // vowels above
};
