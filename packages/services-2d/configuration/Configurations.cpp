/*
 * Implements three sources of settings: values in memory, values parsed from lines of text into
 * that same memory, and a stack that searches several configurations. In the stack, index 0 is
 * always its own memory configuration; every write goes there, and reads take the first
 * configuration that contains the key. A value written to the stack therefore hides those below it
 * without changing them.
 */
#include "services-2d/configuration/Configurations.h"

#include <unordered_set>

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"

namespace Kestrum::Modules::Configurations {

RT_CLASS(MemoryConfiguration, RT_BASES(Self::ConfigurationBase));
RT_CLASS(PropertiesConfiguration, RT_BASES(Self::MemoryConfiguration));
RT_CLASS(CompositeConfiguration, RT_BASES(Self::ConfigurationBase));

IConfiguration::Keys MemoryConfiguration::GetKeys() {
  // The keys are copied, so the configuration may change while a caller walks them.
  std::vector<std::string> keys;
  for (const auto& [key, value] : dict) keys.push_back(key);
  return rt::New<App::Util::ListEnumerator<std::string>>(std::move(keys));
}

void MemoryConfiguration::AddProperty(const std::string& key, const rt::Box& value) {
  if (!dict.insert(key, value)) throw AlreadyExistsException(key);
}

void PropertiesConfiguration::Load(std::string_view text) {
  for (const std::string& rawLine : rt::SplitLines(text)) {
    const std::string line(rt::Trim(rawLine));
    if (line.empty() || line.starts_with('#') || line.starts_with("//")) continue;
    const size_t mark = line.find('=');
    // The line is trimmed already, so "key = " ends with its mark and is refused like "= 2". Only
    // the first mark splits: "a=b=c" gives the key a and the value b=c.
    if (mark == std::string::npos || mark == 0 || mark + 1 == line.size())
      throw rt::FormatException("This line is not formatted correctly.line:" + line);
    const std::string key(rt::TrimEnd(line.substr(0, mark)));
    // Checked here rather than left to AddProperty, so that the message can show the line. It also
    // catches a key that occurs twice in one text.
    if (ContainsKey(key)) throw AlreadyExistsException("This key already exists.line:" + line);
    SetProperty(key, std::string(rt::TrimStart(line.substr(mark + 1))));
  }
}

CompositeConfiguration::CompositeConfiguration(const std::vector<rt::Ref<IConfiguration>>& given) {
  for (const rt::Ref<IConfiguration>& configuration : given) AddConfiguration(configuration);
}

void CompositeConfiguration::AddConfiguration(const rt::Ref<IConfiguration>& configuration) {
  // Inserting at 1 keeps the memory in front and puts the newest right behind it: adding A and
  // then B gives memory, B, A. One that is already there keeps its place.
  if (configuration && std::ranges::count(configurations, configuration) == 0)
    configurations.insert(configurations.begin() + 1, configuration);
}

// Taken by value, so the reference stays valid while erase shifts the elements.
void CompositeConfiguration::RemoveConfiguration(rt::Ref<IConfiguration> configuration) {
  if (configuration != getMemoryConfiguration()) std::erase(configurations, configuration);
}

rt::Ref<IConfiguration> CompositeConfiguration::GetConfiguration(int index) const {
  return index >= 0 && index < getNumberOfConfigurations() ? configurations[index] : nullptr;
}

rt::Ref<IConfiguration> CompositeConfiguration::GetFirstConfiguration(const std::string& key) const {
  for (const rt::Ref<IConfiguration>& configuration : configurations) {
    if (configuration->ContainsKey(key)) return configuration;
  }
  return nullptr;
}

IConfiguration::Keys CompositeConfiguration::GetKeys() {
  std::vector<std::string> keys;
  std::unordered_set<std::string> seen;
  for (const rt::Ref<IConfiguration>& configuration : configurations) {
    for (const std::string& key : configuration->GetKeys()->ToList()) {
      // A key held by several configurations is listed once, at the place of the one that answers
      // for it.
      if (seen.insert(key).second) keys.push_back(key);
    }
  }
  return rt::New<App::Util::ListEnumerator<std::string>>(std::move(keys));
}

rt::Box CompositeConfiguration::GetProperty(const std::string& key) {
  rt::Ref<IConfiguration> first = GetFirstConfiguration(key);
  return first ? first->GetProperty(key) : rt::Box();
}

void CompositeConfiguration::AddProperty(const std::string& key, const rt::Box& value) {
  // Only the memory is checked for duplicates, so a key of a lower configuration can be added and
  // then hides it.
  getMemoryConfiguration()->AddProperty(key, value);
}

void CompositeConfiguration::SetProperty(const std::string& key, const rt::Box& value) {
  getMemoryConfiguration()->SetProperty(key, value);
}

void CompositeConfiguration::Clear() {
  getMemoryConfiguration()->Clear();
  // Keeps the memory at index 0, which the other methods rely on. The configurations dropped here
  // keep their own values.
  configurations.resize(1);
}

}  // namespace Kestrum::Modules::Configurations
