#pragma once
#include "engine/crypto/Bytes.h"
#include "engine/files/MemoryStream.h"
#include "engine/files/ZipWriter.h"

namespace test {

// Returns an archive with these texts, by their names below the folder, which is empty or ends in "/".
template <class Files = std::initializer_list<std::pair<std::string, std::string>>>
std::string Zip(const Files& files, bool pack = true, const std::string& folder = "") {
  auto bytes = rt::New<rt::MemoryStream>();
  rt::ZipWriter zip(bytes);
  for (const auto& [name, text] : files) zip.Add(folder + name, rt::ByteView(text), pack);
  zip.Finish();
  return {bytes->GetBytes().begin(), bytes->GetBytes().end()};
}

}  // namespace test
