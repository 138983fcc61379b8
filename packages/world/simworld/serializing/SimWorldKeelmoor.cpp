/*
 * Does for save roots what does not depend on their record's class: checks ids, enters and removes
 * roots at the central save processor, and mends a root that failed to load. When MendRoot
 * returns, the caller's loop loads again; when it throws, the load has failed.
 */
#include "world/simworld/serializing/SimWorldKeelmoor.h"

#include "engine/core/Describe.h"
#include "world/simworld/serializing/CentralSaveProcessor.h"

RT_CLASS(Kestrum::Nimbo::SimWorld::ISimWorldKeelmoor, RT_BASES(::Keelmoor::IKeelmoor));

namespace Kestrum::Nimbo::SimWorld::Internal {

void MendRoot(const std::string& id, SimWorldKmSerializer& serializer, const std::function<void()>& read,
              const std::exception_ptr& error) {
  std::exception_ptr last = error;
  if (rt::IsError<::Keelmoor::DamagedSaveException>(error)) {
    Plainkit::LoggerMan::GetOrCreateLogger("SimWorldKeelmoor")
        ->Error("读取存档出错，准备加载备份文件：\n{0}", rt::ToText(error));
    try {
      return serializer.RestoreRoot(id, read);
    } catch (...) {
      // The failure of the repair then becomes the cause that is reported, in place of the first
      // error.
      last = std::current_exception();
    }
  }
  throw UnableToLoadDataException("无法读取存档: " + serializer.GetFilePath(), last);
}

const std::string& CheckRootId(const std::string& id) {
  // The escaped form is measured, because that is the name in the container and it can be longer
  // than the id.
  if (::Keelmoor::EscapeKmId(id).size() > ::SimFS::Filebase::kMaxNameLength)
    throw rt::ArgumentException("\"" + id + "\" is too long.", "id");
  return id;
}

void RegisterRoot(const rt::Ref<ISimWorldKeelmoor>& root) { CentralSaveProcessor::GetInstance()->AddKeelmoor(root); }

void UnregisterRoot(const rt::Ref<ISimWorldKeelmoor>& root) {
  if (auto central = CentralSaveProcessor::GetInstanceMaybe()) central->RemoveKeelmoor(root);
}

}  // namespace Kestrum::Nimbo::SimWorld::Internal
