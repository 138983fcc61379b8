#include "services-2d/luabundle/LuaBinUtil.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/text/Version.h"

namespace Tovu::LuaBundle {

RT_CLASS(IFileOperations);

namespace {

rt::Ref<IFileOperations> installed;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { installed = nullptr; });

}  // namespace

rt::Ref<IFileOperations> LuaBinUtil::GetFileOps() { return installed; }

void LuaBinUtil::SetFileOps(rt::Ref<IFileOperations> fileOps) { installed = std::move(fileOps); }

std::string LuaBinUtil::GetFileName(std::string_view version) {
  return rt::Version::Parse(version) < rt::Version::Parse(MIN_BUNDLE_VERSION) ? OLD_FILE_NAME : LUA_BIN_NAME;
}

}  // namespace Tovu::LuaBundle
