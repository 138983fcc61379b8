// kestrum-tunes FOLDER: puts a WAV file in the place of each .tune file below the folder. The build runs it on its copy
// of a game's content.
#include <cstdio>

#include "engine/core/Exception.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "tools/kestrum-tunes/Tune.h"

int main(int argc, char** argv) {
  try {
    if (argc != 2) throw rt::ArgumentException("usage: kestrum-tunes FOLDER");
    for (const std::string& path : rt::Directory::GetFiles(argv[1], "*.tune", rt::Directory::Search::AllBelow)) {
      const rt::Sound sound = tunes::Play(rt::File::ReadAllText(path), path);
      rt::File::WriteAllBytes(path.substr(0, path.rfind('.')) + ".wav", rt::EncodeWav(sound));
      rt::File::Delete(path);
    }
    return 0;
  } catch (...) {
    std::fprintf(stderr, "%s\n", rt::MessageOf(std::current_exception()).c_str());
    return 1;
  }
}
