// kestrum-films [--from FOLDER]... FOLDER: puts an MP4 file in the place of each .film file below the folder. The build
// runs it on its copy of a game's content, and names the folders that were copied into it, for the messages.
// kestrum-films SCRIPT FILM shoots one film. Script.h says how they are written.
#include <cstdio>

#include "engine/core/Exception.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "tools/kestrum-films/Shoot.h"
#include "tools/kestrum-pack/Origins.h"

int main(int argc, char** argv) {
  std::vector<std::string> arguments(argv + 1, argv + argc);
  const Origins origins(arguments);
  if (arguments.size() != 1 && arguments.size() != 2)
    return std::fputs("usage: kestrum-films [--from FOLDER]... FOLDER, or kestrum-films SCRIPT FILM\n", stderr), 2;
  int result = 0;
  auto shoot = [&](const std::string& script, const std::string& film) {
    try {
      films::Shoot(films::Script(script), film);
    } catch (...) {
      const std::string problem = rt::MessageOf(std::current_exception());
      std::fprintf(stderr, "%s\n", origins.Name(problem, arguments[0]).c_str());
      result = 1;
    }
  };
  if (arguments.size() == 2) return shoot(arguments[0], arguments[1]), result;
  for (const std::string& path : rt::Directory::GetFiles(arguments[0], "*.film", rt::Directory::Search::AllBelow)) {
    shoot(path, path.substr(0, path.rfind('.')) + ".mp4");
    rt::File::Delete(path);
  }
  return result;
}
