#pragma once
#include "services-2d/prefs/Preferences.h"

namespace Kestrum::Prefs {

// A store inside the engine's own preferences. Each value lies under "<name>.<key>", enciphered ones in Base64, and the
// list of the keys under "<name>._KEYS_".
class EngineStorePreferences : public Preferences {
  RT_OBJECT(EngineStorePreferences)
  static constexpr const char* KEYS = "_KEYS_";
  EngineStorePreferences(const std::string& name, rt::Ref<ISerializer> serializer, rt::Ref<IEncryptor> encryptor);

  bool ContainsKey(const std::string& key) override;
  void Remove(const std::string& key) override;
  void RemoveAll() override;
  // Writes all of the engine's preferences, those of other stores too.
  bool Save() override;
  void Delete() override;

 protected:
  void Load() override { LoadKeys(); }
  virtual void LoadKeys();
  virtual void SaveKeys();
  // Throws for a value that cannot be deciphered.
  std::string ReadText(const std::string& key) override;
  // A value of none is kept as an empty text. The key "_KEYS_" is refused with an ArgumentException.
  void WriteText(const std::string& key, const std::optional<std::string>& text) override;

 private:
  std::string EngineKey(const std::string& key) const { return GetName() + "." + key; }

  std::vector<std::string> keys;
};

class EngineStorePreferencesFactory : public AbstractFactory {
  RT_OBJECT(EngineStorePreferencesFactory)
  using AbstractFactory::AbstractFactory;
  rt::Ref<Preferences> Create(const std::string& name) override;
};

}  // namespace Kestrum::Prefs
