/*
 * Writes the recent or the stable backup of one container, at once or as a job of the save queue.
 * The queued forms run the same methods as the direct ones, and both end in DoBackup, which
 * completes the waiting jobs before the serializer copies the container.
 */
#include "world/simworld/serializing/SWBackupService.h"

namespace Kestrum::Nimbo::SimWorld {

SWBackupService::SWBackupService(std::string id, rt::Ref<SimWorldKmSerializer> serializer)
    : _id(std::move(id)), _serializer(std::move(serializer)) {
  // The member is tested, since the parameter has been moved from.
  if (!_serializer) throw rt::ArgumentNullException("serializer");
}

void SWBackupService::Backup() { DoBackup(BackupState::MostRecent); }
void SWBackupService::BackupEntirely() { DoBackup(BackupState::MostStable); }

void SWBackupService::DoBackup(BackupState state) {
  Plainkit::LoggerMan::GetOrCreateLogger("SimWorld", Plainkit::LogLevel::Info)
      ->Info("Backup {0}: {1} to: {2}", state == BackupState::MostRecent ? "Recent" : "Entirely", _id,
             _serializer->GetFilePath(state));
  _serializer->GetAsyncIO()->ForceComplete();
  _serializer->Backup(state);
}

rt::Task<> SWBackupService::Queue(rt::Ref<::Keelmoor::AsyncIO> asyncIO, const char* operation, rt::Action<> action,
                                  rt::CancelToken token) {
  // The key joins the container with the operation's name, so a recent and a stable backup of one
  // container stay separate jobs.
  auto job = rt::New<::Keelmoor::AsyncVoidJob>(::Keelmoor::AsyncJob::Key{_serializer.Get(), operation},
                                               std::move(action), token);
  // The copy is taken from the container, not from the records in memory.
  job->usesLiveState = false;
  // It follows the storing of what it copies.
  job->letsSavesPass = true;
  asyncIO->QueueJob(job);
  co_await job->GetTask();
}

rt::Task<> SWBackupService::BackupAsync(rt::Ref<::Keelmoor::AsyncIO> asyncIO, rt::CancelToken token) {
  return Queue(asyncIO, "BackupAsync", {this, &SWBackupService::Backup}, token);
}
rt::Task<> SWBackupService::BackupEntirelyAsync(rt::Ref<::Keelmoor::AsyncIO> asyncIO, rt::CancelToken token) {
  return Queue(asyncIO, "BackupEntirelyAsync", {this, &SWBackupService::BackupEntirely}, token);
}

}  // namespace Kestrum::Nimbo::SimWorld
