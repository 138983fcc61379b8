#pragma once
#include "services-2d/configuration/ConfigurationBase.h"

namespace Kestrum::Modules::Configurations {

// Values of any type that code has put there.
class MemoryConfiguration : public ConfigurationBase {
  RT_OBJECT(MemoryConfiguration)
  explicit MemoryConfiguration(rt::OrderedMap<std::string, rt::Box> values = {}) : dict(std::move(values)) {}

  using ConfigurationBase::GetKeys, ConfigurationBase::GetProperty;
  bool IsEmpty() override { return dict.empty(); }
  Keys GetKeys() override;
  bool ContainsKey(const std::string& key) override { return dict.contains(key); }
  rt::Box GetProperty(const std::string& key) override { return dict.contains(key) ? dict.at(key) : rt::Box(); }
  void AddProperty(const std::string& key, const rt::Box& value) override;
  void SetProperty(const std::string& key, const rt::Box& value) override { dict[key] = value; }
  void RemoveProperty(const std::string& key) override { dict.erase(key); }
  void Clear() override { dict.clear(); }

 private:
  rt::OrderedMap<std::string, rt::Box> dict;
};

// The values of a text that has one to a line, without escapes or quotes:
//
//   # a comment, as is a line that begins with two slashes
//   application.logLevel = 2
class PropertiesConfiguration : public MemoryConfiguration {
  RT_OBJECT(PropertiesConfiguration)
  explicit PropertiesConfiguration(std::string_view text) { Load(text); }
  // Adds the text's values. Throws FormatException for a line without key or value, and AlreadyExistsException for a
  // key that is there; the lines before it stay.
  void Load(std::string_view text);
};

// A stack of configurations. A key is looked for in the composite's own memory, which takes all changes, and then in
// the others, the last added first.
class CompositeConfiguration : public ConfigurationBase {
  RT_OBJECT(CompositeConfiguration)
  explicit CompositeConfiguration(const std::vector<rt::Ref<IConfiguration>>& configurations = {});

  // Does nothing for none, and for one that is in the stack.
  void AddConfiguration(const rt::Ref<IConfiguration>& configuration);
  // The memory cannot be removed.
  void RemoveConfiguration(rt::Ref<IConfiguration> configuration);
  // Returns the one that is asked at this place, 0 being the memory, or none.
  rt::Ref<IConfiguration> GetConfiguration(int index) const;
  // Returns the one that answers for the key, or none.
  rt::Ref<IConfiguration> GetFirstConfiguration(const std::string& key) const;
  int getNumberOfConfigurations() const { return int(configurations.size()); }
  rt::Ref<IConfiguration> getMemoryConfiguration() const { return configurations.front(); }

  using ConfigurationBase::GetKeys, ConfigurationBase::GetProperty;
  Keys GetKeys() override;
  bool ContainsKey(const std::string& key) override { return bool(GetFirstConfiguration(key)); }
  rt::Box GetProperty(const std::string& key) override;
  void AddProperty(const std::string& key, const rt::Box& value) override;
  void SetProperty(const std::string& key, const rt::Box& value) override;
  void RemoveProperty(const std::string& key) override { getMemoryConfiguration()->RemoveProperty(key); }
  // Empties the memory, and takes the others out of the stack.
  void Clear() override;

 private:
  std::vector<rt::Ref<IConfiguration>> configurations{rt::New<MemoryConfiguration>()};
};

}  // namespace Kestrum::Modules::Configurations
