/*
 * Joins the Lua files below a folder into one bundle and writes a map of their names beside it.
 * The bundle holds the number of scripts, a table of where each entry starts, and then the
 * entries, each with its size in front. Names and entries come from the same loop, so the name at
 * a place in the map belongs to the entry at that place in the table.
 */
#include "tools/kestrum-pack/ScriptPacker.h"

#include "engine/core/Exception.h"
#include "engine/crypto/Xxtea.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/host/NativeCipher.h"
#include "engine/text/Json.h"

namespace {

constexpr int kReadIntoMemory = 1;

void AppendNumber(rt::Bytes& bytes, size_t number) {
  if (number > INT32_MAX) throw rt::OverflowException("the scripts do not fit into one bundle");
  // Lowest byte first: 258 becomes 2, 1, 0, 0.
  for (int shift = 0; shift < 32; shift += 8) bytes.push_back(uint8_t(number >> shift));
}

rt::Bytes MakeEntry(const ScriptPacker& packer, rt::Bytes script) {
  if (packer.cipher == ScriptPacker::Cipher::LowLevel) script = rt::NativeCipher::Get()->Encrypt(script);
  if (packer.cipher == ScriptPacker::Cipher::Xxtea) script = rt::EncryptXxtea(script, packer.xxteaKey);
  // Put in front after the enciphering, so that it can be read without a key.
  script.insert(script.begin(), uint8_t(packer.cipher));
  return script;
}

}  // namespace

void ScriptPacker::Pack(const std::string& folder, const std::string& output) const {
  const std::string root = rt::Path::GetFullPath(folder);
  const std::vector<std::string> files = rt::Directory::GetFiles(root, "*.lua", rt::Directory::Search::AllBelow);
  if (files.empty()) throw rt::FileNotFoundException(folder + " has no .lua file");

  std::vector<std::string> names;
  rt::Bytes bundle, entries;
  AppendNumber(bundle, files.size());
  for (const std::string& file : files) {
    // Leaves the path below the root without a slash in front: "ui/Main.lua".
    names.push_back(file.substr(file.find_first_not_of('/', root.size())));
    const rt::Bytes entry = MakeEntry(*this, rt::File::ReadAllBytes(file));
    // Counted from the start of the bundle, past the number of scripts and the table. With two
    // scripts the first entry starts at 12; if it has 10 bytes, the second starts at 12 + 4 + 10 =
    // 26. So this must come before `entries` grows.
    AppendNumber(bundle, 4 * (1 + files.size()) + entries.size());
    AppendNumber(entries, entry.size());
    entries.insert(entries.end(), entry.begin(), entry.end());
  }
  bundle.insert(bundle.end(), entries.begin(), entries.end());

  const rt::OrderedMap<std::string, rt::Box> map = {{"m_version", "1.0.3"},
                                                    {"m_isEncoded", cipher != Cipher::None},
                                                    {"m_luaLoadType", kReadIntoMemory},
                                                    {"m_luaPaths", names}};
  rt::Directory::Create(output);
  rt::File::ReplaceAllBytes(rt::Path::Combine(output, "Lua.bundle"), bundle, false);
  rt::File::ReplaceAllText(rt::Path::Combine(output, "AssetsMap.bytes"), rt::ToJson(map, true), false);
}
