#include "engine/text/Format.h"

#include "engine/core/Exception.h"

namespace rt {

std::string Format(std::string_view format, std::span<const Box> args) {
  std::string text;
  for (size_t i = 0; i < format.size(); ++i) {
    char c = format[i];
    if ((c == '{' || c == '}') && i + 1 < format.size() && format[i + 1] == c) {
      text += c;
      ++i;
      continue;
    }
    if (c != '{') {
      text += c;
      continue;
    }
    size_t end = format.find('}', i);
    if (end == std::string_view::npos) throw FormatException("Input string was not in a correct format.");
    size_t index = std::strtoul(std::string(format.substr(i + 1, end - i - 1)).c_str(), nullptr, 10);
    if (index >= args.size()) throw FormatException("Index must be less than the size of the argument list.");
    text += args[index].ToString();
    i = end;
  }
  return text;
}

}  // namespace rt
