#include "engine/graphics/ShaderText.h"

#include <charconv>

#include "engine/core/Exception.h"

namespace rt {

std::string_view ShaderText::NextLine() const {
  size_t end = _text.find('\n', _at);
  return _text.substr(_at, end == std::string_view::npos ? end : end - _at);
}

bool ShaderText::ReadLine() {
  _words.clear();
  while (_words.empty() && _at < _text.size()) {
    std::string_view line = NextLine();
    _at += line.size() + 1;
    ++_line;
    for (size_t i = 0; i < line.size();) {
      if (line[i] == ' ' || line[i] == '\t' || line[i] == '\r') {
        ++i;
        continue;
      }
      if (line[i] == '#') break;
      bool quoted = line[i] == '"';
      size_t end = quoted ? line.find('"', i + 1) : line.find_first_of(" \t\r", i);
      if (quoted && end == std::string_view::npos) Refuse("a quote is open");
      if (end == std::string_view::npos) end = line.size();
      _words.emplace_back(line.substr(i + quoted, end - i - quoted));
      i = end + quoted;
    }
  }
  return !_words.empty();
}

const std::string& ShaderText::Word(size_t index) const {
  if (index >= _words.size()) Refuse("something is missing after '" + _words.back() + "'");
  return _words[index];
}

float ShaderText::Number(size_t index) const {
  const std::string& word = Word(index);
  float value = 0;
  auto result = std::from_chars(word.data(), word.data() + word.size(), value);
  if (result.ec != std::errc() || result.ptr != word.data() + word.size()) Refuse("'" + word + "' is no number");
  return value;
}

int ShaderText::Integer(size_t index, int least, int most) const {
  const std::string& word = Word(index);
  int value = 0;
  auto result = std::from_chars(word.data(), word.data() + word.size(), value);
  if (result.ec != std::errc() || result.ptr != word.data() + word.size() || value < least || value > most)
    Refuse(fmt::format("'{}' is no whole number from {} to {}", word, least, most));
  return value;
}

std::string ShaderText::ReadCode() {
  std::string code = fmt::format("#line {}\n", _line + 1);
  while (_at < _text.size()) {
    std::string_view line = NextLine();
    bool begins = false;
    for (std::string_view word : {"vertex:", "fragment:", "pass ", "kernel "}) begins |= line.starts_with(word);
    if (begins) break;
    code.append(line).push_back('\n');
    _at += line.size() + 1;
    ++_line;
  }
  return code;
}

void ShaderText::Refuse(const std::string& reason) const {
  throw InvalidDataException(fmt::format("The shader '{}' is wrong in line {}: {}", _fileName, _line, reason));
}

}  // namespace rt
