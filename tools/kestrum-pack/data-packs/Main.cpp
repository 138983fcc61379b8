#include <cstdio>

#include "engine/assets/Resources.h"
#include "engine/core/Exception.h"
#include "tools/kestrum-pack/data-packs/DataPacker.h"

int main(int count, char** arguments) {
  if (count != 3 || arguments[1][0] == '-') {
    std::fputs("usage: kestrum-data-packs CONTENT OUTPUT\nCopies a folder of content, and moves the records of the "
               "simulated world into data packs.\n",
               stderr);
    return 2;
  }
  int result = 0;
  try {
    DataPacker(arguments[1], arguments[2]).Run();
  } catch (...) {
    std::fprintf(stderr, "%s\n", rt::MessageOf(std::current_exception()).c_str());
    result = 1;
  }
  rt::Resources::Clear();
  return result;
}
