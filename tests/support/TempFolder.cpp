#include "tests/support/TempFolder.h"

#include <cstdlib>
#include <stdexcept>

#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"

namespace test {

TempFolder::TempFolder() {
  const char* root = std::getenv("TMPDIR");
  _path = rt::Path::Combine(root && *root ? root : "/tmp", "kestrum-test-XXXXXX");
  if (!mkdtemp(_path.data())) throw std::runtime_error("no temporary folder: " + _path);
}

TempFolder::~TempFolder() {
  try {
    rt::Directory::Delete(_path);
  } catch (const std::exception& error) {
    ADD_FAILURE() << error.what();
  }
}

std::string TempFolder::operator/(std::string_view relative) const { return rt::Path::Combine(_path, relative); }

std::string TempFolder::Write(std::string_view relative, std::string_view content) const {
  std::string path = *this / relative;
  rt::Directory::Create(rt::Path::GetDirectoryName(path));
  rt::File::WriteAllText(path, content);
  return path;
}

}  // namespace test
