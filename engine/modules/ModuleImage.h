#pragma once
#include <cstdint>
#include <span>
#include <string>

#include "engine/core/Module.h"

namespace rt {

// What the image of a code module says of itself, read without running any of it.
struct ModuleImage {
  std::span<const uint8_t> library;  // the shared object, without the checksum behind it
  Module::Info info;
  std::string entryClass;  // that it promises to bring, with or without namespace
  std::string file;        // with its symbols, as it was built
  std::string stamp;       // of the platform that it was built for
  // The table of the functions that make its static variables.
  struct Initializers {
    uint64_t address = 0;  // from the start of the loaded library
    uint64_t size = 0;
    uint64_t sizePlace = 0;  // where the library's bytes say that size
  } initializers;

  // InvalidDataException for what is no sound image, naming the file that the bytes are from. The result points into
  // them.
  static ModuleImage Read(std::span<const uint8_t> bytes, const std::string& source = "this");
};

}  // namespace rt
