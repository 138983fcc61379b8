#include "sub-apps/asset-toolkit/CatalogKitIdTransformer.h"

#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "services/zqv/log/Log.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace Kestrum::Nimbo::AssetToolkit {

std::string CatalogKitIdTransformer::Transform(const std::string& appId, const std::string& srcPath) {
  if (appId.empty()) throw rt::ArgumentException("appId不能为空: " + srcPath);
  if (!srcPath.starts_with('/')) return srcPath;
  SubAppSys::SubAppMan::Data data = SubAppSys::SubAppMan::GetData(appId, true);
  if (!data->GetExists()) {
    rt::LogError("子包" + appId + "不存在，使用原始路径: " + srcPath);
    return srcPath;
  }
  if (auto path = data->GetExistingFilePath(srcPath)) return *path;
  std::string renamed = rt::Replace(srcPath, ID_STR, IN_STR);
  if (renamed != srcPath) {
    if (auto path = data->GetExistingFilePath(renamed)) return *path;
  }
  ZQV::Log::Error("无法找到资源id: " + renamed + "实际对应的资源文件");
  return renamed;
}

}  // namespace Kestrum::Nimbo::AssetToolkit
