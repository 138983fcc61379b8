#pragma once
#include <map>

#include "stand-ins/GameFiles.h"
#include "stand-ins/ScriptedHost.h"

namespace rt {

// Plays the app's store, which delivers content packs. It answers the host app's routes "bundle/…". Main thread only.
//
//   store->Offer("pond", {files, 2});
//   store->Fail("pond", -6);                            its next download ends half way with that code
class PackStore : public Object {
  RT_OBJECT(PackStore)
  // As "bundle/getFullDownloadInfo" tells it.
  enum class State { Unknown = -1, Pending = 1, Downloading = 3, Ended = 4, Completed = 5, WaitsForWifi = 7 };
  static constexpr int kNoNetwork = -6;

  struct Pack {
    GameFiles files;
    double seconds = 0;  // of real time, for its download
    bool needsWifi = false;
  };

  // Packs arrive in folders below `folder`.
  PackStore(std::string folder, ScriptedHost& host);

  // Takes its routes back after a test has given them other answers.
  void AnswerRoutes(ScriptedHost& host);
  void Offer(const std::string& id, Pack pack);
  void Fail(const std::string& id, int errorCode);
  // Returns where the files of a completed pack lie until it is cancelled, and "" for any other pack. The store knows
  // no "#": it has "res_lang_" in place of "res#lang_".
  std::string GetResourceRoot(const std::string& id) const;

 private:
  struct Delivery {
    Pack pack;
    State state = State::Pending;
    double progress = 0;  // 0 to 1
    double lookedAt = 0;
    int errorCode = 0, comingError = 0;
    bool IsRunning() const { return state == State::Downloading || state == State::WaitsForWifi; }
    int64_t GetSize() const;
  };

  // As it is by now; none for a pack that the store has not.
  Delivery* Look(const std::string& id);
  std::string GetFolder(const std::string& id) const;
  void Start(const std::string& id);
  void Pause(const std::string& id);
  void Cancel(const std::string& id);
  std::string Describe(const std::string& id);

  const std::string _folder;
  std::map<std::string, Delivery> _deliveries;  // by the store's form of the id
};

}  // namespace rt
