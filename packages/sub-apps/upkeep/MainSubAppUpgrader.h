#pragma once
#include "sub-apps/downloads/modules/SubAppMainPartDownloader.h"

namespace App::Main {

// Downloads what is new of the main sub-app into a folder beside it, and records there what it is. The running one
// stays as it is.
class MainSubAppUpgrader : public SubAppMainPartDownloader {
  RT_OBJECT(MainSubAppUpgrader)
  MainSubAppUpgrader(const Data& data, rt::Ref<SubAppModel> model, std::string targetDirectory);

 protected:
  // There is nothing to replace.
  rt::Task<> UnpackAll(std::vector<OpenedArchive> archives, Resources files, Progress progress,
                       rt::CancelToken token) override {
    return SubAppFilesDownloadModuleCommon::UnpackAll(std::move(archives), std::move(files), progress, token);
  }
  rt::Task<> RemoveIntegrityFiles(rt::CancelToken token) override;
  rt::Task<> WriteIntegrityFiles(rt::CancelToken token) override;
  void RemoveIntegrityForKey(const KeyFilePair&) override {}
  void SaveIntegrityForKey(const KeyFilePair& file) override { _integrityHashes[file.key] = file.hash; }

 private:
  ::Kestrum::Nimbo::SubAppSys::SubAppManUtil::FileHashes _integrityHashes;
};

}  // namespace App::Main
