#pragma once
#include <map>

#include "host/stage/GameFiles.h"
#include "stand-ins/ScriptedHost.h"
#include "sub-apps/downloads/asset-delivery/GoogleAssetDelivery.h"

namespace host {

// Plays the app's store, which delivers content packs. It answers the host app's routes "bundle/…", and it is the store
// that downloads turn to. Main thread only.
//
//   store->Offer("pond", {"1.0.0", files, folder, 2});
//   store->Fail("pond", -6);                            its next download ends half way with that code
class PackStore : public rt::Object, public Tovu::E3D::GoogleGAD::IAssetPackStore {
  RT_OBJECT(PackStore)
  // As "bundle/getFullDownloadInfo" tells it.
  enum class State { Unknown = -1, Pending = 1, Downloading = 3, Ended = 4, Completed = 5, WaitsForWifi = 7 };
  static constexpr int kNoNetwork = -6;

  struct Pack {
    std::string version;
    GameFiles files;
    std::string target;  // the folder that the game is played from
    double seconds = 0;  // of real time, for its download
    bool needsWifi = false;
  };

  // Packs arrive in folders below `folder`.
  PackStore(std::string folder, rt::ScriptedHost& host);

  void Offer(const std::string& id, Pack pack);
  void Fail(const std::string& id, int errorCode);
  // Where the files of a completed pack lie until it is cancelled. The store knows no "#": it has "res_lang_" in place
  // of "res#lang_".
  std::string GetResourceRoot(const std::string& id) const;

  bool CanDownload(const std::string& id) override;
  bool IsInstallDownload(const std::string&) override { return false; }
  std::string GetVersion(const std::string& id) override;
  // When it is done the files are in the pack's target, and the registry has seen them.
  rt::Ref<Tovu::E3D::GoogleGAD::IAssetPackDownload> StartDownload(const std::string& id,
                                                                  const rt::CancelToken& token) override;

 private:
  class Download;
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
  void Start(const std::string& id);
  void Pause(const std::string& id);
  void Cancel(const std::string& id);
  std::string Describe(const std::string& id);

  const std::string _folder;
  std::map<std::string, Delivery> _deliveries;  // by the store's form of the id
};

}  // namespace host
