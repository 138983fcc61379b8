#pragma once
#include "engine/core/text/Format.h"
#include "engine/text/DateTime.h"
#include "engine/text/Version.h"
#include "services-2d/util/ChangeType.h"
#include "services-2d/util/Enumerators.h"

namespace Kestrum::Modules::Configurations {

class AlreadyExistsException : public rt::Exception {
 public:
  using Exception::Exception;
  explicit AlreadyExistsException(std::exception_ptr inner) : Exception("", std::move(inner)) {}
  std::string_view GetTypeName() const override { return "AlreadyExistsException"; }
};

class ITypeConverter : public rt::Interface {
 public:
  RT_INTERFACE(ITypeConverter)
  virtual bool Support(const rt::Type& type) = 0;
  virtual rt::Box Convert(const rt::Type& type, const rt::Box& value) = 0;
};

// Settings by key, read as the type that the caller wants. The parts of a key are joined by dots.
//
//   int level = configuration->Subset("application")->GetInt("logLevel");
//
// A missing key gives the default. A value that does not convert throws FormatException, and a type that no converter
// knows NotSupportedException. Nothing is locked.
// A derived class only keeps the values.
class ConfigurationBase : public rt::Object {
  RT_OBJECT(ConfigurationBase)
  using Keys = rt::Ref<App::Util::EnumeratorOf<std::string>>;
  using Array = std::vector<rt::Box>;
  static constexpr const char* KEY_DELIMITER = ".";
  static inline const rt::Version DEFAULT_VERSION{1, 0, 0};
  static constexpr rt::DateTime DEFAULT_DATETIME{};

  // Later converters are asked first, and the default one last.
  explicit ConfigurationBase(const std::vector<rt::Ref<ITypeConverter>>& converters = {});
  virtual void AddTypeConverter(rt::Ref<ITypeConverter> converter);
  // A converter's failure is logged as a warning, and thrown as a FormatException.
  virtual rt::Box ConvertTo(const rt::Type& type, const rt::Box& value);

  // Returns a view of the keys that begin with the prefix and a dot, without these. It has converters of its own.
  // Throws ArgumentException for an empty prefix.
  virtual rt::Ref<ConfigurationBase> Subset(const std::string& prefix);
  virtual bool IsEmpty() { return !GetKeys()->MoveNext(); }
  virtual bool ContainsKey(const std::string& key) = 0;
  // These walk the keys that are there at the call: all, or those that begin with the prefix and a dot.
  virtual Keys GetKeys() = 0;
  virtual Keys GetKeys(const std::string& prefix);

  // Returns the value as it is kept, or none.
  virtual rt::Box GetProperty(const std::string& key) = 0;
  virtual rt::Box GetProperty(const std::string& key, const rt::Type& type, const rt::Box& defaultValue);
  // Reads a list, or a text like "1,2,3". An element that does not convert becomes none.
  virtual Array GetArray(const std::string& key, const rt::Type& type, const Array& defaultValue = {});
  // Reads a list, or a text like {"1", "2"}. Of a text, an element that does not convert is left out.
  virtual Array GetCocosArray(const std::string& key, const rt::Type& type, const Array& defaultValue = {});

  // Throws AlreadyExistsException when the key is there.
  virtual void AddProperty(const std::string& key, const rt::Box& value) = 0;
  virtual void SetProperty(const std::string& key, const rt::Box& value) = 0;
  virtual void RemoveProperty(const std::string& key) = 0;
  virtual void Clear() = 0;

  template <class T>
  T GetProperty(const std::string& key, const T& defaultValue) {
    return App::Util::UnboxOr(GetProperty(key, App::Util::BoxedType(rt::TypeOf<T>()), {}), defaultValue);
  }
  template <class T>
  T GetObject(const std::string& key, const T& defaultValue = {}) {
    return GetProperty<T>(key, defaultValue);
  }
  // With these two, an element of none becomes T's default.
  template <class T>
  std::vector<T> GetArray(const std::string& key, const std::vector<T>& defaultValue = {}) {
    return ReadArray(&ConfigurationBase::GetArray, key, defaultValue);
  }
  template <class T>
  std::vector<T> GetCocosArray(const std::string& key, const std::vector<T>& defaultValue = {}) {
    return ReadArray(&ConfigurationBase::GetCocosArray, key, defaultValue);
  }

