/*
 * Takes the source folders out of a program's arguments and later puts them in place of the copy's
 * folder in messages, searching from the last folder to the first.
 */
#include "tools/kestrum-pack/Origins.h"

#include <algorithm>

#include "engine/files/File.h"

Origins::Origins(std::vector<std::string>& arguments) {
  for (size_t i = 0; i + 1 < arguments.size();) {
    if (arguments[i] != "--from") {
      ++i;
      continue;
    }
    _folders.push_back(arguments[i + 1]);
    // The next argument moves up to `i`, so `i` stays.
    arguments.erase(arguments.begin() + ptrdiff_t(i), arguments.begin() + ptrdiff_t(i) + 2);
  }
}

std::string Origins::Name(std::string message, const std::string& copy) const {
  for (size_t at = 0; (at = message.find(copy, at)) != message.npos;) {
    // With the copy "out", "out/a.scene:3" gives the name "/a.scene", and ":3" is kept.
    const size_t start = at + copy.size(), end = std::min(message.find_first_of(":\"\n", start), message.size());
    const std::string name = message.substr(start, end - start);
    // What was copied last is there.
    const auto origin = std::find_if(_folders.rbegin(), _folders.rend(),
                                     [&](const std::string& folder) { return rt::File::Exists(folder + name); });
    const std::string path = origin == _folders.rend() ? copy + name : *origin + name;
    message.replace(at, end - at, path);
    // Goes on behind the new path, which may contain `copy` itself.
    at += path.size();
  }
  return message;
}
