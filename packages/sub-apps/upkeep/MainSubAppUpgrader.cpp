#include "sub-apps/upkeep/MainSubAppUpgrader.h"

#include "engine/core/Describe.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "sub-apps/server-data/SubAppDataHelper.h"

namespace App::Main {

using ::Kestrum::Nimbo::SubAppSys::SubAppManUtil;

MainSubAppUpgrader::MainSubAppUpgrader(const Data& data, rt::Ref<SubAppModel> model, std::string targetDirectory)
    : SubAppMainPartDownloader(data->GetAppId(), false, "") {
  _managementData = data;
  _subAppModel = std::move(model);
  _targetDir = std::move(targetDirectory);
}

rt::Task<> MainSubAppUpgrader::RemoveIntegrityFiles(rt::CancelToken token) {
  co_await WaitForOthers(token);
  // An update that waits there would mix with this one.
  _integrityHashes.clear();
  rt::File::Delete(rt::Path::Combine(_targetDir, SubAppManUtil::HASH_FILE));
  rt::Directory::Delete(_targetDir);
}

rt::Task<> MainSubAppUpgrader::WriteIntegrityFiles(rt::CancelToken) {
  SaveStructFile(_targetDir);
  SubAppManUtil::SaveIntegrityHashData(_integrityHashes, _targetDir);
  rt::File::Delete(rt::Path::Combine(_targetDir, SubAppDataHelper::CACHE_FILE_NAME));
  co_return;
}

RT_CLASS(MainSubAppUpgrader, RT_BASES(SubAppMainPartDownloader));

}  // namespace App::Main
