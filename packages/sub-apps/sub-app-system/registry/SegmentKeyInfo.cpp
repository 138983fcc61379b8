/*
 * Splits a segment key at its first "[", the next "$" and the next "]". The constructor runs the
 * same split once, so a malformed key is refused there and not in a later getter.
 */
#include "sub-apps/sub-app-system/registry/SegmentKeyInfo.h"

#include "engine/core/Exception.h"

namespace Kestrum::Nimbo::SubAppSys {

namespace {

struct Marks {
  size_t bracket, dollar, end;
  // A miss is passed on as npos from mark to mark, so the last one tells for all three.
  bool AreValid() const { return end != std::string_view::npos; }
};

// Each looked for behind the one before.
Marks FindMarks(std::string_view key) {
  Marks marks;
  marks.bracket = key.find('[');
  marks.dollar = marks.bracket == std::string_view::npos ? marks.bracket : key.find('$', marks.bracket);
  marks.end = marks.dollar == std::string_view::npos ? marks.dollar : key.find(']', marks.dollar);
  return marks;
}

}  // namespace

bool SegmentKeyInfo::IsValidSegmentFormat(std::string_view key) { return FindMarks(key).AreValid(); }

// The result points into the key and must not outlive it. Pieces may be empty, and text behind the
// "]" is ignored.
std::string_view SegmentKeyInfo::GetPiece(std::string_view key, PieceType type) {
  Marks marks = FindMarks(key);
  if (!marks.AreValid()) throw rt::InvalidCastException("无效的附属文件key：" + std::string(key));
  // In "en[s$intro]" the marks are at 2, 4 and 10, so the name is substr(5, 5), "intro".
  auto between = [key](size_t start, size_t end) { return key.substr(start + 1, end - start - 1); };
  switch (type) {
    case PieceType::Language:
      return key.substr(0, marks.bracket);
    case PieceType::SegmentType:
      return between(marks.bracket, marks.dollar);
    case PieceType::SegmentName:
      return between(marks.dollar, marks.end);
  }
  throw rt::NotSupportedException("Unknown piece type " + std::to_string(int(type)));
}

SegmentKeyInfo::SegmentKeyInfo(std::string key) : _key(std::move(key)) {
  if (_key.empty()) throw rt::ArgumentNullException("key");
  GetPiece(_key, PieceType::Language);  // refuses what is no such key
}

}  // namespace Kestrum::Nimbo::SubAppSys
