/*
 * Reads and rewrites a JSON object that maps part keys to hashes. Change goes through Read, hands
 * a copy to the caller's function and replaces the file only when the copy differs.
 */
#include "sub-apps/sub-app-system/registry/IntegrityRecord.h"

#include "engine/files/File.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/package-reader/PathHelper.h"
#include "services/zqv/fidi/FiDi.h"
#include "sub-apps/sub-app-system/registry/RegistryLog.h"

namespace Kestrum::Nimbo::SubAppSys {

using ::Kestrum::Zaziv::PackageReader::PathHelper;

std::optional<IntegrityRecord::FileHashes> IntegrityRecord::Read(const std::string& folder,
                                                                 const std::string& fileName) {
  const std::string path = PathHelper::Combine({folder, fileName});
  if (!ZQV::FiDi::FileExists(path)) return {};
  // Outside the try on purpose: a read error must not look like a damaged record. Change would
  // take that for an empty one and overwrite the hashes still in the file.
  const std::string text = ZQV::FiDi::ReadAllText(path);
  try {
    rt::Ref<Brio::KSJsonObject> json = Brio::KSJson::Deserialize(text);
    rt::Ref<Brio::KSJsonDictionary> members = json ? json->AsDictionary() : nullptr;
    if (!members) return {};
    FileHashes hashes;
    // A part without a value keeps its key, with an empty hash.
    for (auto& [key, value] : *members) hashes[key] = value ? value->AsString().value_or("") : "";
    return hashes;
  } catch (...) {
    RegistryLog::Error(ZQV::LoggedError{std::current_exception()});
    return {};
  }
}

bool IntegrityRecord::Change(const std::string& folder, const std::function<void(FileHashes&)>& change) {
  try {
    // A missing or unparsable record starts out empty, so the change can build a new one.
    const FileHashes before = Read(folder, SubAppManUtil::HASH_FILE).value_or(FileHashes());
    FileHashes after = before;
    change(after);
    if (after == before) return true;
    rt::File::ReplaceAllText(PathHelper::Combine({folder, SubAppManUtil::HASH_FILE}), Brio::KSJson::Serialize(after));
    return true;
  } catch (const rt::Exception&) {
    RegistryLog::Warning("无法保存" + folder + "的校验码: " + rt::MessageOf(std::current_exception()));
    return false;
  }
}

}  // namespace Kestrum::Nimbo::SubAppSys
