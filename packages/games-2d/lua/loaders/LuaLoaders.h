#pragma once
#include "engine/lua/LuaEnvironment.h"
#include "services-2d/base/security/Cryptography.h"

// Where `require` finds a game's scripts. The environment asks its loaders in the order of their adding.
namespace Kestrum::Framework::Luas::Loaders {

using Script = std::optional<rt::Bytes>;

class LoaderBase : public rt::Object {
  RT_OBJECT(LoaderBase)
  Script Load(std::string& path) { return OnLoad(path); }
  // How an environment holds it: `lua->AddLoader(*loader)`.
  operator rt::LuaEnvironment::Loader() { return {this, &LoaderBase::Load}; }

 protected:
  // Returns the script's text, or none for a name that it does not have. `path` comes as the script's name, and goes as
  // what errors in the script name it by.
  virtual Script OnLoad(std::string& path) = 0;
};

// Makes a path of a module's name: "A.B" with "Assets" and ".lua" is "Assets/A/B.lua".
class PathLoaderBase : public LoaderBase {
  RT_OBJECT(PathLoaderBase)
  explicit PathLoaderBase(std::string prefix = "", std::string suffix = ".lua.txt");

  virtual std::string GetFullname(const std::string& className) const;

 protected:
  std::string prefix, suffix;
};

// Plain files. A mark of UTF-8 at their start is dropped.
class FileLoader : public PathLoaderBase {
  RT_OBJECT(FileLoader)
  using PathLoaderBase::PathLoaderBase;
  static bool HasBOMFlag(rt::ByteView data);
  static rt::Bytes WithoutMark(rt::Bytes data);

 protected:
  Script OnLoad(std::string& path) override;
};

// The scripts that AysncLoaderManger keeps.
class CacheLoader : public PathLoaderBase {
  RT_OBJECT(CacheLoader)
  explicit CacheLoader(std::string prefix = "", std::string suffix = ".lua.bytes")
      : PathLoaderBase(std::move(prefix), std::move(suffix)) {}

 protected:
  Script OnLoad(std::string& path) override;
};

// Text assets, by address. Loads while everything waits, and leaves the asset in AysncLoaderManger's cache.
class AddressableLoader : public PathLoaderBase {
  RT_OBJECT(AddressableLoader)
  explicit AddressableLoader(std::string prefix = "", std::string suffix = ".lua.bytes")
      : PathLoaderBase(std::move(prefix), std::move(suffix)) {}

 protected:
  Script OnLoad(std::string& path) override;
};

// The script folders that are registered with LuaScriptPathManager.
class DirectoryLoader : public PathLoaderBase {
  RT_OBJECT(DirectoryLoader)
  DirectoryLoader(std::string prefix = "", std::string suffix = ".lua")
      : PathLoaderBase(std::move(prefix), std::move(suffix)) {}

 protected:
  Script OnLoad(std::string& path) override;
};

// Deciphers what another loader gives.
class DecodableLoader : public LoaderBase {
  RT_OBJECT(DecodableLoader)
  using Decryptor = rt::Ref<Base::Security::Cryptography::IDecryptor>;
  DecodableLoader(rt::LuaEnvironment::Loader loader, Decryptor decryptor)
      : loader(std::move(loader)), decryptor(std::move(decryptor)) {}

 protected:
  Script OnLoad(std::string& path) override;

 private:
  rt::LuaEnvironment::Loader loader;
  Decryptor decryptor;
};

}  // namespace Kestrum::Framework::Luas::Loaders

namespace Kestrum::Framework::Luas::Security {

using XXTEA = Base::Security::Cryptography::XxteaCryptograph;

}  // namespace Kestrum::Framework::Luas::Security
