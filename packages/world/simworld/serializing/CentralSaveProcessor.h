#pragma once
#include <map>
#include <set>

#include "saving/keelmoor/FrameLoopAsyncIOImpl.h"
#include "world/simworld/Processors.h"
#include "world/simworld/serializing/SimWorldKeelmoor.h"

namespace Kestrum::Nimbo::SimWorld {

class ContainerFolder;

// Owns the queue in which all containers of the world save, and backs them up: each once after its first load, and at
// most 5 seconds after every change. Of the main thread.
class CentralSaveProcessor : public SingletonProcessor<CentralSaveProcessor> {
  RT_OBJECT(CentralSaveProcessor)
  CentralSaveProcessor();

  rt::Ref<::Keelmoor::AsyncIO> GetAsyncIO() const { return _asyncIO; }
  // Returns the folder in which containers are stored together.
  rt::Ref<ContainerFolder> GetFolder(const std::string& path);
  // Serializers and roots enter and leave by themselves. Removing none does nothing.
  void AddSerializer(rt::Ref<SimWorldKmSerializer> serializer);
  void RemoveSerializer(const rt::Ref<SimWorldKmSerializer>& serializer);
  void AddKeelmoor(rt::Ref<ISimWorldKeelmoor> km);
  void RemoveKeelmoor(const rt::Ref<ISimWorldKeelmoor>& km);

 protected:
  // Waits until all that was saved is on the disk, and closes the containers.
  void OnDispose() override;

 private:
  void OnKeelmoorDataLoaded(const ISimWorldKeelmoor::EventArgs& args);
  void BackupTimer();
  static rt::Task<> KeelmoorBackupAsync(rt::Ref<ISimWorldKeelmoor> km, rt::Ref<::Keelmoor::AsyncIO> asyncIO);
  void Flush();

  rt::Ref<::Keelmoor::AsyncIO> _asyncIO;
  std::vector<rt::Ref<ISimWorldKeelmoor>> _activeKeelmoors;
  std::vector<rt::Ref<SimWorldKmSerializer>> _activeSerializers;
  std::map<std::string, rt::Ref<ContainerFolder>> _folders;
  std::set<std::string> _entirelyBackedupIds;
  rt::Ref<TimeZoneMember> _tz;
};

}  // namespace Kestrum::Nimbo::SimWorld
