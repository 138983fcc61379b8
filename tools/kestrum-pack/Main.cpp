/*
 * Reads the command line and runs one of two packers. "--scripts" as the first word leads to
 * PackScripts; otherwise main gathers the options, and the two words that remain are CONTENT and
 * OUTPUT. Pack then reads the content, prints its problems under the authors' own paths, and
 * writes only if there are none. The program returns 2 for wrong usage, 1 for a failure and 0 for
 * success.
 */
#include <cstdio>

#include "engine/assets/AssetReaders.h"
#include "engine/assets/Resources.h"
#include "engine/core/Exception.h"
#include "tools/kestrum-pack/ContentPacker.h"
#include "tools/kestrum-pack/Origins.h"
#include "tools/kestrum-pack/ScriptPacker.h"

namespace {

constexpr const char* kUsage =
    "usage: kestrum-pack --app ID [--type .song=Kestrum.Hall.Song]... [--from FOLDER]... CONTENT OUTPUT\n"
    "Makes bundles and catalogs for the app of the files in the folder CONTENT. --type names the class of the app's "
    "own\n"
    "that reads the files with an ending. --from names the folders that were copied into CONTENT, for the messages.\n"
    "With --module ID in place of --app it makes those of a module of the 2D games.\n"
    "\n"
    "usage: kestrum-pack --scripts [--xxtea KEY | --low-level] SCRIPTS OUTPUT\n"
    "Makes the script bundle and its map of the Lua files below the folder SCRIPTS, plain or enciphered.\n";

int Pack(ContentPacker packer, const std::string& content, const std::string& output, const Origins& origins) {
  packer.Read();
  for (const std::string& problem : packer.GetProblems())
    std::fprintf(stderr, "%s\n", origins.Name(problem, content).c_str());
  if (!packer.GetProblems().empty()) return 1;
  packer.Write(output);
  return 0;
}

int PackScripts(std::span<char*> arguments) try {
  ScriptPacker packer;
  const std::string option = arguments.empty() ? "" : arguments[0];
  // The count takes in the option, the key and both folders. An option with a wrong count falls
  // through to the usage, as it starts with a dash.
  if (option == "--xxtea" && arguments.size() == 4)
    packer = {ScriptPacker::Cipher::Xxtea, arguments[1]};
  else if (option == "--low-level" && arguments.size() == 3)
    packer = {ScriptPacker::Cipher::LowLevel};
  else if (option.starts_with('-') || arguments.size() != 2)
    return std::fputs(kUsage, stderr), 2;
  // In each form that gets here the two folders stand last.
  packer.Pack(arguments.last(2)[0], arguments.back());
  return 0;
} catch (...) {
  std::fprintf(stderr, "%s\n", rt::MessageOf(std::current_exception()).c_str());
  return 1;
}

}  // namespace

int main(int count, char** words) {
  if (count > 1 && words[1] == std::string_view("--scripts")) return PackScripts({words + 2, words + count});
  std::vector<std::string> arguments(words + 1, words + count);
  // Must come before the loop: it takes "--from" and its folders out of `arguments`, and they
  // would otherwise be counted among the folders below.
  const Origins origins(arguments);
  std::string appId;
  bool isModule = false;
  std::vector<std::string> folders;
  for (size_t i = 0; i < arguments.size(); ++i) {
    const std::string& argument = arguments[i];
    const bool hasValue = i + 1 < arguments.size();
    if ((argument == "--app" || argument == "--module") && hasValue) {
      isModule = argument == "--module";
      appId = arguments[++i];
    } else if (argument == "--type" && hasValue) {
      const std::string& type = arguments[++i];
      size_t mark = type.find('=');
      if (type[0] != '.' || mark == std::string::npos) return std::fputs(kUsage, stderr), 2;
      // ".song=Kestrum.Hall.Song" gives the class behind the sign and the ending ".song" with its
      // dot. The packer must know them before it reads the content.
      rt::AssetReaders::Add(type.substr(mark + 1), type.substr(0, mark), nullptr);
    } else {
      // Unknown options and those without a value land here as well, and the test after the loop
      // turns them away by number or by the dash of the first.
      folders.push_back(argument);
    }
  }
  if (appId.empty() || folders.size() != 2 || folders[0].starts_with('-')) return std::fputs(kUsage, stderr), 2;
  int result = 1;
  try {
    result = Pack(isModule ? ContentPacker::ForModule(appId, folders[0]) : ContentPacker(appId, folders[0]), folders[0],
                  folders[1], origins);
  } catch (...) {
    std::fprintf(stderr, "%s\n", rt::MessageOf(std::current_exception()).c_str());
  }
  // Reached after a failure too, where `result` is still 1. Looking up addresses may have loaded
  // resources.
  rt::Resources::Clear();
  return result;
}
