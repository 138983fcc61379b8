#include "foundation/ksjson/KSJsonConverter.h"

#include "engine/core/Exception.h"
#include "engine/core/WithNumber.h"
#include "engine/core/text/Decimal.h"
#include "engine/core/text/Text.h"
#include "engine/text/Guid.h"
#include "foundation/ksjson/KSJsonParser.h"
#include "foundation/ksjson/KSJsonSerializer.h"

namespace Kestrum::Brio {

using rt::Box;
using rt::Kind;
using rt::Type;
using TypeCache = KSJsonConversionContext::TypeCache;

static void Reset(const Type& type, void* place) {
  type.GetOps().destroy(place);
  type.GetOps().construct(place);
}

static rt::Ref<IKSJsonValueConverter> FindConverter(const Type& type) {
  for (const rt::Ref<IKSJsonValueConverter>& converter : KSJsonParser::ValueConverters) {
    if (converter->Convertable(type)) return converter;
  }
  return nullptr;
}

Box KSJsonConverter::Make(const KSJsonSource& source, const Type& type) {
  switch (type.GetKind()) {
    case Kind::Object:
      return Box(MakeObject(source, type));
    case Kind::Ref:
    case Kind::WeakRef:
      return Box(MakeObject(source, type.GetContainer().element()));
    case Kind::Optional:
      return source.IsNone() ? Box() : Make(source, type.GetContainer().element());
    case Kind::Box:
      return source.Unwrap();
    default:
      break;
  }
  Box result = Box::Of(type);
  Convert(source, type, result.GetData(), true);
  return result;
}

void KSJsonConverter::Convert(const KSJsonSource& source, const Type& type, void* place, bool isFresh) {
  if (!KSJsonParser::ValueConverters.empty() && ConvertByHandler(source, type, place)) return;
  const rt::ContainerOps& container = type.GetContainer();
  switch (type.GetKind()) {
    case Kind::Bool:
      *static_cast<bool*>(place) = source.ToBool();
      break;
    case Kind::String:
      if (const rt::JsonValue* json = source.GetJson(); json && json->IsText())
        *static_cast<std::string*>(place) = json->AsText();
      else
        *static_cast<std::string*>(place) = source.ToText().value_or("");
      break;
    case Kind::Enum:
      return ConvertEnum(source, type, place);
    case Kind::Record:
      return ConvertRecord(source, type, place, isFresh);
    case Kind::Optional:
      container.resize(place, 0);
      if (source.IsNone()) break;
      container.resize(place, 1);
      return Convert(source, container.element(), container.at(place, 0), true);
    case Kind::Ref:
    case Kind::WeakRef:
      container.set(place, MakeObject(source, container.element()).Get());
      break;
    case Kind::Box:
      *static_cast<Box*>(place) = source.Unwrap();
      break;
    case Kind::List:
      return container.fixedSize ? ConvertArray(source, type, place) : ConvertList(source, type, place);
    case Kind::Map:
      return ConvertDictionary(source, type, place);
    default: {
      const bool isNumber = rt::WithNumber(type.GetKind(), place, [&]<class T>(T& number) {
        if constexpr (std::is_same_v<T, char16_t>)
          number = source.ToCharacter();
        else if constexpr (std::is_same_v<T, float>)
          number = source.ToFloat();
        else if constexpr (std::is_same_v<T, double>)
          number = source.ToReal();
        else
          number = source.ToInteger<T>();
      });
      if (!isNumber)
        throw rt::NotSupportedException("no JSON value can become a " + std::string(type.GetFullName()));
    }
  }
}

bool KSJsonConverter::ConvertByHandler(const KSJsonSource& source, const Type& type, void* place) {
  const rt::Ref<IKSJsonValueConverter> converter = FindConverter(type);
  if (converter) type.Assign(place, converter->Convert(type, source.ToHeld()));
  return bool(converter);
}

void KSJsonConverter::ConvertEnum(const KSJsonSource& source, const Type& type, void* place) {
  std::optional<std::string> text = source.ToText();
  std::optional<int64_t> number = text ? rt::EnumNumber(type, *text, false) : std::nullopt;
  if (!number)
    throw rt::ArgumentException("\"" + text.value_or("null") + "\" is no " + std::string(type.GetFullName()));
  std::memcpy(place, &*number, type.GetSize());
}

void KSJsonConverter::ConvertRecord(const KSJsonSource& source, const Type& type, void* place, bool isFresh) {
  if (&type == &rt::TimeSpan::StaticType()) {
    *static_cast<rt::TimeSpan*>(place) = rt::TimeSpan::FromMilliseconds(source.ToReal());
  } else if (&type == &rt::DateTime::StaticType()) {
    *static_cast<rt::DateTime*>(place) = MakeDateTime(source);
  } else if (&type == &rt::Decimal::StaticType()) {
    *static_cast<rt::Decimal*>(place) = source.ToDecimal();
  } else if (source.IsDictionary()) {
    auto* handler = FindHandler(KSJsonParser::DeserializeHandlers, type);
    Box instance = handler ? handler->Instantiate(type) : Box();
    if (!instance.IsEmpty())
      type.Assign(place, instance);
    else if (!isFresh)
      Reset(type, place);
    FillMembers(source, type, place);
  } else if (source.GetHeld() && source.GetHeld()->GetType() == &type) {
    type.Assign(place, *source.GetHeld());
  } else if (&type == &rt::Guid::StaticType()) {
    *static_cast<rt::Guid*>(place) = rt::Guid::TryParse(source.ToText().value_or("")).value_or(rt::Guid());
  } else if (!isFresh) {
    Reset(type, place);
  }
}

void KSJsonConverter::ConvertItem(const KSJsonSource& source, const Type& type, const Type* itemType, void* place) {
  if (itemType && itemType != &type)
    type.Assign(place, Make(source, *itemType));
  else
    Convert(source, type, place, true);
}

void KSJsonConverter::ConvertArray(const KSJsonSource& source, const Type& type, void* place) {
  Reset(type, place);
  if (!source.IsList()) return;
  const rt::ContainerOps& array = type.GetContainer();
  size_t i = 0;
  source.ForEachItem([&](const KSJsonSource& item) {
    if (i < array.fixedSize) Convert(item, array.element(), array.at(place, i++), true);
  });
}

void KSJsonConverter::ConvertList(const KSJsonSource& source, const Type& type, void* place) {
  const rt::ContainerOps& list = type.GetContainer();
  list.resize(place, 0);
  if (!source.IsList()) return;
  try {
    const Type* itemType = nullptr;
    if (auto* handler = FindHandler(KSJsonParser::DeserializeHandlers, type))
      itemType = handler->ExtractGenericArgument(type, _context).at(0);
    list.resize(place, source.GetSize());
    size_t i = 0;
    source.ForEachItem(
        [&](const KSJsonSource& item) { ConvertItem(item, list.element(), itemType, list.at(place, i++)); });
  } catch (...) {
    rt::LogException(std::current_exception());
    list.resize(place, 0);
  }
}

void KSJsonConverter::ConvertDictionary(const KSJsonSource& source, const Type& type, void* place) {
  const rt::ContainerOps& map = type.GetContainer();
  map.resize(place, 0);
  if (!source.IsDictionary()) return;
  // Keys stay text, whatever the dictionary asks for.
  if (map.key().GetKind() != Kind::String)
    throw rt::InvalidCastException("a JSON object cannot become a dictionary with keys of type " +
                                   std::string(map.key().GetFullName()));
  try {
    const Type* valueType = nullptr;
    if (auto* handler = FindHandler(KSJsonParser::DeserializeHandlers, type))
      valueType = handler->ExtractGenericArgument(type, _context).at(1);
    source.ForEachMember([&](std::string_view key, const KSJsonSource& value) {
      std::string name(key);
      ConvertItem(value, map.element(), valueType, map.insert(place, &name));
    });
  } catch (...) {
    rt::LogException(std::current_exception());
    map.resize(place, 0);
  }
}

rt::Ref<rt::Object> KSJsonConverter::MakeObject(const KSJsonSource& source, const Type& type) {
  if (const auto converter = FindConverter(type)) {
    const Box made = converter->Convert(type, source.ToHeld());
    if (!made.IsEmpty() && !(made.GetObject() && Type::Cast(made.GetObject(), type)))
      throw rt::InvalidCastException("a value converter gave no " + std::string(type.GetFullName()));
    return made.GetObject();
  }
  if (source.IsNone()) return nullptr;
  auto* handler = FindHandler(KSJsonParser::DeserializeHandlers, type);
  if (&type == &KSJsonObject::StaticType() ||
      (handler && &handler->GetDeserializeType(type) == &KSJsonObject::StaticType()))
    return rt::New<KSJsonObject>(source.ToHeld());
  bool isHeld = &type == &KSJsonList::StaticType() || &type == &KSJsonDictionary::StaticType();
  if (!source.IsDictionary() || isHeld) {
    Box held = source.ToHeld();
    rt::Object* object = held.GetObject();
    return object && rt::Type::Cast(object, type) ? rt::Ref(object) : nullptr;
  }
  rt::Ref<rt::Object> object;
  if (handler) object = handler->Instantiate(type).Get<rt::Ref<rt::Object>>();
  if (object.IsNull()) object = type.Make();
  FillMembers(source, type, Type::Cast(object.Get(), type));
  return object;
}

rt::DateTime KSJsonConverter::MakeDateTime(const KSJsonSource& source) {
  using Format = KSJsonOptions::DateTimeFormat;
  const KSJsonOptions* options = source.GetOptions();
  if (options && !options->customDatetimeFromatString.empty())
    return rt::DateTime::ParseExact(source.ToText().value_or(""), options->customDatetimeFromatString);
  Format format = options ? options->datetimeFormat : Format::Unix;
  if (format == Format::RFC1123 || format == Format::Sortable || format == Format::Universal)
    return rt::DateTime::TryParse(source.ToText().value_or(""), true).value_or(rt::DateTime());
  const double seconds = format == Format::UnixMilliseconds ? std::trunc(source.ToReal() / 1000)
                                                            : static_cast<double>(source.ToInteger<int64_t>());
  // The first moment of all is one that was never set, wherever the device is.
  constexpr double kFirst = -62135596800, kLast = 253402300799;
  if (!(seconds >= kFirst && seconds <= kLast)) throw rt::OverflowException("the time stamp is out of range");
  return seconds == kFirst ? rt::DateTime() : rt::DateTime::FromUnixSeconds(static_cast<int64_t>(seconds)).ToLocal();
}

// Looks up the values of a record's members. They lie on the shared stack: first each member's own, then those under a
// property's name that begins in lower case.
void KSJsonConverter::FindMemberValues(const KSJsonSource& source, const TypeCache& cache, bool isFast) {
  size_t count = cache.members.size(), next = 0, base = _found.size();
  _found.resize(base + 2 * count);
  KSJsonSource *own = _found.data() + base, *lower = own + count;
  source.ForEachMember([&](std::string_view key, const KSJsonSource& value) {
    // The keys mostly come in the order of the members, so each is looked for behind the last one first.
    for (size_t looked = 0; looked < count; ++looked) {
      size_t i = next + looked < count ? next + looked : next + looked - count;
      if (cache.members[i].name != key) continue;
      own[i] = value;
      next = i + 1 < count ? i + 1 : 0;
      break;
    }
    for (size_t i = cache.fieldCount; i < count && !isFast; ++i) {
      if (cache.members[i].lowerName == key) lower[i] = value;
    }
  });
  for (size_t i = 0; i < count && !isFast; ++i) {
    if (!cache.members[i].ignoresCase) continue;
    own[i] = lower[i] = KSJsonSource();
    source.ForEachMember([&](std::string_view key, const KSJsonSource& value) {
      if (!own[i].IsPresent() && rt::EqualsIgnoringCase(key, cache.members[i].name)) own[i] = value;
    });
  }
}

void KSJsonConverter::FillMembers(const KSJsonSource& source, const Type& type, void* self) {
  const TypeCache& cache = _context.GetTypeCache(type);
  const KSJsonOptions* options = source.GetOptions();
  bool isFast = options && options->fastMode;
  size_t base = _found.size(), count = cache.members.size();
  FindMemberValues(source, cache, isFast);
  for (size_t i = 0; i < count; ++i) {
    const KSJsonConversionContext::MemberInfo& info = cache.members[i];
    if ((info.isIgnored && !isFast) || info.member->readOnly) continue;
    if (options && !options->ignoredNames.empty() &&
        std::ranges::find(options->ignoredNames, info.name) != options->ignoredNames.end())
      continue;
    KSJsonSource value = _found[base + i].IsPresent() ? _found[base + i] : _found[base + count + i];
    if (!value.IsPresent() && !(options && options->forceSetDefaultValue)) continue;
    void* owner = info.owner == &type ? self : type.Adjust(self, *info.owner);
    if (void* place = info.member->AddressIn(owner)) {
      if (value.IsPresent()) {
        Convert(value, *info.type, place, false);
        continue;
      }
      Box initial = KSJsonSerializer::GetDefaultValue(*info.type);
      if (initial.IsEmpty())
        Reset(*info.type, place);
      else
        info.type->Assign(place, initial);
    } else {
      Box changed = value.IsPresent() ? Make(value, *info.type) : KSJsonSerializer::GetDefaultValue(*info.type);
      bool needsValue = changed.IsEmpty() && (info.type->GetKind() == Kind::String ||
                                              info.type->GetKind() == Kind::List || info.type->GetKind() == Kind::Map);
      info.member->Set(owner, needsValue ? Box::Of(*info.type) : changed);
    }
  }
  _found.resize(base);
}

}  // namespace Kestrum::Brio
