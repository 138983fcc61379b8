#pragma once
#include "tests/support/TempFolder.h"

namespace test {

// Gives the app folders of its own for one test. Its package is the plain folder "app/base.apk".
//
//   test::TempAppFolders app;
//   app.Write("app/base.apk/assets/brio.cfg", "...");   // a streaming file
//   app.Write("data/save.json", "{}");                  // in the persistent data folder
class TempAppFolders : public TempFolder {
 public:
  TempAppFolders();
};

}  // namespace test
