#pragma once
#include <optional>
#include <string_view>

namespace rt {

// Takes a pattern like "yyyy-MM-dd 'at' HH:mm" apart: runs of one letter, and the text between them.
class DatePattern {
 public:
  struct Token {
    char letter = 0;  // 0 for text
    int count = 0;
    std::string_view text;
  };
  explicit DatePattern(std::string_view pattern) : _rest(pattern) {}
  // FormatException for an open quote or a lone "\" at the end.
  std::optional<Token> Next();

 private:
  std::string_view _rest;
};

}  // namespace rt
