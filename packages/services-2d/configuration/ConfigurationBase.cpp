/*
 * Implements the reading side that all configurations share, and the view of one prefix. A typed
 * read fetches the raw value through the virtual GetProperty(key) and passes it to ConvertTo,
 * which asks the converters in order; the array readers first split the value and then convert
 * each element. A subset stores no values: it puts its prefix before a key, forwards the call to
 * its parent, and takes the prefix off again when it lists keys.
 */
#include "services-2d/configuration/ConfigurationBase.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "services-2d/configuration/DefaultTypeConverter.h"
#include "services-2d/log/LogManager.h"

namespace {
using Text = const std::string&;
}

namespace Kestrum::Modules::Configurations {

// GetString has two forms, so each is registered with its full signature; the name alone would be
// ambiguous.
RT_CLASS(ConfigurationBase, RT_METHOD(Subset), RT_METHOD(IsEmpty), RT_METHOD(ContainsKey), RT_METHOD(GetBoolean),
         RT_METHOD(GetFloat), RT_METHOD(GetDouble), RT_METHOD(GetInt), RT_METHOD(GetLong),
         RT_OVERLOAD(GetString, std::optional<std::string> (Self::*)(Text)),
         RT_OVERLOAD(GetString, std::string (Self::*)(Text, Text)));
RT_CLASS(SubsetConfiguration, RT_BASES(Self::ConfigurationBase));

namespace {

using Array = IConfiguration::Array;

// For the array readers an empty text counts as missing and gives the default. The scalar
// GetProperty does not use this, and hands an empty text to the converters.
bool IsAbsent(const rt::Box& value) { return value.IsEmpty() || value == rt::Box(""); }

// The items of a list, or the parts of a text between its commas.
Array ElementsOf(rt::Box value, const rt::Type& elementType) {
  // "1,2,3" gives the texts "1", "2" and "3"; converting them is left to the caller. The value
  // must not be empty, since its type is read below.
  if (const auto* text = value.TryGet<std::string>()) {
    const std::vector<std::string> parts = rt::Split(*text, ",");
    return Array(parts.begin(), parts.end());
  }
  if (value.GetType()->GetKind() != rt::Kind::List) {
    throw rt::FormatException(
        rt::Format(R"(This value "{0}" cannot be converted to an "{1}" array.)", value, elementType.GetName()));
  }
  const rt::ContainerOps& list = value.GetType()->GetContainer();
  Array items;
  for (size_t i = 0; i < list.size(value.GetData()); ++i)
    items.emplace_back(list.element(), list.at(value.GetData(), i));
  return items;
}

// Strips the outer braces, however many there are, and returns a view into the caller's text,
// which must outlive it.
std::string_view WithoutBraces(std::string_view text) {
  text = rt::Trim(text);
  while (text.starts_with('{')) text.remove_prefix(1);
  while (text.ends_with('}')) text.remove_suffix(1);
  return text;
}

}  // namespace

// The given list is reversed: A, B becomes B, A and then the default converter, which is the last
// resort because it is added after them.
ConfigurationBase::ConfigurationBase(const std::vector<rt::Ref<ITypeConverter>>& given)
    : converters(given.rbegin(), given.rend()) {
  converters.push_back(rt::New<DefaultTypeConverter>());
}

void ConfigurationBase::AddTypeConverter(rt::Ref<ITypeConverter> converter) {
  converters.insert(converters.begin(), std::move(converter));
}

rt::Box ConfigurationBase::ConvertTo(const rt::Type& type, const rt::Box& value) {
  try {
    // Walks a copy, so a converter that calls AddTypeConverter meanwhile does not invalidate the
    // loop. The first one that supports the type decides; if it fails, the next is not tried.
    for (const rt::Ref<ITypeConverter>& converter : std::vector(converters)) {
      if (converter->Support(type)) return converter->Convert(type, value);
    }
  } catch (...) {
    Log::LogManager::GetLogger<ConfigurationBase>()->WarnFormat(R"(This value "{0}" cannot be converted to type "{1}")",
                                                                value, type.GetName());
    // A FormatException goes on unchanged. Anything else is wrapped in one, with the original
    // inside, so callers need to catch only one type.
    if (rt::IsError<rt::FormatException>(std::current_exception())) throw;
    throw rt::FormatException(App::Util::CannotConvert(value, type), std::current_exception());
  }
  // Reached only when no converter supports the type. It lies outside the try block, so it is
  // neither logged nor turned into a FormatException.
  throw rt::NotSupportedException(App::Util::CannotConvert(value, type));
}

// Swallows only FormatException, after ConvertTo has logged it. An unsupported type still throws,
// even for a single array element.
rt::Box ConfigurationBase::TryConvert(const rt::Type& type, const rt::Box& value) {
  try {
    return ConvertTo(type, value);
  } catch (const rt::FormatException&) {
    return {};
  }
}

rt::Ref<IConfiguration> ConfigurationBase::Subset(const std::string& prefix) {
  if (prefix.empty()) throw rt::ArgumentException("the prefix is null or empty", "prefix");
  return rt::New<SubsetConfiguration>(this, prefix);
}

IConfiguration::Keys ConfigurationBase::GetKeys(const std::string& prefix) {
  // With the delimiter in the comparison, "app" matches "app.level" but not "application.level".
  // The start is captured by value because the enumerator outlives this call.
  return rt::New<App::Util::FilterEnumeratorOf<std::string>>(
      GetKeys(), [start = prefix + KEY_DELIMITER](const std::string& key) { return key.starts_with(start); });
}

rt::Box ConfigurationBase::GetProperty(const std::string& key, const rt::Type& type, const rt::Box& defaultValue) {
  const rt::Box value = GetProperty(key);
  return value.IsEmpty() ? defaultValue : ConvertTo(type, value);
}

Array ConfigurationBase::GetArray(const std::string& key, const rt::Type& type, const Array& defaultValue) {
  const rt::Box value = GetProperty(key);
  if (IsAbsent(value)) return defaultValue;
  Array elements = ElementsOf(value, type);
  // Failed elements keep their place as none, so the indexes still match those of the source.
  for (rt::Box& element : elements) element = TryConvert(type, element);
  return elements;
}

Array ConfigurationBase::GetCocosArray(const std::string& key, const rt::Type& type, const Array& defaultValue) {
  const rt::Box value = GetProperty(key);
  // Real lists, other types and missing values take the plain path, which also supplies the
  // default.
  if (IsAbsent(value) || !value.Is<std::string>()) return GetArray(key, type, defaultValue);
  Array elements;
  // {"1", "2"} loses its braces, splits into "1" and "2" with their quotes, and each part is
  // trimmed and cut by one unit at both ends, leaving 1 and 2.
  for (const std::string& part : rt::Split(WithoutBraces(*value.TryGet<std::string>()), ",")) {
    const std::string_view quoted = rt::Trim(part);
    const size_t length = rt::LengthInUnits(quoted);
    // A part shorter than two units has no room for a pair of quotes, and is left out.
    if (length < 2) continue;
    if (rt::Box element = TryConvert(type, rt::SliceUnits(quoted, 1, length - 2)); !element.IsEmpty())
      elements.push_back(std::move(element));
  }
  return elements;
}

std::string ConfigurationBase::ToString() const {
  // The key and value readers are not const, while ToString must be.
  auto& self = const_cast<ConfigurationBase&>(*this);
  std::string text = std::string(GetType().GetName()) + "{ \r\n";
  for (const std::string& key : self.GetKeys()->ToList())
    text += rt::Format("  {0} = {1}\r\n", key, self.GetProperty(key));
  return text + "}";
}

std::string SubsetConfiguration::GetParentKey(const std::string& key) const {
  // Without this check, an empty key would address the parent's key "application." for the prefix
  // "application".
  if (key.empty()) throw rt::ArgumentNullException("key");
  return prefix + KEY_DELIMITER + key;
}

std::string SubsetConfiguration::GetChildKey(const std::string& parentKey) const {
  if (!parentKey.starts_with(prefix + KEY_DELIMITER))
    throw rt::ArgumentException("The parent key '" + parentKey + "' is not in the subset.");
  // The 1 is the length of KEY_DELIMITER and must change with it. For "application",
  // "application.logLevel" is cut at 12, leaving "logLevel".
  return parentKey.substr(prefix.size() + 1);
}

IConfiguration::Keys SubsetConfiguration::GetKeys() {
  return rt::New<App::Util::TransformEnumeratorOf<std::string, std::string>>(
      parent->GetKeys(prefix), rt::Delegate<std::string(const std::string&)>(this, &SubsetConfiguration::GetChildKey));
}

void SubsetConfiguration::AddProperty(const std::string& key, const rt::Box& value) {
  parent->AddProperty(GetParentKey(key), value);
}

void SubsetConfiguration::SetProperty(const std::string& key, const rt::Box& value) {
  parent->SetProperty(GetParentKey(key), value);
}

void SubsetConfiguration::Clear() {
  // The keys are collected before the first removal, so the removals cannot disturb the walk. They
  // are already full parent keys and need no GetParentKey.
  for (const std::string& parentKey : parent->GetKeys(prefix)->ToList()) parent->RemoveProperty(parentKey);
}

}  // namespace Kestrum::Modules::Configurations
