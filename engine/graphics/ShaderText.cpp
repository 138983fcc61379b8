/*
 * Reads a shader as a cursor over one text, with a stack of outer texts for included files.
 * ReadLine splits a line into words that the typed getters then check, while ReadCode copies whole
 * lines up to the next block. Both advance the same position and line count, so they can be called
 * in turn. Bad input ends in Refuse, which names the current file and line.
 */
#include "engine/graphics/ShaderText.h"

#include <charconv>

#include "engine/core/Exception.h"
#include "engine/graphics/ShaderFiles.h"

namespace rt {

std::string_view ShaderText::NextLine() const {
  size_t end = _text.find('\n', _at);
  return std::string_view(_text).substr(_at, end == std::string_view::npos ? end : end - _at);
}

bool ShaderText::ReadLine() {
  _words.clear();
  // At the end of an included file this goes back to the outer one, which may be at its end too,
  // so the position is tested again.
  while (_words.empty() && (_at < _text.size() || LeaveInclude())) {
    if (_at >= _text.size()) continue;
    std::string_view line = NextLine();
    // Skips the line break as well; after a last line without one the position lies one past the
    // end, hence the tests with < and >=.
    _at += line.size() + 1;
    ++_line;
    for (size_t i = 0; i < line.size();) {
      if (line[i] == ' ' || line[i] == '\t' || line[i] == '\r') {
        ++i;
        continue;
      }
      // A # starts a comment only where a word would begin; inside a word it belongs to the word.
      if (line[i] == '#') break;
      bool quoted = line[i] == '"';
      size_t end = quoted ? line.find('"', i + 1) : line.find_first_of(" \t\r", i);
      if (quoted && end == std::string_view::npos) Refuse("a quote is open");
      if (end == std::string_view::npos) end = line.size();
      // For "a b" in quotes at 0, end is 4: three characters from 1 are kept and reading goes on
      // at 5.
      _words.emplace_back(line.substr(i + quoted, end - i - quoted));
      i = end + quoted;
    }
  }
  return !_words.empty();
}

const std::string& ShaderText::Word(size_t index) const {
  // The message quotes the last word, so a line must have been read before.
  if (index >= _words.size()) Refuse("something is missing after '" + _words.back() + "'");
  return _words[index];
}

float ShaderText::Number(size_t index) const {
  const std::string& word = Word(index);
  float value = 0;
  auto result = std::from_chars(word.data(), word.data() + word.size(), value);
  // The whole word must be used up, so "1.5f" is refused.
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
  // _line counts the lines already read, so the code begins at the next one.
  std::string code = fmt::format("#line {} {}\n", _line + 1, _fileNumber);
  while (_at < _text.size()) {
    std::string_view line = NextLine();
    bool begins = false;
    for (std::string_view word : {"vertex:", "fragment:", "pass ", "kernel ", "include "})
      begins |= line.starts_with(word);
    // The line that begins a block is left unread for the next ReadLine. Indented words don't
    // count as a beginning.
    if (begins) break;
    _at += line.size() + 1;
    ++_line;
    bool includes = line.substr(std::min(line.find_first_not_of(" \t"), line.size())).starts_with("#include");
    if (includes)
      code += ReadIncludedCode(line);
    else
      code.append(line).push_back('\n');
  }
  return code;
}

std::string ShaderText::ReadIncludedCode(std::string_view line) {
  size_t first = line.find('"'), last = line.rfind('"');
  if (first == last) Refuse("#include needs a path in quotes");
  // The line points into _text, so its path is copied before Include moves that text away.
  Include(std::string(line.substr(first + 1, last - first - 1)));
  // Nested includes restore _fileNumber before ReadCode returns, so the guard carries this file's
  // number.
  std::string code = fmt::format("#ifndef INCLUDED_{0}\n#define INCLUDED_{0}\n{1}#endif\n", _fileNumber, ReadCode());
  if (_at < _text.size()) Refuse("included code cannot begin another block");
  LeaveInclude();
  return code + fmt::format("#line {} {}\n", _line + 1, _fileNumber);
}

void ShaderText::Include(const std::string& path) {
  // All checks come before the switch, so an error names the file that includes. Looking through
  // the outer files also catches longer circles.
  if (path == _fileName || std::ranges::count(_outer, path, &Place::fileName)) Refuse("'" + path + "' includes itself");
  auto read = ShaderFiles::Get().readText;
  std::optional<std::string> text = read ? read(path) : std::nullopt;
  if (!text) Refuse("there is no file '" + path + "'");
  _outer.push_back({std::exchange(_text, std::move(*text)), std::exchange(_fileName, path), std::exchange(_at, 0),
                    std::exchange(_line, 0), std::exchange(_fileNumber, ShaderFiles::GetNumber(path))});
}

bool ShaderText::LeaveInclude() {
  if (_outer.empty()) return false;
  Place& place = _outer.back();
  _text = std::move(place.text);
  _fileName = std::move(place.fileName);
  _at = place.at;
  _line = place.line;
  _fileNumber = place.fileNumber;
  // The place is a reference into _outer, so it is emptied before it is removed.
  _outer.pop_back();
  return true;
}

void ShaderText::Refuse(const std::string& reason) const {
  throw InvalidDataException(fmt::format("The shader '{}' is wrong in line {}: {}", _fileName, _line, reason));
}

}  // namespace rt
