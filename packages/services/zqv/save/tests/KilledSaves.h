#pragma once
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <random>

#include "engine/core/Log.h"
#include "services/zqv/save/internal/FileBasedRegionProvider.h"

namespace test {

// Kills a process that saves again and again, at random moments, and looks at what the next one finds. It saves below
// the app's persistent data folder.
class KilledSaves {
 public:
  explicit KilledSaves(uint32_t seed) : _random(seed) {}
  ~KilledSaves() { munmap(_progress, sizeof(Progress)); }

  // Kills a child process while it saves. Returns a description of what was lost, or an empty string.
  std::string KillOne() {
    _progress->saved = _progress->begun = Read().count;
    pid_t child = fork();
    if (child == 0) SaveForever();
    while (_progress->begun == _progress->saved) usleep(10);
    usleep(std::uniform_int_distribution<useconds_t>(0, 3000)(_random));
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);

    Found found = Read();
    if (found.count < _progress->saved || found.count > _progress->begun)
      return "found change " + std::to_string(found.count) + " of " + std::to_string(_progress->saved);
    if (found.text != TextOf(found.count))
      return "the region of change " + std::to_string(found.count) + " is not whole";
    return "";
  }

 private:
  using Provider = ZQV::Impl::Save::KSJson::KSJsonRegionProvider;
  // Shared with the process that is killed.
  struct Progress {
    std::atomic<int> begun;
    std::atomic<int> saved;
  };
  struct Found {
    int count;
    std::string text;
  };

  // Returns the text for a count. Its length varies, and is mostly enough to be written in several pieces.
  static std::string TextOf(int count) {
    return count ? std::string(size_t(count) * 7919 % 200'000, char('a' + count % 26)) : "";
  }

  static Found Read() {
    auto region = rt::New<Provider>()->Get("hall", "progress");
    return {region->GetValue<int>("count"), region->GetValue<std::string>("text")};
  }

  [[noreturn]] void SaveForever() {
    rt::SetLogToConsole(false);
    auto provider = rt::New<Provider>();
    auto region = provider->Get("hall", "progress");
    for (int count = _progress->saved + 1;; ++count) {
      _progress->begun = count;
      region->SetValue("count", count);
      region->SetValue("text", TextOf(count));
      provider->Save();
      _progress->saved = count;
    }
  }

  std::mt19937 _random;
  Progress* _progress =
      new (mmap(nullptr, sizeof(Progress), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0)) Progress{};
};

}  // namespace test
