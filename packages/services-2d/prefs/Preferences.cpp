#include "services-2d/prefs/Preferences.h"

#include "engine/core/StateReset.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Directory.h"
#include "engine/files/Path.h"
#include "engine/lua/LuaExport.h"
#include "services-2d/prefs/BinaryFilePreferences.h"
#include "services-2d/prefs/internal/JoinedText.h"

namespace {
using Text = const std::string&;
}
namespace Kestrum::Prefs {

RT_CLASS(AbstractFactory, RT_METHOD(Create));
RT_CLASS(Preferences, RT_PROPERTY(Name), RT_METHOD(GetPreferences), RT_METHOD(GetGlobalPreferences), RT_METHOD(SaveAll),
         RT_METHOD(ContainsKey), RT_METHOD(Remove), RT_METHOD(RemoveAll), RT_METHOD(Save), RT_METHOD(Delete),
         RT_OVERLOAD(GetString, std::optional<std::string> (Self::*)(Text)),
         RT_OVERLOAD(GetString, std::string (Self::*)(Text, Text)), RT_METHOD(GetFloat), RT_METHOD(GetDouble),
         RT_METHOD(GetBool), RT_METHOD(GetInt), RT_METHOD(GetLong), RT_METHOD(SetString), RT_METHOD(SetFloat),
         RT_METHOD(SetDouble), RT_METHOD(SetBool), RT_METHOD(SetInt), RT_METHOD(SetLong));

}  // namespace Kestrum::Prefs
RT_LUA(Kestrum::Prefs::Preferences, RT_CALL(GetFloat, Text), RT_CALL(GetDouble, Text), RT_CALL(GetBool, Text),
       RT_CALL(GetInt, Text), RT_CALL(GetLong, Text));

namespace Kestrum::Prefs {
namespace {

rt::OrderedMap<std::string, rt::Ref<Preferences>> cache;
rt::Ref<IFactory> _defaultFactory;
rt::Ref<IFactory> _factory;

const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  Preferences::ClearEverything();
  _defaultFactory = nullptr;
});

}  // namespace

AbstractFactory::AbstractFactory(rt::Ref<ISerializer> givenSerializer, rt::Ref<IEncryptor> givenEncryptor)
    : encryptor(std::move(givenEncryptor)), serializer(std::move(givenSerializer)) {
  if (!encryptor) encryptor = rt::New<DefaultEncryptor>();
  if (!serializer) serializer = rt::New<DefaultSerializer>();
}

std::string Preferences::GetRootPath() { return rt::AppFolders::GetPersistentData() + "/" + SAVE_DATA_FOLDER_NAME; }

rt::Ref<IFactory> Preferences::GetFactory() {
  if (_factory) return _factory;
  if (!_defaultFactory) _defaultFactory = rt::New<BinaryFilePreferencesFactory>();
  return _defaultFactory;
}

void Preferences::Register(rt::Ref<IFactory> factory) { _factory = std::move(factory); }

rt::Ref<Preferences> Preferences::GetPreferences(const std::string& name) {
  // Two stores of one file would overwrite each other's values.
  if (name.empty()) return GetGlobalPreferences();
  if (!cache.contains(name)) cache.insert(name, GetFactory()->Create(name));
  return cache.at(name);
}

void Preferences::RemoveCache(const std::string& name) { cache.erase(name.empty() ? GLOBAL_NAME : name); }

void Preferences::RemoveCacheAll() { cache.clear(); }

bool Preferences::SaveAll() {
  bool areSaved = true;
  for (const auto& [name, store] : rt::OrderedMap(cache)) areSaved &= store->Save();
  return areSaved;
}

void Preferences::DeleteAll() {
  for (const auto& [name, store] : rt::OrderedMap(cache)) store->Delete();
  cache.clear();
}

void Preferences::DeleteDir(const std::string& relativePath) {
  if (!relativePath.empty()) DeleteDirectory(rt::Path::CombineInside(GetRootPath(), relativePath));
}

void Preferences::DeleteDirectory(const std::string& folder) { rt::Directory::Delete(folder); }

void Preferences::ClearEverything() {
  RemoveCacheAll();
  UnRegister();
}

Preferences::Preferences(const std::string& name, rt::Ref<ISerializer> serializer, rt::Ref<IEncryptor> encryptor)
    : serializer(std::move(serializer)), encryptor(std::move(encryptor)) {
  SetName(name);
}

rt::Box Preferences::GetObject(const std::string& key, const rt::Type& type, const rt::Box& defaultValue) {
  const std::string text = ReadText(key);
  return text.empty() ? defaultValue : serializer->Deserialize(text, type);
}

void Preferences::SetObject(const std::string& key, const rt::Box& value) {
  WriteText(key, value.IsEmpty() ? std::nullopt : std::optional(serializer->Serialize(value)));
}

Preferences::Array Preferences::GetArray(const std::string& key, const rt::Type& type, const Array& defaultValue) {
  const std::string text = ReadText(key);
  if (text.empty()) return defaultValue;
  std::vector<rt::Box> values;
  for (const std::string& part : SplitParts(text, ARRAY_SEPARATOR))
    values.push_back(part.empty() ? rt::Box() : serializer->Deserialize(part, type));
  return values;
}

void Preferences::SetArray(const std::string& key, const std::vector<rt::Box>& values) {
  if (values.empty()) return WriteText(key, std::nullopt);
  std::vector<std::string> parts;
  for (const rt::Box& value : values) parts.push_back(value.IsEmpty() ? "" : serializer->Serialize(value));
  WriteText(key, JoinParts(std::move(parts), ARRAY_SEPARATOR));
}

}  // namespace Kestrum::Prefs
