#include "games-2d/sub-app-layer/products/ProductUtil.h"

#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "services-2d/app-data/SubAppManageUtil.h"

namespace Kestrum::Modules::SubAppSys::Utils {

std::string ProductUtil::GetLanguageRootPath(const std::string& code) {
  if (code == "en") return "res";
  if (code == "zht") return "res#lang_zh";
  return "res#lang_" + (code == "id" ? "in" : code);
}

bool ProductUtil::IsAudioExist(const std::string& path, const std::string& language) {
  return rt::Directory::Exists(rt::Path::Combine(path, GetLanguageRootPath(language)));
}

bool ProductUtil::SubValid(const std::string& path, const std::string& language) {
  return !path.empty() && rt::File::Exists(rt::Path::Combine(path, App::SubAppManageUtil::FILE_NAME_CATALOG)) &&
         IsAudioExist(path, language);
}

}  // namespace Kestrum::Modules::SubAppSys::Utils
