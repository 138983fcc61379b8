#include "engine/files/AppFolders.h"

#include "engine/core/Exception.h"
#include "engine/core/StateReset.h"
#include "engine/files/ClaimFolder.h"
#include "engine/files/Directory.h"

namespace rt {
namespace {

struct {
  std::string data, persistentData, temporaryCache, streamingAssets;
} folders;

const std::string& Known(const std::string& folder) {
  if (folder.empty()) throw InvalidOperationException("The app's folders are not set yet: call AppFolders::Set");
  return folder;
}

}  // namespace

void AppFolders::Set(std::string data, std::string persistentData, std::string temporaryCache) {
  for (const std::string& folder : {persistentData, temporaryCache}) {
    ClaimFolder(folder);
    Directory::Create(folder);
  }
  std::string streamingAssets = "jar:file://" + data + "!/assets";
  folders = {std::move(data), std::move(persistentData), std::move(temporaryCache), std::move(streamingAssets)};
}

bool AppFolders::AreSet() { return !folders.data.empty(); }

const std::string& AppFolders::GetData() { return Known(folders.data); }
const std::string& AppFolders::GetPersistentData() { return Known(folders.persistentData); }
const std::string& AppFolders::GetTemporaryCache() { return Known(folders.temporaryCache); }
const std::string& AppFolders::GetStreamingAssets() { return Known(folders.streamingAssets); }

static const StateReset reset(Until::ProcessEnds, [] { folders = {}; });

}  // namespace rt
