#pragma once
#include "sub-apps/downloads/modules/BasicSubAppFilesDownloadModuleV2.h"

namespace App::Main {

// The older base, for games that bring a module of their own. It knows no sub-app and no server's data.
class BasicSubAppFilesDownloadModule : public BasicSubAppFilesDownloadModuleV2 {
  RT_OBJECT(BasicSubAppFilesDownloadModule)
  // Who unpacks into one folder takes turns.
  const std::string& GetSubAppId() const override { return GetTargetDirectory(); }
  virtual void Dispose() {}

 protected:
  // Before the first archive is unpacked, and after the last.
  virtual void RemoveIntegrityFiles() = 0;
  virtual void WriteIntegrityFiles() = 0;

 private:
  rt::Task<bool> CheckNoServerData(rt::CancelToken) final { co_return false; }
  rt::Task<> RemoveIntegrityFiles(rt::CancelToken) final {
    RemoveIntegrityFiles();
    co_return;
  }
  rt::Task<> WriteIntegrityFiles(rt::CancelToken) final {
    WriteIntegrityFiles();
    co_return;
  }
};

}  // namespace App::Main
