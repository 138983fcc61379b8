#pragma once
#include "engine/files/Archive.h"
#include "engine/tasks/Task.h"
#include "sub-apps/sub-app-system/registry/FolderChange.h"
#include "sub-apps/sub-app-system/registry/SubAppManUtil.h"

namespace Kestrum::Nimbo::SubAppSys {

// The next version of an installed sub-app. It waits beside the installed one, in a folder of its own, until all of it
// is there, and then takes its place in one quick pass:
//
//   auto update = rt::New<PreparedUpdate>(folder);
//   co_await Unpack(archive, update->GetFilesFolder());
//   if (update->SetReady(record, recordAfter)) co_await update->Finish();
//
// When the process ends before it is ready, the installed version stays as it was. After that the next start finishes
// the update. It does so, too, when a child plays the installed version, which keeps its files to its end. For the main
// thread.
class PreparedUpdate : public rt::Object {
  RT_LOCAL_OBJECT(PreparedUpdate)
  static constexpr const char* FOLDER = "_next";

  explicit PreparedUpdate(std::string folder);
  ~PreparedUpdate() override;

  std::string GetFilesFolder() const;
  // Takes the record as it is now and as the update leaves it: others may change it before that takes its place. Returns
  // false when the sub-app was deleted meanwhile, and this update with it.
  bool SetReady(const SubAppManUtil::FileHashes& now, const SubAppManUtil::FileHashes& after);
  // Before, the record must call the sub-app unfinished. Returns false when the sub-app was deleted meanwhile: files
  // may have come into its folder afterwards. After an error the next start tries again.
  rt::Task<bool> Finish();
  // Deletes what has come so far.
  rt::Task<> Drop();

  // Whether there is room for the archives' content beside what is installed.
  static bool HasRoomFor(const std::vector<rt::Ref<rt::Archive>>& archives);
  // Moves all files to the same places below another folder, over those that are there. For worker threads too. What an
  // earlier pass has moved is not there any more, so it can be run again.
  static void MoveFiles(const std::string& from, const std::string& to);

  // For whoever reads the folder, before he does.
  static void FinishInterrupted(const std::string& folder);
  // Whether all of an update is there and has yet to take its place. The folder's mark is then no sign of damage.
  static bool IsReady(const std::string& folder);
  // Whether it brings the part with this hash.
  static bool Brings(const std::string& folder, const std::string& key, const std::string& hash);
  // Whether a sub-app that is loaded reads from the folder.
  static bool IsPlayed(const std::string& folder);

 private:
  const std::string _folder;
};

}  // namespace Kestrum::Nimbo::SubAppSys
