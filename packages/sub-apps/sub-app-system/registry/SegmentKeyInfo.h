#pragma once
#include <string>

#include "engine/core/Enum.h"

namespace Kestrum::Nimbo::SubAppSys {

// The key of one downloadable part of a segment: "en[s$intro]" is the segment "intro" in English, "default[s$intro]"
// what all languages share.
class SegmentKeyInfo {
 public:
  enum class PieceType { Language, SegmentType, SegmentName };
  RT_NESTED_ENUM(PieceType, Language, SegmentType, SegmentName)

  static bool IsValidSegmentFormat(std::string_view key);
  // InvalidCastException for what is no such key.
  static std::string_view GetPiece(std::string_view key, PieceType type);

  SegmentKeyInfo() = default;  // no key
  explicit SegmentKeyInfo(std::string key);

  bool IsEmpty() const { return _key.empty(); }
  std::string_view GetLanguage() const { return Piece(_langRange); }
  std::string_view GetSegmentType() const { return Piece(_typeRange); }
  std::string_view GetSegmentName() const { return Piece(_nameRange); }

 private:
  struct Range {
    size_t start = 0, end = 0;
  };
  std::string_view Piece(Range range) const {
    return std::string_view(_key).substr(range.start, range.end - range.start);
  }

  std::string _key;
  Range _langRange, _typeRange, _nameRange;
};

}  // namespace Kestrum::Nimbo::SubAppSys
