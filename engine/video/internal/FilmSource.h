#pragma once
#include <memory>
#include <string>

#include "engine/video/codec/FilmReader.h"

namespace rt {

// Where a film lies: in memory when there are bytes, else at its name, which is a path or an address.
struct FilmSource {
  std::string name;
  std::shared_ptr<const std::vector<uint8_t>> bytes;

  // A relative path starts at the persistent data folder.
  static FilmSource At(const std::string& pathOrAddress);
  // Whether it has to be fetched into memory before it can be opened.
  bool IsOnWeb() const;
  // Reads the film's head, on any thread; the first call loads the film module. Throws what went wrong.
  std::unique_ptr<FilmReader> Open() const;
};

}  // namespace rt
