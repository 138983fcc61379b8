#pragma once
#include <atomic>

#include "saving/keelmoor/AsyncIO.h"
#include "saving/keelmoor/Multicast.h"
#include "world/simworld/serializing/internal/ContainerFile.h"

namespace Kestrum::Nimbo::SimWorld {

// The save containers of one folder. What was kept in any of them reaches the disk together: a process that is killed at
// any moment leaves all of it or nothing, so that what moves from one container to another is never lost between the two.
//
//   auto folder = rt::New<ContainerFolder>(path, queue);
//   auto file = folder->Open("hall.smfs");
//   auto files = rt::New<SimFS::Filebase>(file);
//   transaction->Commit();
//   if (file->Keep()) folder->QueueStoring();  // or file->Drop(), where the commit stopped half-way
//
// All changed pages go into one journal first, with a checksum. The next start finishes what a killed process had begun;
// a journal that is not complete was never begun to be applied, and is dropped.
//
// Is used by the queue's jobs, and by the main thread while none runs.
class ContainerFolder : public rt::Object, public virtual rt::IDisposable {
  RT_LOCAL_OBJECT(ContainerFolder, rt::IDisposable)
  ContainerFolder(std::string path, rt::Ref<::Keelmoor::AsyncIO> asyncIO);

  // Opens a container's file, with what the journal of a killed process has for it. The name may lead through folders.
  rt::Ref<ContainerFile> Open(const std::string& name);
  // What could not be stored yet goes on waiting, and is there when the container is opened again.
  void Close(const rt::Ref<ContainerFile>& file);
  // Returns once nothing waits for the closed file any more, so that it can be replaced; else throws what the disk says.
  void Abandon(const std::string& name);
  // Has all changes stored at the end of the frame.
  void QueueStoring();
  // Between these two, what is stored stays as it was, because one container lacks what others may have given up for it.
  void HoldBack() { ++_holders; }
  void GoOn() { --_holders; }
  // Ends when all that is saved by now has reached the disk.
  rt::Task<> StoreAsync();
  // Stores all. Returns false where it is held back. When it fails, as on a full disk, all changes go on waiting, and
  // reading still finds them.
  bool Store();
  // The same for a container that is about to close, which can't wait.
  void StoreAtLast();
  // Tries again what has failed.
  void RetryStoring();
  // Ends the use of the folder, once all its containers are closed. What was not stored by then is lost.
  void Dispose() override;

  // Raised on the thread that tried to store.
  ::Keelmoor::Multicast<std::exception_ptr> StoringFailed;

 private:
  struct Entry {
    std::string name;
    ContainerFile::Changes changes;
    std::string ownJournal = {};  // that of an earlier version, which had one for each container
  };
  struct OpenFile {
    std::string name;
    rt::Ref<ContainerFile> file;
    bool isInUse = true;
  };
  std::string PathOf(const std::string& name) const { return _path + '/' + name; }
  void CloseUnused();
  // Makes it where there is none: on a full disk all can still be read.
  void OpenJournal();
  void FinishJournal();
  void StoreNow();
  void WriteJournal();
  void ReadJournal();
  void ReadOwnJournal(const std::string& name);

  const std::string _path;
  const rt::Ref<::Keelmoor::AsyncIO> _asyncIO;
  rt::Ref<rt::FileStream> _journal;  // none before the first change
  std::vector<OpenFile> _open;
  std::vector<Entry> _unfinished;  // what the journals on the disk hold and the files may lack
  std::atomic<bool> _isStoringQueued{false}, _hasFailed{false};
  std::atomic<int> _holders{0};
};

}  // namespace Kestrum::Nimbo::SimWorld
