#pragma once
#include <random>
#include <set>

#include "host/stage/Stage.h"
#include "tests/long-day/Ledger.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace test {

// A child with a phone that is not well: it touches at random, leaves, comes back and goes elsewhere, while the disk
// runs full and the network fails. Whatever is wrong becomes a test failure.
class Monkey {
 public:
  Monkey(const std::string& storage, uint32_t seed, Ledger& ledger);
  ~Monkey();

  // Plays until so many games have been launched in all.
  void Play(int launches);
  // Plays on until the process is killed, which happens soon.
  [[noreturn]] void Die();

 private:
  struct Level;

  int Pick(int count) { return int(_random() % uint32_t(count)); }
  bool Happens(int oneIn) { return Pick(oneIn) == 0; }

  void Step();
  void Pass(double seconds);
  [[nodiscard]] bool WaitFor(const std::string& what, const std::function<bool()>& condition);
  bool HasStatus(int status);

  void PlayOneGame();
  void Launch();
  void Romp(double seconds);
  void Exit();
  void Touch();
  void LetGo();
  rt::Vector2 FindTarget();
  void ChangeNetwork();
  void ChangeDisk();
  void Fold();

  // The id of the game that can be played now; "" for none.
  std::string FindRunning();
  void Watch();
  void OnEntered(const std::string& game);
  void CountUp();
  void KeepCounts();
  void CheckLevel();
  void CheckLog();

  Ledger& _ledger;
  const int _framesPerDrawing;  // 0 for none
  std::mt19937 _random;
  rt::TestLoop _loop;
  rt::LogCapture _log;
  host::Stage _stage;
  std::string _running;
  bool _isDown[2] = {}, _isOnline = true, _wasWell = true, _wasExiting = false;
  double _lastCount = 0, _roomSince = 0;
  int _launches = 0;              // of this process
  std::set<std::string> _opened;  // games whose counts lie in memory
  std::set<std::string> _seen;    // that have run in this process
  std::unique_ptr<Level> _level;
};

}  // namespace test
