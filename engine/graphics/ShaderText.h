#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/graphics/GraphicsTypes.h"

namespace rt {

// Walks through a shader's text: lines of words, and blocks of code between them.
class ShaderText {
 public:
  ShaderText(std::string_view text, std::string_view fileName) : _text(text), _fileName(fileName) {}

  // The next line's words, texts in quotes as one; false at the end. Empty lines and comments are passed over.
  bool ReadLine();
  const std::string& Word(size_t index) const;  // an error where the line is shorter
  size_t GetWordCount() const { return _words.size(); }
  float Number(size_t index) const;
  int Integer(size_t index, int least, int most) const;
  template <class E>
  E Value(size_t index) const {
    std::optional<E> value = ParseEnum<E>(Word(index));
    if (!value) Refuse("unknown word '" + Word(index) + "'");
    return *value;
  }
  // All that follows up to a line that begins another block, with its line numbers marked for the compiler.
  // A line `#include "path"` gives way to that file's code, which a stage sees once however often it is named.
  std::string ReadCode();
  // Goes on reading in that file, and after its end here.
  void Include(const std::string& path);

  [[noreturn]] void Refuse(const std::string& reason) const;

 private:
  // Where reading goes on after an included file.
  struct Place {
    std::string text, fileName;
    size_t at;
    int line, fileNumber;
  };
  std::string_view NextLine() const;
  bool LeaveInclude();
  std::string ReadIncludedCode(std::string_view line);

  std::string _text;
  std::string _fileName;
  std::vector<std::string> _words;
  size_t _at = 0;
  int _line = 0;
  int _fileNumber = 0;
  std::vector<Place> _outer;
};

}  // namespace rt
