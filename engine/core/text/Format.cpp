#include "engine/core/text/Format.h"

#include <charconv>

#include "engine/core/Exception.h"
#include "engine/core/text/Decimal.h"
#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"

namespace rt {

std::string ToText(const Box& value, std::string_view format) {
  const Type* type = value.GetType();
  if (format.empty() || !type) return value.ToString();
  if (type->IsNumber() && type->GetKind() != Kind::Char) return FormatNumber(*type, value.GetData(), format);
  if (type->GetKind() == Kind::Enum && (format == "D" || format == "X")) {
    // In hexadecimal with all digits of its width.
    std::string full = format == "X" ? "X" + std::to_string(type->GetSize() * 2) : "D";
    return FormatNumber(type->GetContainer().element(), value.GetData(), full);
  }
  if (type->GetOps().text) return type->GetOps().text(value.GetData(), format);
  return value.ToString();
}

static int TakeNumber(std::string_view& text) {
  int number = -1;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc() || number < 0 || number > 1'000'000)
    throw FormatException("Input string was not in a correct format.");
  text.remove_prefix(end - text.data());
  return number;
}

std::string Format(std::string_view format, std::span<const Box> args) {
  std::string text;
  for (size_t i = 0; i < format.size(); ++i) {
    char c = format[i];
    if (c != '{' && c != '}') {
      text += c;
      continue;
    }
    if (i + 1 < format.size() && format[i + 1] == c) {
      text += c;
      ++i;
      continue;
    }
    size_t end = format.find('}', i);
    if (c == '}' || end == std::string_view::npos) throw FormatException("Input string was not in a correct format.");
    std::string_view item = format.substr(i + 1, end - i - 1);
    i = end;

    auto skipBlanks = [&] { item.remove_prefix(std::min(item.find_first_not_of(' '), item.size())); };
    size_t index = TakeNumber(item);
    skipBlanks();
    int width = 0;
    bool left = false;
    if (item.starts_with(',')) {
      item.remove_prefix(1);
      skipBlanks();
      left = item.starts_with('-');
      if (left) item.remove_prefix(1);
      width = TakeNumber(item);
      skipBlanks();
    }
    if (!item.empty() && item[0] != ':') throw FormatException("Input string was not in a correct format.");
    if (index >= args.size())
      throw FormatException(
          "Index (zero based) must be greater than or equal to zero and less than the size of the argument list.");

    std::string value = ToText(args[index], item.empty() ? item : item.substr(1));
    size_t length = width ? LengthInUnits(value) : 0;
    size_t blanks = static_cast<size_t>(width) > length ? width - length : 0;
    if (!left) text.append(blanks, ' ');
    text += value;
    if (left) text.append(blanks, ' ');
  }
  return text;
}

}  // namespace rt
