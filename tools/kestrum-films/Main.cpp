// kestrum-films FOLDER: puts an MP4 file in the place of each .film file below the folder. The build runs it on its
// copy of a game's content. kestrum-films SCRIPT FILM shoots one film. Script.h says how they are written.
#include <cstdio>

#include "engine/core/Exception.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "tools/kestrum-films/Shoot.h"

int main(int argc, char** argv) {
  try {
    if (argc == 3) {
      films::Shoot(films::Script(argv[1]), argv[2]);
      return 0;
    }
    if (argc != 2) throw rt::ArgumentException("usage: kestrum-films FOLDER, or kestrum-films SCRIPT FILM");
    for (const std::string& path : rt::Directory::GetFiles(argv[1], "*.film", rt::Directory::Search::AllBelow)) {
      films::Shoot(films::Script(path), path.substr(0, path.rfind('.')) + ".mp4");
      rt::File::Delete(path);
    }
    return 0;
  } catch (...) {
    std::fprintf(stderr, "%s\n", rt::MessageOf(std::current_exception()).c_str());
    return 1;
  }
}
