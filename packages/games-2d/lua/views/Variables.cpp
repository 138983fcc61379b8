/*
 * Converts authored variables between their stored form and typed values. The kind of a variable
 * decides where its value lives: in an asset reference, in an engine object or in text. For text
 * kinds KindOf supplies the type, the reader and the writer. Text can be plain, as an author
 * writes it, or Base64 of the value's bytes, as SetValue writes it; plain text wins when both are
 * there, so SetValue removes it. The two list classes find their entries by index or by name.
 */
#include "games-2d/lua/views/Variables.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/core/Log.h"
#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"
#include "engine/crypto/Bytes.h"
#include "engine/scene/content/Authored.h"

using rt::Serializable;
using rt::Serialized;

namespace Kestrum::Framework::Luas::Views::Variables {

RT_CLASS(AssetReference, RT_MARK(rt::Serializable), RT_FIELD(m_AssetGUID));
RT_CLASS(Variable, RT_MARK(rt::Serializable), RT_FIELD(name), RT_FIELD(objectValue), RT_FIELD(value),
         RT_FIELD(dataValue), RT_FIELD(r), RT_FIELD(variableType));
RT_CLASS(KSVariables, RT_MARK(rt::Serializable), RT_FIELD(name), RT_FIELD(objectValues).With(rt::Serialized),
         RT_FIELD(values).With(rt::Serialized), RT_FIELD(dataValues).With(rt::Serialized), RT_FIELD(variableType));
RT_CLASS(VariableArray, RT_MARK(rt::Serializable), RT_FIELD(variables));
RT_CLASS(KSVariableses, RT_MARK(rt::Serializable), RT_FIELD(kSVariableses));

namespace {

// A kind of value that is kept as text.
struct Kind {
  const rt::Type& type;
  // Expects the Base64 form; plain text goes through ReadPlain instead.
  rt::Box (*read)(const std::string& text);
  std::string (*write)(const rt::Box& value);
};

// Read is a template argument, so the lambdas capture nothing and can become plain function
// pointers. T picks the overload of GetString.
template <class T, auto Read>
Kind MakeKind() {
  return {rt::TypeOf<T>(), [](const std::string& text) -> rt::Box { return Read(text); },
          [](const rt::Box& value) { return DataConverter::GetString(value.Get<T>()); }};
}

// Covers the text kinds only. Asset references and engine objects end in the default case and
// throw, so callers sort those out first.
Kind KindOf(VariableType type) {
  using To = DataConverter;
  switch (type) {
    case VariableType::Boolean:
      return MakeKind<bool, &To::ToBoolean>();
    case VariableType::Integer:
      return MakeKind<int32_t, &To::ToInt32>();
    case VariableType::Float:
      return MakeKind<float, &To::ToSingle>();
    case VariableType::String: {
      Kind kind = MakeKind<std::string, &To::ToString>();
      // A text alone may be none.
      kind.write = [](const rt::Box& value) {
        // An empty box holds no string to get. None is written just like an empty text and reads
        // back as one.
        return value.IsEmpty() ? DataConverter::GetString(std::nullopt)
                               : DataConverter::GetString(value.Get<std::string>());
      };
      return kind;
    }
    case VariableType::Color:
      return MakeKind<rt::Color, &To::ToColor>();
    case VariableType::Vector2:
      return MakeKind<rt::Vector2, &To::ToVector2>();
    case VariableType::Vector3:
      return MakeKind<rt::Vector3, &To::ToVector3>();
    case VariableType::Vector4:
      return MakeKind<rt::Vector4, &To::ToVector4>();
    default:
      throw rt::NotSupportedException("no variable can be a " + rt::EnumName(type));
  }
}

// The class that objects of the kind have; null for the kinds that are kept as text.
const rt::Type* ObjectType(VariableType type) {
  switch (type) {
    case VariableType::Object:
      return &rt::EngineObject::StaticType();
    case VariableType::SceneObject:
      return &rt::SceneObject::StaticType();
    case VariableType::Component:
      return &rt::Component::StaticType();
    default:
      return nullptr;
  }
}

// Null passes for every class. A wrong class throws before the caller has stored anything, so the
// old value stays.
rt::Ref<rt::EngineObject> CheckObject(const rt::Box& value, const rt::Type& type) {
  const auto object = value.Get<rt::Ref<rt::EngineObject>>();
  if (!object.IsNull() && !object->GetType().IsSubclassOf(type))
    throw rt::InvalidCastException(object->ToString() + " is no " + std::string(type.GetName()));
  return object;
}

// The bytes are the value's memory as it lies, so the size, field order and byte order of the type
// are the saved format. On a little-endian machine the int32_t 1 is 01 00 00 00, which gives
// "AQAAAA==".
std::string Write(const void* value, size_t size) { return rt::ToBase64({static_cast<const uint8_t*>(value), size}); }

// Broken data cost a warning and no exception; the readers below then fall back to their defaults.
std::optional<rt::Bytes> Decode(const std::string& text) {
  try {
    return rt::FromBase64(text);
  } catch (const rt::FormatException&) {
    rt::LogWarning("The variable's data are no Base64: " + text);
    return std::nullopt;
  }
}

// Fewer bytes than T needs leave the given default whole, so three bytes for a float give 0.
// Surplus bytes are ignored.
template <class T>
T Read(const std::string& text, T value = {}) {
  const std::optional<rt::Bytes> bytes = Decode(text);
  if (bytes && bytes->size() >= sizeof(T)) std::memcpy(static_cast<void*>(&value), bytes->data(), sizeof(T));
  return value;
}

std::string ReadText(const std::string& text) {
  const rt::Bytes bytes = Decode(text).value_or(rt::Bytes());
  return {bytes.begin(), bytes.end()};
}

// Writes straight into `to`, which must be a value of that type. After a false result it may be
// partly written, so the caller has to discard it.
bool ReadPlain(const rt::Type& type, const std::string& text, void* to) {
  // "true" and "false" both succeed; any other text stores false and reports failure.
  if (type.GetKind() == rt::Kind::Bool) return (*static_cast<bool*>(to) = text == "true") || text == "false";
  if (type.IsNumber())
    return rt::ParseNumber(text, rt::kSign | rt::kPoint | rt::kExponent, type, to) == rt::ParseResult::Good;
  // The others are so many floats.
  const std::vector<std::string> words = rt::Split(text, " ", true);
  // For a type of three floats, "1 2" sets the first two and leaves the third as it was, while "1
  // 2 3 4" fails at i == 3, before writing past the end.
  for (size_t i = 0; i < words.size(); ++i) {
    if (i == type.GetSize() / sizeof(float) || !ReadPlain(rt::TypeOf<float>(), words[i], static_cast<float*>(to) + i))
      return false;
  }
  return true;
}

// Reads what an author has written.
rt::Box ReadPlain(const std::string& name, const Kind& kind, const std::string& text) {
  if (kind.type.GetKind() == rt::Kind::String) return text;
  // Reading no data makes a box of the right type that holds the default, and the parser fills its
  // memory. A failed parse may have spoilt that box, hence the fresh default below.
  if (rt::Box value = kind.read(""); ReadPlain(kind.type, text, value.GetData())) return value;
  rt::LogError("The variable " + name + " is no " + std::string(kind.type.GetName()) + ": " + text);
  return kind.read("");
}

template <class List>
const auto& At(const List& list, int index) {
  // The sign is tested first, since the cast would turn a negative index into a huge one.
  if (index < 0 || size_t(index) >= list.size()) throw rt::ArgumentOutOfRangeException("index");
  return list[index];
}

// Skips null entries and returns the first match, so a later entry of the same name is not
// reached. The names must be equal as they stand, without trimming.
template <class List>
auto FindNamed(const List& list, const std::string& name) {
  return std::ranges::find_if(list, [&](const auto& entry) { return entry && entry->GetName() == name; });
}

}  // namespace

// ---- Variable

const rt::Type& Variable::GetValueType() const {
  // This has to come first: ObjectType gives null for an asset reference, and KindOf would throw.
  if (variableType == VariableType::AssetReference) return AssetReference::StaticType();
  // An object that is set reports its own class, which can be narrower than the kind's; without
  // one the kind's class has to do.
  if (const rt::Type* base = ObjectType(variableType)) return objectValue ? objectValue->GetType() : *base;
  return KindOf(variableType).type;
}

rt::Box Variable::GetValue() const {
  if (variableType == VariableType::AssetReference) return r;
  if (ObjectType(variableType)) return objectValue;
  const Kind kind = KindOf(variableType);
  // An Integer with the value "7" gives 7 whatever dataValue holds. Only an empty value lets the
  // Base64 data count.
  return value.empty() ? kind.read(dataValue) : ReadPlain(name, kind, value);
}

void Variable::SetValue(const rt::Box& newValue) {
  if (variableType == VariableType::AssetReference)
    r = newValue.Get<rt::Ref<AssetReference>>();
  else if (const rt::Type* type = ObjectType(variableType))
    objectValue = CheckObject(newValue, *type);
  else {
    dataValue = KindOf(variableType).write(newValue);
    // GetValue prefers the plain text, so text left here would hide the new data.
    value.clear();
  }
}

// ---- KSVariables

const rt::Type& KSVariables::GetValueType() const {
  // Gives the class of the kind, not that of an entry, as the objects in one list may differ in
  // class.
  const rt::Type* type = ObjectType(variableType);
  return type ? *type : KindOf(variableType).type;
}

KSVariables::Values KSVariables::GetValue() const {
  if (ObjectType(variableType)) {
    return objectValues ? Values(objectValues->begin(), objectValues->end()) : Values();
  }
  const Kind kind = KindOf(variableType);
  Values result;
  // A list that is present but empty counts too: the result is empty and dataValues is not read.
  if (values) {
    for (const std::string& text : *values) result.push_back(ReadPlain(name, kind, text));
    return result;
  }
  // Only text kinds get here. An object kind without a list has already returned an empty result.
  if (!dataValues) throw rt::InvalidOperationException("the variable " + name + " has no values");
  for (const std::string& text : *dataValues) result.push_back(kind.read(text));
  return result;
}

// Each branch builds its new list in full before storing it, so a value that throws on the way
// leaves the variable unchanged.
void KSVariables::SetValue(const Values& newValues) {
  if (const rt::Type* type = ObjectType(variableType)) {
    std::vector<rt::Ref<rt::EngineObject>> objects;
    for (const rt::Box& value : newValues) objects.push_back(CheckObject(value, *type));
    objectValues = std::move(objects);
    return;
  }
  const Kind kind = KindOf(variableType);
  std::vector<std::string> texts;
  for (const rt::Box& value : newValues) texts.push_back(kind.write(value));
  dataValues = std::move(texts);
  // Otherwise GetValue would go on returning the authored texts.
  values.reset();
}

int KSVariables::GetSize() const {
  if (objectValues) return int(objectValues->size());
  // The same preference as in GetValue. With neither list the size is 0, where GetValue throws for
  // a text kind.
  const auto& texts = values ? values : dataValues;
  return texts ? int(texts->size()) : 0;
}

// ---- The lists

const rt::Ref<Variable>& VariableArray::operator[](int index) const { return At(variables, index); }

// An unknown name gives an empty box and no exception.
rt::Box VariableArray::Get(const std::string& name) const {
  const auto found = FindNamed(variables, name);
  return found == variables.end() ? rt::Box() : (*found)->GetValue();
}

const rt::Ref<KSVariables>& KSVariableses::operator[](int index) const { return At(kSVariableses, index); }

// An unknown name gives nullopt, which callers can tell from a variable whose list is empty.
std::optional<KSVariables::Values> KSVariableses::Get(const std::string& name) const {
  const auto found = FindNamed(kSVariableses, name);
  return found == kSVariableses.end() ? std::nullopt : std::optional((*found)->GetValue());
}

// ---- DataConverter

std::string DataConverter::GetString(bool value) { return Write(&value, sizeof value); }
std::string DataConverter::GetString(int32_t value) { return Write(&value, sizeof value); }
std::string DataConverter::GetString(float value) { return Write(&value, sizeof value); }
std::string DataConverter::GetString(const std::optional<std::string>& value) {
  return rt::ToBase64(value.value_or(""));
}
std::string DataConverter::GetString(rt::Color value) { return Write(&value, sizeof value); }
std::string DataConverter::GetString(rt::Vector2 value) { return Write(&value, sizeof value); }
std::string DataConverter::GetString(rt::Vector3 value) { return Write(&value, sizeof value); }
std::string DataConverter::GetString(rt::Vector4 value) { return Write(&value, sizeof value); }
std::string DataConverter::GetString(rt::Rect value) { return Write(&value, sizeof value); }
// Encodes the characters of the GUID, with no length or terminator; ToAssetReference turns them
// back.
std::string DataConverter::GetString(const rt::Ref<AssetReference>& value) { return rt::ToBase64(value->m_AssetGUID); }

// Reads a byte and tests it for non-zero, because copying a byte such as 2 into a bool would not
// give a valid bool.
bool DataConverter::ToBoolean(const std::string& text) { return Read<uint8_t>(text); }
int32_t DataConverter::ToInt32(const std::string& text) { return Read<int32_t>(text); }
float DataConverter::ToSingle(const std::string& text) { return Read<float>(text); }
std::string DataConverter::ToString(const std::string& text) { return ReadText(text); }
// Missing or short data give all ones here, where the other types start from their empty value.
// Plain text builds on this too: a color written as "0 0" keeps 1 in its last two parts.
rt::Color DataConverter::ToColor(const std::string& text) { return Read<rt::Color>(text, {1, 1, 1, 1}); }
rt::Vector2 DataConverter::ToVector2(const std::string& text) { return Read<rt::Vector2>(text); }
rt::Vector3 DataConverter::ToVector3(const std::string& text) { return Read<rt::Vector3>(text); }
rt::Vector4 DataConverter::ToVector4(const std::string& text) { return Read<rt::Vector4>(text); }
rt::Rect DataConverter::ToRect(const std::string& text) { return Read<rt::Rect>(text); }
// Makes a new reference on each call, so two reads of one text give different objects with equal
// GUIDs.
rt::Ref<AssetReference> DataConverter::ToAssetReference(const std::string& text) {
  auto reference = rt::New<AssetReference>();
  reference->m_AssetGUID = ReadText(text);
  return reference;
}

}  // namespace Kestrum::Framework::Luas::Views::Variables
