#pragma once
#include "services-2d/prefs/Encryptor.h"
#include "services-2d/prefs/Serializer.h"
#include "services-2d/util/ChangeType.h"

namespace Kestrum::Prefs {

class Preferences;

// What the factories of both kinds of stores share. Their stores are enciphered unless the encryptor is set to none
// after construction.
class AbstractFactory : public rt::Object {
  RT_OBJECT(AbstractFactory)
  // For none, the default serializer and the default encryptor are taken.
  explicit AbstractFactory(rt::Ref<ISerializer> serializer = nullptr, rt::Ref<IEncryptor> encryptor = nullptr);

  virtual rt::Ref<Preferences> Create(const std::string& name) = 0;

  const rt::Ref<IEncryptor>& GetEncryptor() const { return encryptor; }
  void SetEncryptor(rt::Ref<IEncryptor> value) { encryptor = std::move(value); }
  const rt::Ref<ISerializer>& GetSerializer() const { return serializer; }
  void SetSerializer(rt::Ref<ISerializer> value) { serializer = std::move(value); }

 private:
  rt::Ref<IEncryptor> encryptor;
  rt::Ref<ISerializer> serializer;
};
using IFactory = AbstractFactory;

// A small named store of values that survives restarts, and the registry of all such stores. Main thread only.
//
//   auto prefs = Preferences::GetPreferences("farm/progress");   prefs->SetInt("level", 3);   prefs->Save();
//
// Values are kept as texts. A key that is missing or holds an empty text gives the default; a value that cannot be
// written, or read as the wanted type, throws NotSupportedException.
class Preferences : public rt::Object {
  RT_OBJECT(Preferences)
  using Array = std::optional<std::vector<rt::Box>>;
  static constexpr const char* GLOBAL_NAME = "_GLOBAL_";
  static constexpr char ARRAY_SEPARATOR = '|';
  static constexpr const char* SAVE_DATA_FOLDER_NAME = "SaveData";

  static std::string GetRootPath();
  // Returns the registered factory, or one of enciphered files under the root path.
  static rt::Ref<IFactory> GetFactory();
  // Stores that are cached already keep the settings of their own factory.
  static void Register(rt::Ref<IFactory> factory);
  static void UnRegister() { Register(nullptr); }

  // Returns the cached store of the name, which is made and loaded at the first call.
  static rt::Ref<Preferences> GetPreferences(const std::string& name);
  static rt::Ref<Preferences> GetGlobalPreferences() { return GetPreferences(GLOBAL_NAME); }
  // These drop stores without saving them.
  static void RemoveCache(const std::string& name);
  static void RemoveCacheAll();
  // Saves every cached store, and tells whether all were written.
  static bool SaveAll();
  static void DeleteAll();
  // These delete a folder with all in it: the root path, one below it, or any.
  static void DeleteSaveData() { DeleteDirectory(GetRootPath()); }
  static void DeleteDir(const std::string& relativePath);
  static void DeleteDirectory(const std::string& folder);
  static void ClearEverything();

  const std::string& GetName() const { return name; }
  void SetName(const std::string& value) { name = value.empty() ? GLOBAL_NAME : value; }

  virtual bool ContainsKey(const std::string& key) = 0;
  virtual void Remove(const std::string& key) = 0;
  virtual void RemoveAll() = 0;
  // Makes the values last. Returns false when the disk refuses, which is logged; what was saved before then stays.
  virtual bool Save() = 0;
  // Empties the store, on the disk too.
  virtual void Delete() = 0;

  virtual rt::Box GetObject(const std::string& key, const rt::Type& type, const rt::Box& defaultValue = {});
  virtual void SetObject(const std::string& key, const rt::Box& value);
  // An element that is none or an empty text reads back as none.
  virtual Array GetArray(const std::string& key, const rt::Type& type, const Array& defaultValue = {});
  virtual void SetArray(const std::string& key, const std::vector<rt::Box>& values);

  template <class T>
  T GetObject(const std::string& key, const T& defaultValue = {}) {
    return App::Util::UnboxOr(GetObject(key, App::Util::BoxedType(rt::TypeOf<T>())), defaultValue);
  }
  template <class T>
  std::optional<std::vector<T>> GetArray(const std::string& key, std::optional<std::vector<T>> defaultValue = {}) {
    const Array boxes = GetArray(key, App::Util::BoxedType(rt::TypeOf<T>()));
    return boxes ? App::Util::UnboxAll<T>(*boxes) : defaultValue;
  }
  template <class T>
  void SetArray(const std::string& key, const std::vector<T>& values) {
    SetArray(key, std::vector<rt::Box>(values.begin(), values.end()));
  }

  std::optional<std::string> GetString(const std::string& key) { return GetObject<std::optional<std::string>>(key); }
  std::string GetString(const std::string& key, const std::string& defaultValue) {
    return GetObject(key, defaultValue);
  }
  float GetFloat(const std::string& key, float defaultValue = 0) { return GetObject(key, defaultValue); }
  double GetDouble(const std::string& key, double defaultValue = 0) { return GetObject(key, defaultValue); }
  bool GetBool(const std::string& key, bool defaultValue = false) { return GetObject(key, defaultValue); }
  int GetInt(const std::string& key, int defaultValue = 0) { return GetObject(key, defaultValue); }
  int64_t GetLong(const std::string& key, int64_t defaultValue = 0) { return GetObject(key, defaultValue); }
  void SetString(const std::string& key, const std::optional<std::string>& value) { SetObject(key, value); }
  void SetFloat(const std::string& key, float value) { SetObject(key, value); }
  void SetDouble(const std::string& key, double value) { SetObject(key, value); }
  void SetBool(const std::string& key, bool value) { SetObject(key, value); }
  void SetInt(const std::string& key, int value) { SetObject(key, value); }
  void SetLong(const std::string& key, int64_t value) { SetObject(key, value); }

 protected:
  // An empty name stands for "_GLOBAL_". The encryptor may be none.
  Preferences(const std::string& name, rt::Ref<ISerializer> serializer, rt::Ref<IEncryptor> encryptor);

  virtual void Load() = 0;
  // Returns the key's text, or an empty one.
  virtual std::string ReadText(const std::string& key) = 0;
  // The text is absent for a value of none and for an empty array.
  virtual void WriteText(const std::string& key, const std::optional<std::string>& text) = 0;

  const rt::Ref<ISerializer> serializer;
  const rt::Ref<IEncryptor> encryptor;

 private:
  std::string name;
};

}  // namespace Kestrum::Prefs
