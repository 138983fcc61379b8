#pragma once
#include <string>
#include <vector>

namespace rt {

// The files that a 2D game may use. Its scripts and scenes come from outside, and must not reach what else the phone
// holds: theirs are the app's persistent data, its cache, and what the host has given to the running game. Never theirs
// are the compiled code of games, the folders of 3D games, and what the app keeps for itself (AppFolders::kOwn).
//
// Whatever opens, lists, moves or deletes files asks here, whoever calls it and on whichever thread. So no function has
// to know where a path came from. Code that works on a file of its own during a 2D game says so by OwnWork.
//
// Scripts of one 2D game may use what others have kept, as modules of one game do, and may fill the storage or hang their
// game. 3D games are native code: whoever serves them is trusted.
class ScriptFiles {
 public:
  enum class Use { Read, Change };

  // A 2D game begins. With nothing given another game does: what is left of a 2D game is held until then. Paths in later
  // answers of the host are not given: scripts can have it repeat a text of their own.
  static void SetGiven(std::vector<std::string> filesAndFolders);

  // Whether the name is that of a game's compiled code.
  static bool IsCode(const std::string& path);
  // These throw an UnauthorizedAccessException for what is no 2D game's, whether it is named, or "..", or a link, leads
  // there. The app's package may be read.
  static void CheckPath(const std::string& path, Use use = Use::Change);
  // These two hold while a 2D game plays.
  static bool MayOpen(const std::string& path, Use use);
  static void CheckOpening(const std::string& path, Use use);
  // For a folder that goes with all that is in it.
  static void CheckTree(const std::string& folder);

  // In its scope, this thread works on files that the code itself names; it must not reach across a wait. Scripts that
  // are called meanwhile are held to theirs.
  class OwnWork {
   public:
    explicit OwnWork(bool isOwn = true);
    OwnWork(const OwnWork&) = delete;
    ~OwnWork();
    static bool IsGoingOn();

   private:
    const bool _before;
  };
};

}  // namespace rt
