#include "foundation/ksjson/KSJsonFormatter.h"

namespace Kestrum::Brio {

static bool IsBlank(char c) { return c == ' ' || (c >= 9 && c <= 13); }

KSJsonFormatter::KSJsonFormatter(std::string_view str, const KSJsonOptions& options)
    : _json(str), _baseIndentStr(std::max(options.formatJsonIndentSize, 0), ' ') {}

std::string KSJsonFormatter::Format() {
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

void KSJsonFormatter::OnStructure(char c) {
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

void KSJsonFormatter::NewLine() {
  _builder += '\n';
  for (int i = 0; i < _indent; ++i) _builder += _baseIndentStr;
}

// The closing character that was just written goes to a line of its own, one level further out.
void KSJsonFormatter::MoveToNewLine() {
  char closing = _builder.back();
  _builder.pop_back();
  _indent = std::max(_indent - 1, 0);
  NewLine();
  _builder += closing;
}

char KSJsonFormatter::PeekNext() const {
  for (size_t i = _currentIndex + 1; i < _json.size(); ++i) {
    if (!IsBlank(_json[i])) return _json[i];
  }
  return '\0';
}

char KSJsonFormatter::PeekPrevious() const {
  for (size_t i = _currentIndex; i > 0; --i) {
    if (!IsBlank(_json[i - 1])) return _json[i - 1];
  }
  return '\0';
}

}  // namespace Kestrum::Brio
