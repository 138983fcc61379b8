#include "services-2d/prefs/Serializer.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/text/DateTime.h"
#include "engine/text/Json.h"
#include "engine/text/Version.h"
#include "services-2d/util/ChangeType.h"

namespace Kestrum::Prefs {

RT_CLASS(TypeEncoder, RT_PROPERTY(Priority));
RT_CLASS(DefaultSerializer);
RT_CLASS(PrimitiveTypeEncoder, RT_BASES(TypeEncoder));
RT_CLASS(VersionTypeEncoder, RT_BASES(TypeEncoder));
RT_CLASS(JsonTypeEncoder, RT_BASES(TypeEncoder));

DefaultSerializer::DefaultSerializer()
    : encoders{rt::New<PrimitiveTypeEncoder>(), rt::New<VersionTypeEncoder>(), rt::New<JsonTypeEncoder>()} {}

void DefaultSerializer::AddTypeEncoder(const rt::Ref<ITypeEncoder>& encoder) {
  if (!encoder) throw rt::ArgumentNullException("encoder");
  std::lock_guard guard(_lock);
  if (std::ranges::count(encoders, encoder) > 0) return;
  encoders.push_back(encoder);
  std::ranges::sort(encoders, std::greater(), &ITypeEncoder::GetPriority);
}

void DefaultSerializer::RemoveTypeEncoder(const rt::Ref<ITypeEncoder>& encoder) {
  std::lock_guard guard(_lock);
  std::erase(encoders, encoder);
}

template <class F>
bool DefaultSerializer::TryEncoders(const rt::Type& type, F use) {
  std::lock_guard guard(_lock);
  for (const rt::Ref<ITypeEncoder>& encoder : std::vector(encoders)) {
    try {
      if (!encoder->IsSupport(type)) continue;
      use(*encoder);
      return true;
    } catch (const std::exception&) {
      // The next one may manage.
    }
  }
  return false;
}

rt::Box DefaultSerializer::Deserialize(const std::string& input, const rt::Type& type) {
  rt::Box value;
  if (TryEncoders(type, [&](ITypeEncoder& encoder) { value = encoder.Decode(type, input); })) return value;
  throw rt::NotSupportedException(App::Util::CannotConvert(input, type));
}

std::string DefaultSerializer::Serialize(const rt::Box& value) {
  std::string text;
  if (!value.IsEmpty() && TryEncoders(*value.GetType(), [&](ITypeEncoder& encoder) { text = encoder.Encode(value); }))
    return text;
  throw rt::NotSupportedException("Unsupported type, this value \"" + value.ToString() + "\" cannot be serialized");
}

bool PrimitiveTypeEncoder::IsSupport(const rt::Type& type) {
  return App::Util::IsConvertible(type) || type.GetKind() == rt::Kind::Enum;
}

std::string PrimitiveTypeEncoder::Encode(const rt::Box& value) {
  if (value.IsEmpty() || !IsSupport(*value.GetType())) throw rt::NotSupportedException();
  const auto* time = value.TryGet<rt::DateTime>();
  return time ? time->ToText("o") : value.ToString();
}

rt::Box PrimitiveTypeEncoder::Decode(const rt::Type& type, const std::string& input) {
  if (!IsSupport(type)) throw rt::NotSupportedException();
  if (type.GetKind() != rt::Kind::Enum) return App::Util::ChangeType(input, type);
  const std::optional<int64_t> number = rt::EnumNumber(type, input, false);
  if (!number) throw rt::FormatException(App::Util::CannotConvert(input, type));
  const rt::Box underlying = App::Util::ChangeType(*number, type.GetContainer().element());
  return rt::Box(type, underlying.GetData());
}

bool VersionTypeEncoder::IsSupport(const rt::Type& type) { return &type == &rt::TypeOf<rt::Version>(); }

std::string VersionTypeEncoder::Encode(const rt::Box& value) { return value.Get<rt::Version>().ToText(); }

rt::Box VersionTypeEncoder::Decode(const rt::Type&, const std::string& input) {
  return input.empty() ? rt::Box() : rt::Box(rt::Version::Parse(input));
}

bool JsonTypeEncoder::IsSupport(const rt::Type& type) {
  return type.GetKind() == rt::Kind::Record || type.GetKind() == rt::Kind::Object;
}

std::string JsonTypeEncoder::Encode(const rt::Box& value) try { return rt::ToJson(value); } catch (...) {
  throw rt::NotSupportedException("", std::current_exception());
}

rt::Box JsonTypeEncoder::Decode(const rt::Type& type, const std::string& input) try {
  const auto document = rt::JsonDocument::Parse(input);
  if (!document->GetRoot().IsObject()) throw rt::FormatException("no JSON object");
  rt::Box value = type.GetKind() == rt::Kind::Object ? rt::Box(type.Make()) : rt::Box::Of(type);
  rt::Object* object = value.GetObject();
  rt::FillFromJson(document->GetRoot(), type, object ? rt::Type::Cast(object, type) : value.GetData());
  return value;
} catch (...) {
  throw rt::NotSupportedException("", std::current_exception());
}

}  // namespace Kestrum::Prefs
