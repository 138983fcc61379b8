/*
 * Runs DataPacker on a folder of content and an output folder, and turns what it throws into text
 * on stderr. The exit code is 0 for success, 1 for problems and 2 for wrong usage.
 */
#include <cstdio>

#include "engine/assets/Resources.h"
#include "engine/core/Exception.h"
#include "tools/kestrum-pack/Origins.h"
#include "tools/kestrum-pack/data-packs/DataPacker.h"

int main(int count, char** words) {
  std::vector<std::string> arguments(words + 1, words + count);
  // Must come before the count is checked: it takes the --from options out of the arguments, which
  // leaves the two folders.
  const Origins origins(arguments);
  if (arguments.size() != 2 || arguments[0].starts_with('-')) {
    std::fputs(
        "usage: kestrum-data-packs [--from FOLDER]... CONTENT OUTPUT\nCopies a folder of content, and moves the "
        "records of the simulated world into data packs.\n--from names the folders that were copied into "
        "CONTENT, for the messages.\n",
        stderr);
    return 2;
  }
  int result = 0;
  try {
    DataPacker(arguments[0], arguments[1]).Run();
  } catch (...) {
    const std::string problems = rt::MessageOf(std::current_exception());
    std::fprintf(stderr, "%s\n", origins.Name(problems, arguments[0]).c_str());
    result = 1;
  }
  rt::Resources::Clear();
  return result;
}
