#pragma once
#include "engine/files/EditedKeys.h"
#include "services-2d/prefs/Preferences.h"

namespace Kestrum::Prefs {

// A store in one file: that of the name "a/b" is "<root>/a/b.dat". The file holds the number of entries (32 bits,
// little-endian), then each key and value as its length in groups of 7 bits and its UTF-8 bytes; the whole of it passes
// through the encryptor.
//
// A damaged file gives a warning and the entries before the damage. The next Save keeps it beside the new one, as
// "b.dat.damaged". A file that cannot be read at all gives a warning too. It is tried again with every use, and not
// written before that succeeds.
class BinaryFilePreferences : public Preferences {
  RT_OBJECT(BinaryFilePreferences)
  // Loads the file. Throws IOException for a name that leads out of the root.
  BinaryFilePreferences(const std::string& name, rt::Ref<ISerializer> serializer, rt::Ref<IEncryptor> encryptor,
                        std::string root);

  bool ContainsKey(const std::string& key) override { return GetDict().contains(key); }
  void Remove(const std::string& key) override;
  void RemoveAll() override;
  // Replaces the file in one step. An empty store has no file.
  bool Save() override;
  void Delete() override;
  void Load() override;

  // Returns the file's folder with a "/" at its end.
  virtual std::string GetDirectory() const;
  virtual std::string GetFullFileName() const;

 protected:
  std::string ReadText(const std::string& key) override;
  // A value of none removes the key.
  void WriteText(const std::string& key, const std::optional<std::string>& text) override;

 private:
  using Dict = rt::OrderedMap<std::string, std::string>;
  Dict& GetDict();
  void Decode(rt::Bytes bytes, Dict& entries) const;
  static void ReadEntries(rt::Bytes bytes, Dict& entries);
  rt::Bytes WriteEntries() const;
  void KeepDamagedFile();

  const std::string root;
  Dict dict;
  rt::EditedKeys _edited;
  bool _isDamaged = false;
  bool _isUnread = false;  // the file is there, but could not be read yet
};

class BinaryFilePreferencesFactory : public AbstractFactory {
  RT_OBJECT(BinaryFilePreferencesFactory)
  using AbstractFactory::AbstractFactory;
  rt::Ref<Preferences> Create(const std::string& name) override;

  // Returns the folder of the stores' files, which is Preferences' root path while none is set.
  std::string GetRoot() const { return root.empty() ? Preferences::GetRootPath() : root; }
  void SetRoot(std::string folder) { root = std::move(folder); }

 private:
  std::string root;
};

}  // namespace Kestrum::Prefs
