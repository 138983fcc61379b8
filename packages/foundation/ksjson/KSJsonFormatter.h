#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "foundation/ksjson/KSJsonOptions.h"

namespace Kestrum::Brio {

// Lays compact JSON out on several lines: members and plain items on lines of their own, objects of an array one behind
// the other. It looks at characters alone, and an apostrophe counts as a quote.
class KSJsonFormatter {
 public:
  KSJsonFormatter(std::string_view str, const KSJsonOptions& options)
      : _json(str), _baseIndentStr(std::max(options.formatJsonIndentSize, 0), ' ') {}

  std::string Format() {
    if (_baseIndentStr.empty()) return std::string(_json);
    _builder.reserve(_json.size() * 2);
    for (_currentIndex = 0; _currentIndex < _json.size(); ++_currentIndex) {
      char c = _json[_currentIndex];
      if (_quoteStack.empty() && IsBlank(c)) continue;
      _builder += c;
      if (c == '"' || c == '\'') {
        if (!_quoteStack.empty() && _quoteStack.back() == c)
          _quoteStack.pop_back();
        else
          _quoteStack.push_back(c);
      } else if (c == '\\' && _currentIndex + 1 < _json.size()) {
        _builder += _json[++_currentIndex];
      } else if (_quoteStack.empty()) {
        OnStructure(c);
      }
    }
    return std::move(_builder);
  }

 private:
  static bool IsBlank(char c) { return c == ' ' || (c >= 9 && c <= 13); }

  void OnStructure(char c) {
    switch (c) {
      case ',':
        if (PeekNext() == '{')
          _builder += ' ';
        else
          NewLine();
        break;
      case ':':
        _builder += ' ';
        break;
      case '[':
        if (PeekNext() == '{') break;
        ++_indent;
        NewLine();
        break;
      case '{':
        ++_indent;
        NewLine();
        break;
      case ']':
        if (PeekPrevious() != '}') MoveToNewLine();
        break;
      case '}':
        MoveToNewLine();
        break;
    }
  }

  void NewLine() {
    _builder += '\n';
    for (int i = 0; i < _indent; ++i) _builder += _baseIndentStr;
  }

  // The closing character that was just written goes to a line of its own, one level further out.
  void MoveToNewLine() {
    char closing = _builder.back();
    _builder.pop_back();
    _indent = std::max(_indent - 1, 0);
    NewLine();
    _builder += closing;
  }

  char PeekNext() const {
    for (size_t i = _currentIndex + 1; i < _json.size(); ++i) {
      if (!IsBlank(_json[i])) return _json[i];
    }
    return '\0';
  }

  char PeekPrevious() const {
    for (size_t i = _currentIndex; i > 0; --i) {
      if (!IsBlank(_json[i - 1])) return _json[i - 1];
    }
    return '\0';
  }

  std::string_view _json;
  std::string _baseIndentStr;
  std::vector<char> _quoteStack;
  size_t _currentIndex = 0;
  int _indent = 0;
  std::string _builder;
};

}  // namespace Kestrum::Brio
