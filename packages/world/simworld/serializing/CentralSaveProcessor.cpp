/*
 * Drives the saving and backing up of open containers from a root's first load, a repeating timer
 * and the app's save event. Folders and backups share one queue for this work. The world's root
 * and time zones must exist before the constructor runs, since it uses both.
 */
#include "world/simworld/serializing/CentralSaveProcessor.h"

#include "engine/core/Describe.h"
#include "engine/device/Application.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/serializing/internal/ContainerFolder.h"
#include "world/simworld/time-zone/TimeZoneMan.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(CentralSaveProcessor, RT_BASES(Plainkit::Destroyable, IProcessor));

constexpr float kSecondsBetweenBackups = 5;

CentralSaveProcessor::CentralSaveProcessor()
    : _asyncIO(rt::New<::Keelmoor::FrameLoop::FrameLoopAsyncIOImpl>(SimWorldMan::GetRoot())),
      _tz(rt::New<TimeZoneMember>()) {
  SimWorldMan::GetTimeZones()->SwitchTimeZone(_tz, TimeZoneNames::RealWorld);
  _tz->AddInterval(kSecondsBetweenBackups, {rt::WeakRef(this), &CentralSaveProcessor::BackupTimer}, true);
  rt::Application::onSave.Add({rt::WeakRef(this), &CentralSaveProcessor::Flush});
}

// The slot is made empty on first use and filled through the reference. Paths are compared as
// text, so one directory must be spelled the same way each time to get the same folder.
rt::Ref<ContainerFolder> CentralSaveProcessor::GetFolder(const std::string& path) {
  rt::Ref<ContainerFolder>& folder = _folders[path];
  if (!folder) folder = rt::New<ContainerFolder>(path, _asyncIO);
  return folder;
}

void CentralSaveProcessor::AddSerializer(rt::Ref<SimWorldKmSerializer> serializer) {
  if (!serializer) throw rt::ArgumentNullException("serializer");
  _activeSerializers.push_back(std::move(serializer));
}

// Takes out all entries of the serializer, while RemoveKeelmoor takes out one, so a root added
// twice has to be removed twice.
void CentralSaveProcessor::RemoveSerializer(const rt::Ref<SimWorldKmSerializer>& serializer) {
  std::erase(_activeSerializers, serializer);
}

void CentralSaveProcessor::AddKeelmoor(rt::Ref<ISimWorldKeelmoor> km) {
  if (!km) throw rt::ArgumentNullException("km");
  km->GetOnDataLoaded()->AddListener({rt::WeakRef(this), &CentralSaveProcessor::OnKeelmoorDataLoaded});
  _activeKeelmoors.push_back(std::move(km));
}

void CentralSaveProcessor::RemoveKeelmoor(const rt::Ref<ISimWorldKeelmoor>& km) {
  auto found = std::ranges::find(_activeKeelmoors, km);
  if (found != _activeKeelmoors.end()) _activeKeelmoors.erase(found);
}

// insert().second is true only for an id not seen before, so a root that loads again under the
// same id starts no second full backup.
void CentralSaveProcessor::OnKeelmoorDataLoaded(const ISimWorldKeelmoor::EventArgs& args) {
  if (_entirelyBackedupIds.insert(args.Keelmoor->GetId()).second)
    args.Keelmoor->GetSWBackupService()->BackupEntirelyAsync(_asyncIO, {}).Forget();
}

// The parameters are held by value because the coroutine may go on after BackupTimer has returned.
rt::Task<> CentralSaveProcessor::KeelmoorBackupAsync(rt::Ref<ISimWorldKeelmoor> km,
                                                     rt::Ref<::Keelmoor::AsyncIO> asyncIO) {
  std::exception_ptr error;
  try {
    co_await km->GetSWBackupService()->BackupAsync(asyncIO, {});
  } catch (...) {
    error = std::current_exception();
  }
  if (!error) co_return;
  // The old backup is still there, and the next tick tries again.
  km->GetSWSerializer()->SetNeedsBackup();
  std::rethrow_exception(error);
}

void CentralSaveProcessor::BackupTimer() {
  for (const auto& [path, folder] : _folders) folder->RetryStoring();
  // The first root of a changed container backs it up for all.
  for (auto& km : std::vector(_activeKeelmoors)) {
    // The mark is taken before the backup has ended, which is why KeelmoorBackupAsync sets it
    // again on failure.
    if (km->GetSWSerializer()->TakeNeedsBackup()) KeelmoorBackupAsync(km, _asyncIO).Forget();
  }
}

void CentralSaveProcessor::Flush() {
  SimWorldMan::GetLogger()->Info("Flush Saves");
  // Storing flushes each container to the disk.
  for (const auto& [path, folder] : _folders) folder->RetryStoring();
  for (auto& serializer : std::vector(_activeSerializers)) serializer->Finish();
  // Comes last, so that work still in the queue after the steps above is done before the app goes
  // on.
  _asyncIO->ForceComplete();
}

void CentralSaveProcessor::OnDispose() {
  // Taken off first, so that no Flush reaches containers that are being closed.
  rt::Application::onSave.Remove({rt::WeakRef(this), &CentralSaveProcessor::Flush});
  // Pending work is completed while the containers are still open.
  _asyncIO->ForceComplete();
  // A container that somebody has left open could not be opened by the next world.
  for (auto& serializer : std::vector(_activeSerializers)) serializer->Dispose();
  _asyncIO->Dispose();
  for (const auto& [path, folder] : _folders) folder->Dispose();
  _tz->Dispose();
  SingletonProcessor::OnDispose();
}

}  // namespace Kestrum::Nimbo::SimWorld
