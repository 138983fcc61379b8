#pragma once
#include <string>

#include "engine/files/Stream.h"
#include "engine/tasks/CancelToken.h"
#include "engine/tasks/Task.h"

namespace Kestrum::Nimbo::SubAppSys {

class SubAppManagementData;

// Opens the files of sub-apps, also those that lie inside the application package. Paths are relative to the sub-app's
// folder.
class ISubAppFileLoadingService : public rt::Interface {
 public:
  RT_INTERFACE(ISubAppFileLoadingService)
  using Data = rt::Ref<SubAppManagementData>;
  virtual rt::Ref<rt::Stream> OpenRead(const Data& data, const std::string& path, bool forceIntoMemory) = 0;
  virtual rt::Task<rt::Ref<rt::Stream>> OpenReadAsync(Data data, std::string path, bool forceIntoMemory,
                                                      rt::CancelToken token) = 0;
  // Copies a file of the package to the record's cache folder, where it can be read as a plain file.
  virtual void MakeSureFileReady(const Data& data, const std::string& path) = 0;
  virtual rt::Task<> MakeSureFileReadyAsync(Data data, std::string path, rt::CancelToken token) = 0;
};

// Sub-apps of the package are no longer copied, so nobody calls it.
class IEmbededSubAppCopyHandler : public rt::Interface {
 public:
  RT_INTERFACE(IEmbededSubAppCopyHandler)
  virtual void OnBeforeCopy(const std::string& source, const std::string& target) = 0;
  virtual void OnEndCopy() = 0;
  virtual void OnFileCopied(const std::string& relativePath) = 0;
};

}  // namespace Kestrum::Nimbo::SubAppSys
