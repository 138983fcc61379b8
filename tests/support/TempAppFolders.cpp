/*
 * Lays out an app's folders inside the temporary one and points the engine at them.
 */
#include "tests/support/TempAppFolders.h"

#include "engine/files/AppFolders.h"
#include "engine/files/Directory.h"

namespace test {

TempAppFolders::TempAppFolders() {
  rt::Directory::Create(*this / "app/base.apk/assets");
  rt::AppFolders::Set(*this / "app/base.apk", *this / "data", *this / "cache");
}

}  // namespace test
