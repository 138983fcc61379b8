#include "world/simworld/serializing/SimWorldKeelmoor.h"

#include "engine/core/Describe.h"
#include "saving/stowbin-hybrid/StowbinSerializer.h"
#include "world/simworld/serializing/CentralSaveProcessor.h"

RT_CLASS(Kestrum::Nimbo::SimWorld::ISimWorldKeelmoor, RT_BASES(::Keelmoor::IKeelmoor));

namespace Kestrum::Nimbo::SimWorld::Internal {

constexpr int kMaxAttempts = 5;

void RootLoading::PrepareRetry(const std::exception_ptr& error) {
  if (++_attempts < kMaxAttempts && _serializer->GetCanRetry() && SimWorldKmSerializer::IsDamage(error)) {
    Plainkit::LoggerMan::GetOrCreateLogger("SimWorldKeelmoor")
        ->Error("读取存档出错，准备加载备份文件：\n{0}", rt::ToText(error));
    // Where a game's code is still missing, the backups cannot be read either, and nothing is wrong with the save.
    bool mayBeWhole = rt::IsError<Stowbin::UnknownMemberException>(error);
    if (_serializer->TryLoadBackup(_rootId, _state, !mayBeWhole)) return;
  }
  throw UnableToLoadDataException("无法读取存档: " + _serializer->GetFilePath(), error);
}

void RegisterRoot(const rt::Ref<ISimWorldKeelmoor>& root) { CentralSaveProcessor::GetInstance()->AddKeelmoor(root); }

void UnregisterRoot(const rt::Ref<ISimWorldKeelmoor>& root) {
  if (auto central = CentralSaveProcessor::GetInstanceMaybe()) central->RemoveKeelmoor(root);
}

}  // namespace Kestrum::Nimbo::SimWorld::Internal
