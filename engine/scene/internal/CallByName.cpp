/*
 * Resolves a name on an object and passes on the arguments in the types it asks for. CallByName
 * tries a method first, then a property, then a field. Convert adapts values by way of their text,
 * and Fit handles objects given to a property or field.
 */
#include "engine/scene/internal/CallByName.h"

#include "engine/core/Exception.h"
#include "engine/core/text/Number.h"
#include "engine/host/HostApp.h"
#include "engine/scene/content/SceneReader.h"

namespace rt {
namespace {

Box Convert(const Box& value, const Type& wanted) {
  const Type* type = value.GetType();
  // Empty boxes, values of the wanted type and objects pass unchanged; the rest goes through text.
  if (!type || type == &wanted || value.GetObject()) return value;
  std::string text = value.ToString();
  switch (wanted.GetKind()) {
    case Kind::String: return text;
    case Kind::Ref: return text.empty() ? Box() : value;  // authors write none
    case Kind::Record: return value.Is<std::string>() ? SceneReader::ReadRecord(wanted, text) : value;
    // Other texts, such as "yes" or "TRUE", give false and no error.
    case Kind::Bool: return text == "True" || text == "true" || text == "1";
    case Kind::Enum: {
      auto number = EnumNumber(wanted, text, false);
      if (!number) throw FormatException("\"" + text + "\" is no " + std::string(wanted.GetName()));
      return Box(wanted, &*number);
    }
    default: {
      if (!wanted.IsNumber()) return value;
      alignas(8) std::byte number[8];
      ParseResult result = ParseNumber(text.empty() ? "0" : text, kReal, wanted, number);
      if (result != ParseResult::Good) ThrowParseError(result, text, wanted);
      return Box(wanted, number);
    }
  }
}

// An object of another class gives what it has under that name: a picture in content is a sprite, and has a texture.
Box Fit(const Box& value, std::string_view name, const Type& wanted) {
  // Without a field of that name, the object goes on as it is; a value that is found is not
  // checked against the wanted type again.
  const Ref<Object> object = value.GetObject();
  if (!object || wanted.GetKind() != Kind::Ref || object->GetType().IsSubclassOf(wanted.GetContainer().element()))
    return value;
  const Type::Found own = object->GetType().FindField(name);
  return own ? own->Get(Type::Cast(object.Get(), *own.owner)) : value;
}

}  // namespace

bool CallByName(Object& object, std::string_view name, std::span<const Box> arguments) {
  const Type& type = object.GetType();
  // Content is not the host app.
  if (type.Find(HearsHost)) return false;
  if (Type::Found method = type.FindMethod(name)) {
    std::vector<Box> converted;
    // Missing arguments become empty boxes, and surplus ones are ignored.
    for (size_t i = 0; i < method->parameterCount; ++i) {
      converted.push_back(i < arguments.size() ? Convert(arguments[i], method->parameters[i]()) : Box());
    }
    method->invoke(Type::Cast(&object, *method.owner), converted);
    return true;
  }
  Type::Found value = type.FindMember(name, MemberKind::Property);
  // A property hides a field of the same name, even if the property is hidden and the call
  // therefore returns false.
  if (!value) value = type.FindField(name);
  if (!value || value->hidden || arguments.empty()) return false;
  value->Set(Type::Cast(&object, *value.owner), Fit(Convert(arguments[0], value->GetType()), name, value->GetType()));
  return true;
}

}  // namespace rt
