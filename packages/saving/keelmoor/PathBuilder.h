#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/Exception.h"

namespace Keelmoor {

// The save path that an action stands at, as in "root1.Entities/12.Transform".
class PathBuilder {
 public:
  // A Property follows a '.', a segment of a Collection a '/'.
  enum class Type : int32_t { Property = 0, Collection = 1 };

  // Pops its segment when it ends.
  class [[nodiscard]] PushScope {
   public:
    explicit PushScope(PathBuilder& builder) : _pb(builder) {}
    PushScope(const PushScope&) = delete;
    ~PushScope() { _pb.Pop(); }

   private:
    PathBuilder& _pb;
  };

  PathBuilder& Push(std::string_view segment, Type type) {
    if (segment.empty()) throw rt::ArgumentNullException("segment");
    _lengths.push_back(_text.size());
    if (!_text.empty()) _text += type == Type::Property ? '.' : '/';
    _text += segment;
    return *this;
  }
  PushScope UsePush(std::string_view segment, Type type) { return PushScope(Push(segment, type)); }
  PathBuilder& Pop() {
    if (_lengths.empty()) throw rt::InvalidOperationException("no more segments");
    _text.resize(_lengths.back());
    _lengths.pop_back();
    return *this;
  }
  std::string GetLastSegment() const {
    if (_lengths.empty()) throw rt::ArgumentOutOfRangeException("segmentIndex");
    return _text.substr(_lengths.size() == 1 ? 0 : _lengths.back() + 1);
  }
  const std::string& ToString() const { return _text; }

 private:
  std::string _text;
  std::vector<size_t> _lengths;  // of the text before each push
};

}  // namespace Keelmoor
