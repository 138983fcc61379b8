/*
 * Converts what authors typed or linked into boxed values. ConvertVal picks a converter from a
 * table by the field's type; those for text hand it to a Reader, which parses by the C++ type
 * asked for and logs bad text under the field's name, while references are boxed as they are.
 * ConvertAll does this for a whole list and gathers the results by name.
 */
#include "sub-apps/frwk/data/SECSDataItemField.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"
#include "engine/math/Color.h"

namespace Ferrowick {
namespace {

constexpr int kAnyNumber = rt::kReal;

// Reads the texts of one field.
class Reader {
 public:
  explicit Reader(const std::string& fieldName) : _fieldName(fieldName) {}

  // The order of the branches matters: bool and uint8_t are arithmetic too and would otherwise be
  // parsed as numbers. For them "TRUE" and "1" give true, and any other text gives false without a
  // log entry.
  template <class T>
  T Read(const std::string& text) const {
    if constexpr (std::is_same_v<T, std::string>)
      return text;
    else if constexpr (std::is_same_v<T, bool> || std::is_same_v<T, uint8_t>)
      return rt::ToLower(text) == "true" || text == "1";
    else if constexpr (std::is_same_v<T, rt::Color>)
      return ReadColor(text);
    else if constexpr (std::is_arithmetic_v<T>)
      return ReadNumber<T>(text);
    else
      return ReadVector<T>(text);
  }
  // A bad text still yields an item, so the others keep their positions: "1", "x", "3" read as
  // ints give 1, 0, 3.
  template <class T>
  std::vector<T> ReadAll(const std::vector<std::string>& texts) const {
    std::vector<T> result;
    for (const std::string& text : texts) result.push_back(Read<T>(text));
    return result;
  }

 private:
  void Complain(const std::string& text) const {
    rt::LogError("在转换名为：" + _fieldName + " 的字段时遇到非法的数值：" + text);
  }
  template <class T>
  T ReadNumber(const std::string& text) const {
    // Blank text means zero and is not logged, unlike text that fails to parse.
    if (rt::IsBlank(text)) return 0;
    std::optional<T> number = rt::TryParse<T>(text, kAnyNumber);
    if (!number) Complain(text);
    return number.value_or(0);
  }
  // The first numbers of a list; nothing when one is wrong or missing.
  template <class Number, size_t N, class Parse>
  std::optional<std::array<Number, N>> ReadList(const std::string& text, Parse parse, bool readAll) const {
    if (rt::IsBlank(text)) return std::nullopt;
    std::array<Number, N> result;
    size_t count = 0;
    for (const std::string& part : rt::Split(text, std::string(1, SECSDataItemField::COMMA), true)) {
      // Vectors stop once they are full: "1,2,x" read as a Vector2 gives (1, 2), and x is never
      // parsed. Colours read on, so a bad fifth part spoils the whole text.
      if (count >= N && !readAll) break;
      std::optional<Number> number = parse(rt::Trim(part));
      if (!number) {
        // Makes the test after the loop fail even when enough numbers were read before the bad
        // one.
        count = 0;
        break;
      }
      // Surplus numbers are checked and counted but not stored.
      if (count < N) result[count] = *number;
      ++count;
    }
    // "1,2" for a Vector3 ends with a count of 2, which is below 3, so it is logged and gives no
    // result.
    if (count >= N) return result;
    Complain(text);
    return std::nullopt;
  }
  template <class V>
  V ReadVector(const std::string& text) const {
    // The number of parts follows from the size of V, and bit_cast needs both sizes to be equal. V
    // must therefore consist of nothing but floats, in the order in which authors write them.
    auto parse = [](std::string_view part) { return rt::TryParse<float>(part, kAnyNumber); };
    auto numbers = ReadList<float, sizeof(V) / sizeof(float)>(text, parse, false);
    return numbers ? std::bit_cast<V>(*numbers) : V();
  }
  rt::Color ReadColor(const std::string& text) const {
    auto parse = [](std::string_view part) {
      auto channel = rt::TryParse<int>(part);
      return channel && *channel >= 0 && *channel <= 255 ? channel : std::nullopt;
    };
    // All four channels are required: "255,0,0" without alpha is logged and gives the default
    // colour.
    auto channels = ReadList<int, 4>(text, parse, true);
    if (!channels) return {};
    auto& [r, g, b, a] = *channels;
    // Brings 0 to 255 down to 0 to 1, so 128 becomes about 0.502.
    return rt::Color{float(r), float(g), float(b), float(a)} * (1 / 255.0f);
  }

  // The field must outlive its Reader; the converters below use a Reader within a single
  // expression.
  const std::string& _fieldName;
};

template <class T>
rt::Box One(const SECSDataItemField& field) {
  return Reader(field.fieldName).Read<T>(field.value);
}
// For arrays of bools T is uint8_t, because the items of a std::vector<bool> have no addresses of
// their own.
template <class T>
rt::Box All(const SECSDataItemField& field) {
  return Reader(field.fieldName).ReadAll<T>(field.valueArr);
}
rt::Box Object(const SECSDataItemField& field) { return field.objRef; }
rt::Box Objects(const SECSDataItemField& field) { return field.objRefArr; }

// In the order of the types.
constexpr rt::Box (*converters[])(const SECSDataItemField&) = {
    &One<int>,         &One<float>,       &One<bool>,        &One<std::string>, &One<rt::Vector2>, &One<rt::Vector3>,
    &One<rt::Vector4>, &Object,           &All<int>,         &All<float>,       &All<uint8_t>,     &All<std::string>,
    &All<rt::Vector2>, &All<rt::Vector3>, &All<rt::Vector4>, &Objects,          &One<rt::Color>,   &All<rt::Color>};

}  // namespace

rt::Box SECSDataItemField::ConvertVal(const SECSDataItemField& field) {
  // The cast turns a negative type into a huge number, so one comparison guards both ends of the
  // table.
  if (size_t(field.type) < std::size(converters)) return converters[size_t(field.type)](field);
  throw rt::IndexOutOfRangeException("a field cannot be of type " + std::to_string(int(field.type)));
}

rt::OrderedMap<std::string, rt::Box> SECSDataItemField::ConvertAll(const std::vector<SECSDataItemField>& fields) {
  rt::OrderedMap<std::string, rt::Box> values;
  for (const SECSDataItemField& field : fields) {
    // A repeated field is not converted at all, so errors in its text go unlogged.
    if (values.contains(field.fieldName))
      rt::LogError("SECSData中包含重复的fieldName：" + field.fieldName);
    else
      values.insert(field.fieldName, ConvertVal(field));
  }
  return values;
}

RT_CLASS(SECSDataItemField, RT_FIELD(fieldName), RT_FIELD(type), RT_FIELD(value), RT_FIELD(valueArr), RT_FIELD(objRef),
         RT_FIELD(objRefArr));

}  // namespace Ferrowick
