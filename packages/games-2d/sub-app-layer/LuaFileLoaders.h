#pragma once
#include "engine/core/OrderedMap.h"
#include "games-2d/lua/loaders/LuaLoaders.h"

namespace Kestrum::Modules::SubAppSys {

// Looks for a script in the folders of several modules, the first one first. Lua environments ask these loaders before
// all others.
class ModuleFolderLoader : public Framework::Luas::Loaders::FileLoader {
  RT_OBJECT(ModuleFolderLoader)
  using Script = Framework::Luas::Loaders::Script;
  using Texts = std::vector<std::string>;
  using FileLoader::FileLoader;
  // Returns the text's UTF-16 units, the low byte of each first.
  static rt::Bytes GetBytes(const std::string& text);

 protected:
  // Returns where the script would lie in a module's folder.
  std::string GetCandidate(const std::string& name, const std::string& moduleFolder) const;

  Texts modules;
};

// Scripts by which the host mends a published game. They come in a folder with a file "lua.list", which has a line
// "<SHA-256> <path in the folder>" for each script, and its signature "lua.list.sig". The setting "luaHotFixKey" is the
// public key, in base64 (see engine/crypto/Signature.h). A script that is not on the list, or was changed, is skipped
// with a warning; without the key or a good signature all of them are.
//
// What is in the folder when the loader is made is all that it ever serves: of the running module, "Common" and
// "Framework".
class LuaHotFixFileLoader : public ModuleFolderLoader {
  RT_OBJECT(LuaHotFixFileLoader)
  // Without the folder it finds nothing.
  explicit LuaHotFixFileLoader(std::string prefix = "", std::string suffix = ".lua.txt")
      : ModuleFolderLoader(std::move(prefix), std::move(suffix)) {}
  LuaHotFixFileLoader(std::string prefix, std::string suffix, std::string hotFixPath);

 protected:
  Script OnLoad(std::string& path) override;

 private:
  void ReadList();

  std::string hotFixPath;
  Texts hotFixFileCaches;
  rt::OrderedMap<std::string, std::string> _hashes;  // by path
};

// The plain scripts that developers put into the folders below "E2dApp", wherever the host keeps the games themselves:
// of "Framework", "Common" and the module that ran when the loader was made.
class SubAppFileLoader : public ModuleFolderLoader {
  RT_OBJECT(SubAppFileLoader)
  explicit SubAppFileLoader(std::string prefix = "", std::string suffix = ".lua.txt");

 protected:
  Script OnLoad(std::string& path) override;
};

}  // namespace Kestrum::Modules::SubAppSys
