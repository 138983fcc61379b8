// The desktop host: plays the phone's app with the games of games/ on it. See usage.txt.
#include <fcntl.h>
#include <sys/file.h>

#include <cstdio>

#include "Usage.h"
#include "engine/core/TakeOut.h"
#include "engine/core/text/Text.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/ScriptFiles.h"
#include "host/desktop/Session.h"
#include "host/desktop/Window.h"

namespace {

namespace fs = std::filesystem;
using host::CommandLine;
using host::Session;

// Those that the build knows, without the ones that it has not finished, which are told.
std::vector<std::string> FindGames(const fs::path& folder) {
  std::vector<std::string> games = rt::File::ReadAllLines(folder / "games.txt");
  const std::vector<std::string> missing = rt::TakeOut(games, [&](const std::string& id) {
    const bool isWhole = fs::exists(folder / id / "catalog.json") && fs::exists(folder / (id + ".dll.bytes"));
    return !isWhole && !host::GameShelf::IsGame2D(folder, id);
  });
  if (!missing.empty())
    std::printf("not built, so that no game can open them: %s\n", rt::Join(", ", missing).c_str());
  return games;
}

enum ExitStatus { kFine = 0, kErrors = 1, kWrongArguments = 2 };

// A second host would replace games and saves under the first. The lock lasts as long as the process.
void TakeStorage(const std::string& folder) {
  rt::Directory::Create(folder);
  const int handle = open(folder.c_str(), O_RDONLY | O_CLOEXEC);
  if (flock(handle, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK)
    throw rt::IOException(folder + " is in use by another host; --fresh or --storage starts a second one");
  std::printf("saves and installed games are kept in %s\n", folder.c_str());
}

ExitStatus Play(CommandLine line, const std::vector<std::string>& games, const fs::path& output) {
  std::optional<host::Window> window;
  try {
    if (line.WantsWindow()) window.emplace("Kestrum", line.width, line.height);
  } catch (const rt::NotSupportedException& error) {
    std::printf("no window: %s\n", error.GetMessage().c_str());
  }
  const bool lacksWindow = line.WantsWindow() && !window, visits = lacksWindow && line.game.empty();
  if (line.game.empty()) line.game = Session::kHall;
  if (lacksWindow) line.picture = output / "visit" / (line.game + ".png");
  if (window && !line.fresh && line.storage.empty()) line.storage = output / "phone";
  if (visits) line.storage.clear();  // it installs the pond
  if (!line.storage.empty()) TakeStorage(line.storage = fs::absolute(line.storage));

  const rt::ScriptFiles::OwnWork hostsWork;  // between the frames: it writes pictures of any game
  Session session(line, games);
  if (window) {
    std::puts("Escape is the back key, F2 writes a picture, F3 prints the objects; --help tells more");
    session.PlayInWindow(*window, output / "pictures");
  } else if (visits) {
    session.PlayVisit(output / "visit");
  } else {
    session.PlayUnseen();
  }
  return session.HasErrors() ? kErrors : kFine;
}

}  // namespace

int main(int count, char** arguments) {
  // Else a file that takes both streams would get torn lines.
  std::setvbuf(stdout, nullptr, _IOLBF, 0);
  const fs::path built = fs::read_symlink("/proc/self/exe").parent_path().parent_path();
  CommandLine line;
  std::vector<std::string> games;
  try {
    line = CommandLine::Parse({arguments + 1, arguments + count});
    if (line.help) return std::fputs(kUsage, stdout), kFine;
    if (line.games.empty()) line.games = built / "games";
    games = FindGames(line.games);
    if (!line.game.empty() && std::ranges::find(games, line.game) == games.end())
      throw rt::ArgumentException("there is no game \"" + line.game + "\", only " + rt::Join(", ", games));
  } catch (...) {
    std::fprintf(stderr, "%s (see ./run --help)\n", rt::MessageOf(std::current_exception()).c_str());
    return kWrongArguments;
  }
  try {
    return Play(line, games, built.parent_path());
  } catch (...) {
    std::fprintf(stderr, "error: %s\n", rt::MessageOf(std::current_exception()).c_str());
    return kErrors;
  }
}
