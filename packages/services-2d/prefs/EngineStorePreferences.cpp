#include "services-2d/prefs/EngineStorePreferences.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/device/Preferences.h"
#include "services-2d/prefs/internal/JoinedText.h"

namespace Kestrum::Prefs {

RT_CLASS(EngineStorePreferences, RT_BASES(Preferences));
RT_CLASS(EngineStorePreferencesFactory, RT_BASES(AbstractFactory));

EngineStorePreferences::EngineStorePreferences(const std::string& name, rt::Ref<ISerializer> serializer,
                                               rt::Ref<IEncryptor> encryptor)
    : Preferences(name, std::move(serializer), std::move(encryptor)) {
  EngineStorePreferences::Load();
}

void EngineStorePreferences::LoadKeys() {
  keys = SplitParts(rt::Preferences::GetString(EngineKey(KEYS)), ',');
  std::erase(keys, "");
}

void EngineStorePreferences::SaveKeys() {
  if (keys.empty())
    rt::Preferences::DeleteKey(EngineKey(KEYS));
  else
    rt::Preferences::SetString(EngineKey(KEYS), JoinParts(keys, ','));
}

std::string EngineStorePreferences::ReadText(const std::string& key) {
  const std::string stored = rt::Preferences::GetString(EngineKey(key));
  if (stored.empty() || !encryptor) return stored;
  const rt::Bytes plain = encryptor->Decode(rt::FromBase64(stored));
  return {plain.begin(), plain.end()};
}

void EngineStorePreferences::WriteText(const std::string& key, const std::optional<std::string>& text) {
  if (key == KEYS) throw rt::ArgumentException("the store keeps its own list under this key", "key");
  const std::string plain = text.value_or("");
  rt::Preferences::SetString(EngineKey(key), encryptor ? rt::ToBase64(encryptor->Encode(plain)) : plain);
  if (std::ranges::count(keys, key) > 0) return;
  keys.push_back(key);
  SaveKeys();
}

bool EngineStorePreferences::ContainsKey(const std::string& key) { return rt::Preferences::HasKey(EngineKey(key)); }

void EngineStorePreferences::Remove(const std::string& key) {
  rt::Preferences::DeleteKey(EngineKey(key));
  if (std::erase(keys, key) > 0) SaveKeys();
}

void EngineStorePreferences::RemoveAll() {
  for (const std::string& key : std::exchange(keys, {})) rt::Preferences::DeleteKey(EngineKey(key));
  SaveKeys();
}

bool EngineStorePreferences::Save() {
  try {
    rt::Preferences::Save();
    return true;
  } catch (const rt::IOException&) {
    rt::LogException(std::current_exception());
    return false;
  }
}

void EngineStorePreferences::Delete() {
  RemoveAll();
  Save();
}

rt::Ref<Preferences> EngineStorePreferencesFactory::Create(const std::string& name) {
  return rt::New<EngineStorePreferences>(name, GetSerializer(), GetEncryptor());
}

}  // namespace Kestrum::Prefs
