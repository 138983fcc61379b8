#pragma once
#include "engine/tasks/Task.h"
#include "services-2d/app-data/LoadGameData.h"

namespace Kestrum::Modules::SubAppSys::Products {

// A product line of the host. It prepares what a game of the line finds when it is launched: the facts in Info, the
// folders of its modules, its saves and the volumes. It is made for one launch.
//
//   if (!co_await product->OnUpdateWorldInfos(loadGameData)) ...      modules are missing
class IProduct : public rt::Object {
  RT_OBJECT(IProduct)
  using LoadGameData = rt::Ref<App::LoadGameData>;
  using Texts = std::vector<std::string>;

  // Afterwards it is known where each module lies: the updates that wait can be merged.
  virtual rt::Task<bool> OnUpdateWorldInfos(LoadGameData loadGameData) = 0;
  // Lets all layers collide with all others again.
  void ResetCollisionRelations();

 protected:
  // How a line finds the modules that its games name. They differ in what may be missing, and in how they report it.
  enum class ModuleRule { World, Vyr, Dlm, DlmTest };

  // The first steps of every launch: notes what the host says of the game, registers these built-in modules, and merges
  // what waits for the game itself, so that its entry can be read. With `isMix` the game has the module "Common"
  // without naming it. With `usesDataPath` its modules lie in the host's folder for them, if there is one.
  rt::Task<> Prepare(LoadGameData loadGameData, Texts buildInModuleIds, bool isMix = true, bool usesDataPath = true);
  // Lets the game's scripts reach the folders that the host names.
  static void SetGameFolders(const LoadGameData& loadGameData);
  static void SetInfo(const LoadGameData& loadGameData);
  static void ReadVersion();
  // Has the game's preferences kept in this folder. Their cache is deleted at the first launch of a run, or at each.
  static void SetSaves(const std::string& folder, bool alwaysDeletesCache = false);
  static void AddWorldModule(const std::string& id, const std::string& folderName, const std::string& root);
  // Returns the modules that the game's entry names, or none.
  static std::optional<Texts> GetModules();
  // Registers these modules with the folders that the host has given for them. False when one is missing: those before
  // it stay registered.
  static bool AddBuildInfo(const LoadGameData& loadGameData, ModuleRule rule);
  // Does that and takes an error for a missing module.
  static bool TryAddBuildInfo(const LoadGameData& loadGameData, ModuleRule rule);
  // What the lines Dlm and DlmTest share.
  rt::Task<bool> PrepareDlm(LoadGameData loadGameData, Texts buildInModuleIds, ModuleRule rule);
  // What the lines World and WorldVyr share. The game brings modules along in its own folder.
  rt::Task<> PrepareWorld(LoadGameData loadGameData, bool isMix);
  // Takes the volumes that the host has for all games.
  static void ApplyGameSoundSettings();

  // Moves the saves of all children to where one has its own, and deletes their folder. Nothing is moved once the new
  // folder has files. What cannot be moved stays where it is.
  static void MoveFilesToSavePath(const std::string& oldPath, const std::string& newPath);
  // The new folder appears when all files are ready for it. A call that was interrupted is completed by the next one.
  static void MoveFiles(const std::string& oldPath, const std::string& newPath);
  static void MoveFileToDestination(const std::string& file, const std::string& oldPath, const std::string& savePath);
  static bool HasFiles(const std::string& folder);
};

}  // namespace Kestrum::Modules::SubAppSys::Products
