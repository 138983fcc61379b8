#pragma once
#include <unordered_map>

#include "engine/files/Stream.h"
#include "services-2d/base/security/Cryptography.h"

// The readers of Lua scripts, in a bundle or as separate files. They never decipher. Main thread only.
//
// A bundle is made of 32-bit little-endian numbers and bytes; its entries have no names but those of the folder's map:
//
//   count   offset of each entry   ...   length of an entry, its bytes   ...
//
// From map version 1.0.1 on, a first byte of 0, 1 or 2 is no part of the script but tells its cipher, as an ESecurity.
namespace Tovu::LuaBundle {

using ESecurity = ::Kestrum::Framework::Base::Security::ESecurity;

enum class LuaLoadType : int32_t { Addressable, LuaBinMemoryCache, LuaBinSteam, Directory };
RT_ENUM(LuaLoadType, Addressable, LuaBinMemoryCache, LuaBinSteam, Directory)

// A script with its cipher. The type is the entry's first byte, also where that is no ESecurity but part of the script.
struct LuaScriptData {
  std::optional<rt::Bytes> Bytes;
  ESecurity SecurityType = ESecurity::None;

  // Takes the type byte off an entry. An absent or empty one gives no bytes.
  static LuaScriptData Of(std::optional<rt::Bytes> entry);
};

class ILuaPathLoader : public rt::Interface {
 public:
  RT_INTERFACE(ILuaPathLoader)
  // Returns the bytes as they are stored, with the type byte.
  virtual std::optional<rt::Bytes> GetScriptByPath(const std::string& luaPath) = 0;
  virtual LuaScriptData GetSecurityScriptByPath(const std::string& luaPath) {
    return LuaScriptData::Of(GetScriptByPath(luaPath));
  }
  // Tells whether the name is in the table; the disk is not asked.
  virtual bool FileExists(const std::string& filepath) { return LuaFilepathDictionary.contains(filepath); }
  // A disposed reader serves nothing.
  virtual void Dispose() = 0;

  // The place of each script in the map's list. The reader's owner fills it.
  std::unordered_map<std::string, int> LuaFilepathDictionary;
};

// What the readers of bundles share. Their constructors read the index, and throw InvalidDataException for one that
// does not fit the file.
class LuaBinBase : public rt::Object, public ILuaPathLoader {
  RT_OBJECT(LuaBinBase)
  // Throws KeyNotFoundException for a name that is not in the table.
  int GetIndex(const std::string& luaPath) const;
  // Throws EndOfStreamException for an entry that is cut off, and InvalidDataException for an empty one.
  rt::Bytes GetScriptByIndex(int index);
  LuaScriptData GetSecurityScriptByIndex(int index) { return LuaScriptData::Of(GetScriptByIndex(index)); }
  std::optional<rt::Bytes> GetScriptByPath(const std::string& luaPath) override;
  void Dispose() override;

 protected:
  // Reads the index, and keeps the stream for the entries.
  void Open(rt::Ref<rt::Stream> bundle);
  virtual void ValidateIndex(int index) const;
  virtual rt::Ref<rt::Stream> GetStream() { return _stream; }
  bool HasIndex(int index) const { return index >= 0 && size_t(index) < offsets.size(); }

  rt::Ref<rt::Stream> _stream;

 private:
  std::vector<int32_t> offsets;
  std::vector<int32_t> lengths;
};

// Holds the whole bundle in memory.
class LuaBinCache : public LuaBinBase {
  RT_OBJECT(LuaBinCache)
  LuaBinCache(const std::string& path, bool useStreamingAssetsPath);
  // The view is good until the reader is disposed.
  std::span<const uint8_t> GetBinaryData() const;
};

// Keeps the bundle's file open.
class LuaBinStream : public LuaBinBase {
  RT_OBJECT(LuaBinStream)
  LuaBinStream(const std::string& path, bool useStreamingAssetsPath);
};

// The reader for maps up to version 1.0.1. It holds the bundle in memory, or opens the file anew for every entry.
class LuaBin : public LuaBinBase {
  RT_OBJECT(LuaBin)
  // Reads the file of that name in the folder; an empty name is "Lua.bin".
  void ReadBinaryData(const std::string& path, const std::string& fileName, bool useStreamingAssetsPath,
                      bool useStream);
  // The view is empty in stream mode, and good until the next ReadBinaryData.
  std::span<const uint8_t> GetBinaryData() const;

 protected:
  void ValidateIndex(int index) const override;
  rt::Ref<rt::Stream> GetStream() override;

 private:
  std::string filePath;
  bool useStreamingAssetsPath = false;
};

// Reads scripts that are separate files. A missing one gives no bytes; a name that leads out of the root throws an
// IOException.
class LuaDirectoryLoader : public rt::Object, public ILuaPathLoader {
  RT_OBJECT(LuaDirectoryLoader)
  LuaDirectoryLoader(std::string rootDirectory, bool useStreamingAssets)
      : rootPath(std::move(rootDirectory)), useStreamingAssets(useStreamingAssets) {}
  std::optional<rt::Bytes> GetScriptByPath(const std::string& luaPath) override;
  void Dispose() override;

 private:
  const std::string rootPath;
  const bool useStreamingAssets;
  bool _isDisposed = false;
};

// Makes the reader of a script folder, with an empty name table. Addressable and unknown modes throw
// ArgumentOutOfRangeException.
class LuaLoaderFactory {
 public:
  // The first looks for "Lua.bundle", the second for "Lua.bin".
  static rt::Ref<ILuaPathLoader> CreateLoader(LuaLoadType mode, const std::string& path, bool useStreamingAssetsPath);
  static rt::Ref<ILuaPathLoader> CreateLoaderV102(LuaLoadType mode, const std::string& path,
                                                  bool useStreamingAssetsPath);
};

}  // namespace Tovu::LuaBundle
