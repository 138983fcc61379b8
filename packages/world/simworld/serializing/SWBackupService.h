#pragma once
#include "saving/keelmoor/Keelmoor.h"
#include "world/simworld/serializing/SimWorldKmSerializer.h"

namespace Kestrum::Nimbo::SimWorld {

// Copies the container of one save root into its backups. A backup that is being written leaves the last one alone, and
// replaces it in one step.
class SWBackupService : public rt::Object, public ::Keelmoor::IBackupService {
  RT_LOCAL_OBJECT(SWBackupService, ::Keelmoor::IBackupService)
  // The id is for the log.
  SWBackupService(std::string id, rt::Ref<SimWorldKmSerializer> serializer);

  // The recent backup, and the stable one. Saves that wait in the queue go first.
  void Backup() override;
  void BackupEntirely();
  // The same as jobs of the queue. One that waits joins the next of its kind for the same container.
  rt::Task<> BackupAsync(rt::Ref<::Keelmoor::AsyncIO> asyncIO, rt::CancelToken token) override;
  rt::Task<> BackupEntirelyAsync(rt::Ref<::Keelmoor::AsyncIO> asyncIO, rt::CancelToken token);

 private:
  void DoBackup(BackupState state);
  rt::Task<> Queue(rt::Ref<::Keelmoor::AsyncIO> asyncIO, const char* operation, rt::Action<> action,
                   rt::CancelToken token);

  std::string _id;
  rt::Ref<SimWorldKmSerializer> _serializer;
};

}  // namespace Kestrum::Nimbo::SimWorld
