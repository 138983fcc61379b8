#include "foundation/ksjson/KSJsonSource.h"

#include "engine/core/Exception.h"
#include "engine/core/WithNumber.h"
#include "engine/core/text/Text.h"
#include "engine/text/Json.h"

namespace Kestrum::Brio {

using rt::JsonKind;
using rt::Kind;

KSJsonSource::KSJsonSource(const KSJsonObject* wrapper) {
  static const rt::Box none{};
  _held = &none;
  if (!wrapper) return;
  _json = wrapper->_json;
  _wrapper = wrapper;
  _held = _json ? nullptr : &wrapper->_obj;
  _options = &wrapper->_options;
}

template <class T>
static const T* HeldAs(const rt::Box* held) {
  rt::Object* object = held ? held->GetObject() : nullptr;
  return object && &object->GetType() == &T::StaticType() ? static_cast<const T*>(object) : nullptr;
}
const KSJsonList* KSJsonSource::GetList() const { return HeldAs<KSJsonList>(_held); }
const KSJsonDictionary* KSJsonSource::GetDictionary() const { return HeldAs<KSJsonDictionary>(_held); }

size_t KSJsonSource::GetSize() const {
  if (_json) return _json->GetSize();
  const KSJsonList* list = GetList();
  return list ? list->size() : GetDictionary()->size();
}

rt::Box KSJsonSource::ToHeld() const {
  if (!_json) return _held ? *_held : rt::Box();
  if (_json->GetKind() < JsonKind::Array) return rt::ToBox(*_json);
  return GetWrapper().GetRaw();
}

const KSJsonObject& KSJsonSource::GetWrapper() const {
  if (_wrapper) return *_wrapper;
  const KSJsonObject& parent = _parent->GetWrapper();
  return *(_key ? parent.AsDictionary()->at(std::string(_key, _place)) : parent.AsList()->at(_place));
}

rt::Box KSJsonSource::Unwrap() const {
  if (_json) return rt::ToBox(*_json);
  if (!_held || _held->IsEmpty()) return {};
  if (auto* wrapper = HeldAs<KSJsonObject>(_held)) return KSJsonSource(wrapper).Unwrap();

  rt::OrderedMap<std::string, rt::Box> members;
  std::vector<rt::Box> items;
  if (const KSJsonDictionary* dictionary = GetDictionary()) {
    for (const auto& [key, value] : *dictionary) members[key] = KSJsonSource(value.Get()).Unwrap();
    return members;
  }
  if (const KSJsonList* list = GetList()) {
    for (const rt::Ref<KSJsonObject>& item : *list) items.push_back(KSJsonSource(item.Get()).Unwrap());
    return items;
  }
  // The caller's own containers: only wrappers in them are replaced.
  const rt::Type& type = *_held->GetType();
  const rt::ContainerOps& container = type.GetContainer();
  if (type.GetKind() != Kind::Map && type.GetKind() != Kind::List) return *_held;
  void* data = const_cast<void*>(_held->GetData());
  for (size_t i = 0; i < container.size(data); ++i) {
    rt::Box value(container.element(), container.at(data, i));
    if (auto* wrapper = HeldAs<KSJsonObject>(&value)) value = KSJsonSource(wrapper).Unwrap();
    if (type.GetKind() == Kind::Map)
      members[rt::Box(container.key(), container.keyAt(data, i)).ToString()] = std::move(value);
    else
      items.push_back(std::move(value));
  }
  return type.GetKind() == Kind::Map ? rt::Box(std::move(members)) : rt::Box(std::move(items));
}

struct KSJsonSource::Scalar {
  enum Kind { None, Bool, Integer, Unsigned, Real, Text, Other } kind = None;
  int64_t integer = 0;  // also of Bool and Unsigned
  double real = 0;
  std::string_view text;
};

KSJsonSource::Scalar KSJsonSource::ToScalar() const {
  Scalar scalar;
  if (_json) {
    switch (_json->GetKind()) {
      case JsonKind::Missing:
      case JsonKind::Null:
        return scalar;
      case JsonKind::False:
      case JsonKind::True:
        return {Scalar::Bool, _json->AsBool()};
      case JsonKind::Integer:
        return {Scalar::Integer, _json->AsInteger()};
      case JsonKind::Unsigned:
        return {Scalar::Unsigned, static_cast<int64_t>(_json->GetUnsigned())};
      case JsonKind::Real:
        return {Scalar::Real, 0, _json->AsReal()};
      case JsonKind::Text:
        return {Scalar::Text, 0, 0, _json->AsText()};
      default:
        return {Scalar::Other};
    }
  }
  if (!_held || _held->IsEmpty()) return scalar;
  const rt::Type& type = *_held->GetType();
  const void* data = _held->GetData();
  switch (type.GetKind()) {
    case Kind::Bool:
      return {Scalar::Bool, *static_cast<const bool*>(data)};
    case Kind::String:
      return {Scalar::Text, 0, 0, *static_cast<const std::string*>(data)};
    case Kind::Enum:
      return {Scalar::Integer, rt::EnumNumber(type, data)};
    default:
      if (const auto* decimal = _held->TryGet<rt::Decimal>()) return {Scalar::Real, 0, decimal->ToDouble()};
      scalar.kind = Scalar::Other;
      rt::WithNumber(type.GetKind(), data, [&]<class T>(const T& number) {
        if constexpr (std::is_floating_point_v<T>)
          scalar = {Scalar::Real, 0, number};
        else
          scalar = {std::is_same_v<T, uint64_t> ? Scalar::Unsigned : Scalar::Integer, static_cast<int64_t>(number)};
      });
      return scalar;
  }
}

[[noreturn]] static void ThrowCast(const char* target) {
  throw rt::InvalidCastException(std::string("the JSON value cannot be converted to ") + target);
}

bool KSJsonSource::ToBool() const {
  Scalar scalar = ToScalar();
  switch (scalar.kind) {
    case Scalar::Other:
      ThrowCast("a bool");
    case Scalar::Text: {
      std::optional<bool> value = rt::TryParseBool(scalar.text);
      if (!value)
        throw rt::FormatException("\"" + std::string(scalar.text.substr(0, 100)) + "\" is neither True nor False");
      return *value;
    }
    default:
      return scalar.integer != 0 || scalar.real != 0;
  }
}

template <class T>
T KSJsonSource::ToInteger() const {
  if (_json && _json->GetKind() == JsonKind::Integer) {
    int64_t integer = _json->AsInteger();
    if (std::in_range<T>(integer)) return static_cast<T>(integer);
  }
  Scalar scalar = ToScalar();
  __int128 number = 0;
  switch (scalar.kind) {
    case Scalar::Other:
      ThrowCast("a number");
    case Scalar::Text:
      return rt::Parse<T>(scalar.text, rt::kInteger);
    case Scalar::Unsigned:
      number = static_cast<uint64_t>(scalar.integer);
      break;
    case Scalar::Real: {
      // Halves to the even neighbour; NaN is out of range as well.
      double rounded = std::nearbyint(scalar.real);
      if (!(std::abs(rounded) < 0x1p65)) throw rt::OverflowException("the number is too large");
      number = static_cast<__int128>(rounded);
      break;
    }
    default:
      number = scalar.integer;
  }
  if (number < std::numeric_limits<T>::min() || number > std::numeric_limits<T>::max())
    throw rt::OverflowException("the number does not fit in " + std::string(rt::TypeOf<T>().GetName()));
  return static_cast<T>(number);
}
template int8_t KSJsonSource::ToInteger() const;
template uint8_t KSJsonSource::ToInteger() const;
template int16_t KSJsonSource::ToInteger() const;
template uint16_t KSJsonSource::ToInteger() const;
template int32_t KSJsonSource::ToInteger() const;
template uint32_t KSJsonSource::ToInteger() const;
template int64_t KSJsonSource::ToInteger() const;
template uint64_t KSJsonSource::ToInteger() const;

constexpr int kRealText = rt::kInteger | rt::kPoint | rt::kExponent;

double KSJsonSource::ToReal() const {
  if (_json && _json->GetKind() == JsonKind::Real) return _json->AsReal();
  Scalar scalar = ToScalar();
  switch (scalar.kind) {
    case Scalar::Other:
      ThrowCast("a number");
    case Scalar::Text:
      return rt::Parse<double>(scalar.text, kRealText);
    case Scalar::Unsigned:
      return static_cast<double>(static_cast<uint64_t>(scalar.integer));
    case Scalar::Real:
      return scalar.real;
    default:
      return static_cast<double>(scalar.integer);
  }
}
float KSJsonSource::ToFloat() const {
  Scalar scalar = ToScalar();
  // Each straight to a float, or it would be rounded twice.
  if (scalar.kind == Scalar::Text) return rt::Parse<float>(scalar.text, kRealText);
  if (scalar.kind == Scalar::Integer) return static_cast<float>(scalar.integer);
  return static_cast<float>(ToReal());
}

rt::Decimal KSJsonSource::ToDecimal() const {
  if (const auto* decimal = _held ? _held->TryGet<rt::Decimal>() : nullptr) return *decimal;
  Scalar scalar = ToScalar();
  switch (scalar.kind) {
    case Scalar::Other:
      ThrowCast("a number");
    case Scalar::Text:
      return rt::Decimal::Parse(scalar.text);
    case Scalar::Unsigned:
      return static_cast<uint64_t>(scalar.integer);
    case Scalar::Real:
      return rt::Decimal(scalar.real);
    default:
      return scalar.integer;
  }
}

char16_t KSJsonSource::ToCharacter() const {
  Scalar scalar = ToScalar();
  if (scalar.kind == Scalar::None) return 0;
  if (scalar.kind == Scalar::Integer) return ToInteger<uint16_t>();
  if (scalar.kind != Scalar::Text) ThrowCast("a character");
  std::u16string units = rt::ToUtf16(scalar.text);
  if (units.size() != 1) throw rt::FormatException("the text must be exactly one character long");
  return units[0];
}

std::optional<std::string> KSJsonSource::ToText() const {
  if (IsNone()) return std::nullopt;
  if (_json) return _json->IsText() ? std::string(_json->AsText()) : ToHeld().ToString();
  return _held->ToString();
}

}  // namespace Kestrum::Brio