  // Of texts it takes yes, true, no and false, in any letter case.
  bool GetBoolean(const std::string& key, bool defaultValue = false) { return GetObject(key, defaultValue); }
  float GetFloat(const std::string& key, float defaultValue = 0) { return GetObject(key, defaultValue); }
  double GetDouble(const std::string& key, double defaultValue = 0) { return GetObject(key, defaultValue); }
  int16_t GetShort(const std::string& key, int16_t defaultValue = 0) { return GetObject(key, defaultValue); }
  int GetInt(const std::string& key, int defaultValue = 0) { return GetObject(key, defaultValue); }
  int64_t GetLong(const std::string& key, int64_t defaultValue = 0) { return GetObject(key, defaultValue); }
  std::optional<std::string> GetString(const std::string& key) { return GetObject<std::optional<std::string>>(key); }
  std::string GetString(const std::string& key, const std::string& defaultValue) {
    return GetObject(key, defaultValue);
  }
  rt::DateTime GetDateTime(const std::string& key, rt::DateTime defaultValue = DEFAULT_DATETIME) {
    return GetObject(key, defaultValue);
  }
  rt::Version GetVersion(const std::string& key, rt::Version defaultValue = DEFAULT_VERSION) {
    return GetObject(key, defaultValue);
  }
  // Returns the key's text with the arguments in its places {0}, {1} and so on.
  std::optional<std::string> GetFormattedString(const std::string& key, const Array& arguments) {
    const std::optional<std::string> format = GetString(key);
    return format ? rt::Format(*format, std::span<const rt::Box>(arguments)) : format;
  }

  // Gives the class's name and one line per key.
  std::string ToString() const override;

 private:
  // Gives none for a value that does not convert.
  rt::Box TryConvert(const rt::Type& type, const rt::Box& value);
  template <class T>
  std::vector<T> ReadArray(Array (ConfigurationBase::*read)(const std::string&, const rt::Type&, const Array&),
                           const std::string& key, const std::vector<T>& defaultValue) {
    if constexpr (!std::is_same_v<T, bool>) {
      if (rt::Box kept = GetProperty(key); kept.Is<std::vector<T>>()) return kept.Get<std::vector<T>>();
    }
    const Array fallback(defaultValue.begin(), defaultValue.end());
    return App::Util::UnboxAll<T>((this->*read)(key, App::Util::BoxedType(rt::TypeOf<T>()), fallback));
  }

  std::vector<rt::Ref<ITypeConverter>> converters;
};
using IConfiguration = ConfigurationBase;

// The keys of a parent that begin with a prefix and a dot, without these. Changes go to the parent.
class SubsetConfiguration : public ConfigurationBase {
  RT_OBJECT(SubsetConfiguration)
  SubsetConfiguration(rt::Ref<ConfigurationBase> parent, std::string prefix)
      : prefix(std::move(prefix)), parent(std::move(parent)) {}

  using ConfigurationBase::GetKeys, ConfigurationBase::GetProperty;
  rt::Ref<IConfiguration> Subset(const std::string& more) override { return parent->Subset(GetParentKey(more)); }
  Keys GetKeys() override;
  bool ContainsKey(const std::string& key) override { return parent->ContainsKey(GetParentKey(key)); }
  rt::Box GetProperty(const std::string& key) override { return parent->GetProperty(GetParentKey(key)); }
  void AddProperty(const std::string& key, const rt::Box& value) override;
  void SetProperty(const std::string& key, const rt::Box& value) override;
  void RemoveProperty(const std::string& key) override { parent->RemoveProperty(GetParentKey(key)); }
  void Clear() override;

 private:
  // Throws ArgumentNullException for an empty key.
  std::string GetParentKey(const std::string& key) const;
  std::string GetChildKey(const std::string& parentKey) const;

  const std::string prefix;
  const rt::Ref<ConfigurationBase> parent;
};

}  // namespace Kestrum::Modules::Configurations
