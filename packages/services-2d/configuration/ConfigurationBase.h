#pragma once
#include "services-2d/configuration/IConfiguration.h"

namespace Kestrum::Modules::Configurations {

// The conversions and views of every configuration. A derived class only keeps the values.
class ConfigurationBase : public rt::Object, public IConfiguration {
  RT_OBJECT(ConfigurationBase)
  // Later converters are asked first, and the default one last.
  explicit ConfigurationBase(const std::vector<rt::Ref<ITypeConverter>>& converters = {});
  virtual void AddTypeConverter(rt::Ref<ITypeConverter> converter);
  // A converter's failure is logged as a warning, and thrown as a FormatException.
  virtual rt::Box ConvertTo(const rt::Type& type, const rt::Box& value);

  using IConfiguration::GetArray, IConfiguration::GetCocosArray, IConfiguration::GetKeys, IConfiguration::GetProperty;
  // Throws ArgumentException for an empty prefix. The view has converters of its own.
  rt::Ref<IConfiguration> Subset(const std::string& prefix) override;
  bool IsEmpty() override { return !GetKeys()->MoveNext(); }
  Keys GetKeys(const std::string& prefix) override;
  rt::Box GetProperty(const std::string& key, const rt::Type& type, const rt::Box& defaultValue) override;
  Array GetArray(const std::string& key, const rt::Type& type, const Array& defaultValue = {}) override;
  Array GetCocosArray(const std::string& key, const rt::Type& type, const Array& defaultValue = {}) override;
  // Gives the class's name and one line per key.
  std::string ToString() const override;

 private:
  // Gives none for a value that does not convert.
  rt::Box TryConvert(const rt::Type& type, const rt::Box& value);

  std::vector<rt::Ref<ITypeConverter>> converters;
};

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
