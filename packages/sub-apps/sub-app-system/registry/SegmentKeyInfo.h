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
  std::string_view GetLanguage() const { return Find(PieceType::Language); }
  std::string_view GetSegmentType() const { return Find(PieceType::SegmentType); }
  std::string_view GetSegmentName() const { return Find(PieceType::SegmentName); }

 private:
  std::string_view Find(PieceType type) const { return IsEmpty() ? std::string_view() : GetPiece(_key, type); }

  std::string _key;
};

}  // namespace Kestrum::Nimbo::SubAppSys
