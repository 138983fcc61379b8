#pragma once
#include "engine/core/Exception.h"
#include "engine/files/Path.h"
#include "engine/text/Regex.h"

namespace Kestrum::App {

// The parts of an archive's address that the downloaders need.
struct Address {
  // Throws a FormatException unless the address is absolute and names a file.
  explicit Address(const std::string& url) {
    static const rt::Regex form(R"(^\w+://(?:[^/?#@]*@)?([^/?#]*?)(?::\d+)?(/[^?#]*))");
    if (const auto match = form.Match(url)) {
      host = match->groups[1];
      fileName = rt::Path::GetFileName(match->groups[2]);
    }
    if (!rt::Path::IsFileName(fileName)) throw rt::FormatException("'" + url + "' is not the address of a file");
  }

  std::string host;
  std::string fileName;
};

}  // namespace Kestrum::App
