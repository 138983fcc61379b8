/*
 * Refuses a holder without an id or serializer, and hands backups to the service that is set, the
 * asynchronous ones with the serializer's queue.
 */
#include "saving/keelmoor/Keelmoor.h"

#include "engine/core/Describe.h"

namespace Keelmoor {

RT_CLASS(IBackupService);
RT_CLASS(IKeelmoor, RT_BASES(rt::IDisposable));

}  // namespace Keelmoor

namespace Keelmoor::DefaultImpl {

Keelmoor::Keelmoor(std::string id, rt::Ref<Serializer> serializer)
    : _id(std::move(id)), _serializer(std::move(serializer)) {
  if (_id.empty()) throw rt::ArgumentNullException("id");
  if (!_serializer) throw rt::ArgumentNullException("serializer");
}

void Keelmoor::Backup() {
  if (auto service = _backupService) service->Backup();
}

rt::Task<> Keelmoor::BackupAsync(rt::CancelToken token) {
  // The local reference keeps the service alive until its backup ends, even if another one is set
  // meanwhile.
  if (auto service = _backupService) co_await service->BackupAsync(_serializer->GetAsyncIO(), token);
}

}  // namespace Keelmoor::DefaultImpl
