#pragma once
#include "engine/core/OrderedMap.h"
#include "saving/stowbin-hybrid/scene-objects/SerializeContext.h"

// Binary fields that lie apart from their engine objects, in a named library under each object's key. Main thread only.
namespace Stowbin::SceneObjectFormatting {

// The bytes of one object's fields, by the names of its properties.
using DataMap = rt::OrderedMap<std::string, std::vector<uint8_t>>;

RT_EXCEPTION(StowbinDataLibraryNotFoundException, Exception);

class IStowbinDataLibrary : public rt::Interface {
 public:
  RT_INTERFACE(IStowbinDataLibrary)
  // Returns the data stored under the key, or an empty map when the library does not have the key.
  virtual DataMap GetData(const std::string& key) = 0;
};

class EmptyStowbinDataLibrary : public rt::Object, public IStowbinDataLibrary {
  RT_OBJECT(EmptyStowbinDataLibrary)
  DataMap GetData(const std::string&) override { return {}; }
};

// The owner of a LibrarySerializeContext.
class ILibraryStowbinable : public rt::Interface {
 public:
  RT_INTERFACE(ILibraryStowbinable)
  virtual std::string GetKey() const = 0;
  virtual void UpdateKey(const std::string& baseKey) = 0;
  virtual rt::Ref<IStowbinDataLibrary> GetLibrary() = 0;
};

class StowbinDataLibraryMan {
 public:
  // Returns the library registered under the name, or null for an unknown name.
  static rt::Ref<IStowbinDataLibrary> GetLibrary(const std::string& name);
  // Replaces an earlier one of that name, without disposing of it.
  static void RegisterLibrary(const std::string& name, const rt::Ref<IStowbinDataLibrary>& library);
  // Removes the library of this name, and disposes of it if it is an rt::IDisposable.
  static void UnRegisterLibrary(const std::string& name);
};

// Takes the bytes from its owner's library at each reading. What it writes stays in memory: the engine saves only the
// key and the references.
class LibrarySerializeContext : public SerializeContextBase {
  RT_OBJECT(LibrarySerializeContext)

  const std::string& GetKey() const { return _key; }
  void SetKey(const std::string& key) { _key = key; }
  // What was last read or written; a tool can build a library from it.
  const DataMap& GetDataMap() const { return _dataMap; }

  void SetSerializedData(const std::string& propName, std::vector<uint8_t> bytes) override;
  std::span<const uint8_t> GetSerializedData(const std::string& propName) const override;

 protected:
  void OnAfterDeserializing(rt::Object& root) override { TryRetrieveDataMap(root); }

 private:
  void TryRetrieveDataMap(rt::Object& root);

  std::string _key;
  DataMap _dataMap;
};

}  // namespace Stowbin::SceneObjectFormatting
