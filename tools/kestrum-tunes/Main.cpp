// kestrum-tunes FOLDER COPY: plays each .tune file below the folder, and puts a WAV file in its place in the copy of
// that folder. The build runs it on a game's content.
#include <cstdio>
#include <cstring>

#include "engine/core/Exception.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "tools/kestrum-tunes/Tune.h"

int main(int argc, char** argv) {
  if (argc != 3) return std::fputs("usage: kestrum-tunes FOLDER COPY\n", stderr), 2;
  int result = 0;
  for (const std::string& path : rt::Directory::GetFiles(argv[1], "*.tune", rt::Directory::Search::AllBelow)) {
    try {
      const rt::Sound sound = tunes::Play(rt::File::ReadAllText(path), path);
      const std::string copy = argv[2] + path.substr(std::strlen(argv[1]));
      rt::File::WriteAllBytes(copy.substr(0, copy.rfind('.')) + ".wav", rt::EncodeWav(sound));
      rt::File::Delete(copy);
    } catch (...) {
      std::fprintf(stderr, "%s\n", rt::MessageOf(std::current_exception()).c_str());
      result = 1;
    }
  }
  return result;
}
