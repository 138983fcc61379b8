#include "sub-apps/upkeep/GoogleAssetDeliveryModuleSubApp.h"

#include "engine/core/Describe.h"
#include "engine/text/Regex.h"
#include "foundation/app-starter/AppLanguages.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace App::Main {

using ::Kestrum::Nimbo::AppStarter::AppLanguages;
using namespace ::Kestrum::Nimbo::SubAppSys;

namespace {

using Structure = rt::Ref<SubAppStructInfo>;
using Hashes = SubAppManUtil::FileHashes;

void WriteHash(const Structure& structure, Hashes& hashes, const std::string& key) {
  const char* prefix = key == "code" ? "" : structure->embededType == 1 ? "x4_" : "x2_";
  if (std::string hash = structure->GetFileHash(prefix + key); !hash.empty()) hashes[key] = hash;
}

void WriteLangHash(const Structure& structure, Hashes& hashes, const std::string& language) {
  WriteHash(structure, hashes, language);
  if (structure->embededSegments.empty()) return;
  auto writeSegment = [&](const std::string& segment) {
    if (language == "default" || SubAppManUtil::CheckSegmentSupportsLang(structure, segment, language))
      WriteHash(structure, hashes, SubAppManUtil::BuildSegmentIdentifier(segment, language));
  };
  writeSegment(SubAppManUtil::COMMON_SEGMENT);
  for (const std::string& segment : structure->embededSegments) writeSegment(segment);
}

}  // namespace

bool GoogleAssetDeliveryModuleSubApp::CanHandle(const std::string& id) const {
  static const rt::Regex number(R"(s\d+)");
  const size_t dot = id.find('.');
  return dot != std::string::npos && number.Match(id.substr(0, dot));
}

std::string GoogleAssetDeliveryModuleSubApp::GetTargetDirectory(const std::string& appId) {
  return SubAppMan::GetData(appId, true)->GetWritableFolder();
}

rt::Task<> GoogleAssetDeliveryModuleSubApp::OnPackageDownloadComplete(std::string appId, rt::CancelToken) {
  const auto data = SubAppMan::GetData(appId, true);
  if (const Structure structure = SubAppManUtil::ReadStructureInfo(data->GetWritableFolder())) {
    Hashes& hashes = data->GetIntegrityFileHashes();
    // The pack has replaced whatever a failed download from the content server had left half done.
    for (const char* key : {"default", "code"})
      if (data->IsUnfinished(key)) hashes.erase(key);
    WriteHash(structure, hashes, "code");
    WriteLangHash(structure, hashes, "default");
    for (const std::string& language : AppLanguages::ToArray(true)) WriteLangHash(structure, hashes, language);
  }
  data->SaveFileHashes();
  data->RefreshInfo();
  if (auto cache = rt::Cast<ISubAppInfoCaching>(SubAppSystem::Manager)) cache->InvalidateCache(appId);
  co_return;
}

RT_CLASS(GoogleAssetDeliveryModuleSubApp, RT_BASES(Tovu::E3D::GoogleGAD::IGoogleAssetDeliveryModule));

}  // namespace App::Main
