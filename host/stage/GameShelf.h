#pragma once
#include <map>
#include <string>
#include <vector>

#include "engine/tasks/Task.h"
#include "services-2d/sub-app-store/data/ResponseData.h"
#include "stand-ins/GameFiles.h"
#include "stand-ins/LocalServer.h"
#include "stand-ins/ScriptedHost.h"
#include "sub-apps/server-data/BundleSubAppResponseData.h"

namespace host {

// The games that app_game() has built: some are on the phone, the others are offered by the maker's server.
class GameShelf {
 public:
  static constexpr const char* kVersion = "1.0.0";  // of every game

  // `built` is the folder that games are built into, `phone` the one in which the phone keeps them. Films below
  // a game's "video/any" have no words, and come as those of the phone's language.
  GameShelf(std::string built, std::string phone, std::string language, rt::ScriptedHost& host,
            rt::LocalServer& server);

  // Puts a game on the phone, as the app's own installer leaves it.
  void Install(const std::string& id) const;
  // Takes a game off the phone when it has been built anew since it came there. Its saves lie elsewhere, and stay.
  void RemoveIfOutdated(const std::string& id) const;
  // On the server, which takes so many seconds for it.
  void Offer(const std::string& id, double seconds = 0);
  // The server's list names all 3D games, also those that it does not offer here.
  App::Main::SubPackageData& List(const std::string& id);

  // Has the host app itself install a 2D game from the server, if it is not on the phone.
  rt::Task<> Fetch(std::string id) const;

  // 2D games are written in Lua: they have no code of their own, and the server has a list for them alone.
  bool IsGame2D(const std::string& id) const { return IsGame2D(_built, id); }
  static bool IsGame2D(const std::string& built, const std::string& id);
  // Returns the phone's language, or English for a 2D game that does not speak it.
  std::string GetLanguage(const std::string& id) const;

  rt::GameFiles ReadAll(const std::string& id) const;
  // Every game has one of its own, installed or not.
  std::string GetFolder(const std::string& id) const;

 private:
  rt::GameFiles ReadPacked(const std::string& id) const;
  // With the files that describe a game, which an installation rewrites.
  rt::GameFiles ReadContent(const std::string& id) const;
  rt::GameFiles ReadCode(const std::string& id) const;
  // An archive on the server.
  struct Offered {
    std::string hash;
    int64_t size;
    std::vector<App::Main::FileUrl> urls;
  };
  Offered Serve(const std::string& name, std::vector<uint8_t> bytes);
  void List2D(const std::string& id);

  static rt::Task<> Fetch(std::string url, std::string hash, std::string folder);

  const std::string _built, _phone, _language;
  rt::LocalServer& _server;
  const rt::Ref<App::Main::BundleSubAppResponseData> _offers = rt::New<App::Main::BundleSubAppResponseData>();
  std::map<std::string, Offered> _offers2D;
  Kestrum::App::BundleSubAppResponseData _list2D;
};

}  // namespace host
