/*
 * Turns a configured value into the type a caller asks for. Convert sends texts wanted as truth
 * values to ParseFlag, hands whatever App::Util calls convertible to ChangeType, and looks up the
 * remaining types in kParsers, which pairs a type with a function from text to box. Support
 * answers from the same two sources, so a new table entry is announced and converted alike.
 */
#include "services-2d/configuration/DefaultTypeConverter.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"
#include "engine/math/Color.h"
#include "engine/math/Shapes.h"

namespace Kestrum::Modules::Configurations {

RT_CLASS(ITypeConverter);
RT_CLASS(DefaultTypeConverter, RT_BASES(Self::ITypeConverter));

namespace {

bool ParseFlag(std::string_view text) {
  // Only these four words count, in any letter case: the text "1" throws, although the number 2
  // becomes true by way of ChangeType.
  const std::string word = rt::ToLower(rt::Trim(text));
  if (word == "yes" || word == "true") return true;
  if (word == "no" || word == "false") return false;
  throw rt::FormatException();
}

// T is a record of floats alone.
template <class T>
rt::Box ParseFloats(std::string_view text) {
  // Trimming comes first, or the brackets of " (1, 2.5) " would not stand at the ends.
  text = rt::Trim(text);
  if (text.starts_with('(')) text.remove_prefix(1);
  if (text.ends_with(')')) text.remove_suffix(1);
  // Empty parts are dropped, so "0,0,,100,50" still gives the four numbers of a Rect.
  const std::vector<std::string> parts = rt::Split(text, ",", true);
  std::array<float, sizeof(T) / sizeof(float)> numbers;
  if (parts.size() != numbers.size()) throw rt::FormatException(rt::Format("{0} numbers are needed", numbers.size()));
  std::ranges::transform(parts, numbers.begin(), [](const std::string& part) { return rt::Parse<float>(part); });
  return std::bit_cast<T>(numbers);
}

rt::Box ParseVersion(std::string_view text) { return rt::Version::Parse(text); }

rt::Box ParseColor(std::string_view text) {
  if (auto color = rt::Color::Parse(text)) return *color;
  throw rt::FormatException("no colour");
}

struct Parser {
  rt::TypeFn type;
  rt::Box (*parse)(std::string_view text);
};
constexpr Parser kParsers[] = {{&rt::TypeOf<rt::Version>, &ParseVersion},
                               {&rt::TypeOf<rt::Color>, &ParseColor},
                               {&rt::TypeOf<rt::Vector2>, &ParseFloats<rt::Vector2>},
                               {&rt::TypeOf<rt::Vector3>, &ParseFloats<rt::Vector3>},
                               {&rt::TypeOf<rt::Vector4>, &ParseFloats<rt::Vector4>},
                               {&rt::TypeOf<rt::Rect>, &ParseFloats<rt::Rect>}};

const Parser* FindParser(const rt::Type& type) {
  // Types are compared by address, so only the very type in the table matches.
  auto found = std::ranges::find_if(kParsers, [&](const Parser& parser) { return &parser.type() == &type; });
  return found == std::end(kParsers) ? nullptr : found;
}

}  // namespace

bool DefaultTypeConverter::Support(const rt::Type& type) { return App::Util::IsConvertible(type) || FindParser(type); }

rt::Box DefaultTypeConverter::Convert(const rt::Type& type, const rt::Box& value) {
  const auto* text = value.TryGet<std::string>();
  // This has to come before the general conversion, which would otherwise get the text "yes" for a
  // Bool.
  if (text && type.GetKind() == rt::Kind::Bool) return ParseFlag(*text);
  if (App::Util::IsConvertible(type)) return App::Util::ChangeType(value, type);
  const Parser* parser = FindParser(type);
  // A value that has the wanted type already needs no text and passes as it is.
  if (parser && value.GetType() == &type) return value;
  if (!parser || !text) throw rt::FormatException(App::Util::CannotConvert(value, type));
  try {
    return parser->parse(*text);
  } catch (...) {
    throw rt::FormatException(App::Util::CannotConvert(value, type), std::current_exception());
  }
}

}  // namespace Kestrum::Modules::Configurations
