/*
 * Makes a uniquely named folder on construction and deletes it with its content on destruction.
 * The paths it hands out are joined to that folder's own.
 */
#include "tests/support/TempFolder.h"

#include <cstdlib>
#include <filesystem>
#include <stdexcept>

#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/files/ScriptFiles.h"

namespace test {
namespace {

// In memory where there is room: saves are written through, and the machine's disk may be busy with the work of others.
std::string FindRoot() {
  constexpr uintmax_t kRoom = 1 << 30;
  // An empty TMPDIR counts as unset. OtherProcess sets it, so that folders made in its runs lie
  // inside its own.
  if (const char* root = std::getenv("TMPDIR"); root && *root) return root;
  std::error_code error;
  const std::filesystem::space_info memory = std::filesystem::space("/dev/shm", error);
  // More than 1 << 30 bytes must be free; with exactly that many, or after an error, /tmp is
  // taken.
  return !error && memory.available > kRoom ? "/dev/shm" : "/tmp";
}

}  // namespace

TempFolder::TempFolder() {
  _path = rt::Path::Combine(FindRoot(), "kestrum-test-XXXXXX");
  // mkdtemp() replaces the six X in place, so _path then holds the real name.
  if (!mkdtemp(_path.data())) throw std::runtime_error("no temporary folder: " + _path);
}

TempFolder::~TempFolder() {
  const rt::ScriptFiles::OwnWork work;
  // An exception that left the destructor would end the whole program, so it becomes a test
  // failure instead.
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
