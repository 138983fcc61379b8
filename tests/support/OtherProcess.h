#pragma once
#include <string>

#include "tests/support/TempFolder.h"

namespace test {

// Runs a disabled test of this program in a process of its own, quietly, until that is killed, as often as is wanted:
//   OtherProcess player("WorldTest.DISABLED_Plays");
//   player.Start(); ... player.Kill();
// To load a test program takes long. So this is done once, by a process that then becomes two at each start.
class OtherProcess {
 public:
  // The test will see the environment of this moment.
  explicit OtherProcess(const std::string& test);
  OtherProcess(const OtherProcess&) = delete;
  ~OtherProcess();

  void Start();
  // Waits for a file that the test writes. Returns false when it does not come in half a minute.
  bool WaitForFile(const std::string& path) const;
  void Kill();

  // Is called first by every test program. In a process that was made here it returns at each start, in a new process.
  static void AwaitStart();

 private:
  const TempFolder _folder;  // for those that the tests have no time to delete
  int _process = 0;          // the one that is loaded
  // To that one: a byte starts the test, the next one kills it and is answered when it is dead.
  int _line = -1;
  bool _isRunning = false;
};

}  // namespace test
