/*
 * Lets the store's asset packs serve as applets. The target folder is the one CocosAppletsMan
 * keeps for the appId, and once the pack has arrived there, a manifest made up from the store's
 * data is written for it. Both methods look up the applet by the same id, so files and manifest
 * belong together.
 */
#include "sub-apps/cocos-applets/GoogleAssetDeliveryModuleCocosApplet.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Number.h"
#include "sub-apps/cocos-applets/CocosAppletsMan.h"

namespace Kestrum::Nimbo::CocosApplets {

std::string GoogleAssetDeliveryModuleCocosApplet::GetTargetDirectory(const std::string& appId) {
  return CocosAppletsMan::GetData(appId, true)->WritableFolder;
}

rt::Task<> GoogleAssetDeliveryModuleCocosApplet::OnPackageDownloadComplete(std::string appId, rt::CancelToken) {
  const auto applet = CocosAppletsMan::GetData(appId, true);
  const auto pack = ::Tovu::E3D::GoogleGAD::GoogleAssetDelivery::GetAssetInfo(appId);
  if (!pack) throw rt::NullReferenceException("the store has no pack " + appId);
  // A version that cannot be read as a number counts as 1, while "7" gives 7.
  applet->Manifest.appletVersion = rt::TryParse<int32_t>(pack->Version).value_or(1);
  // A fixed text in place of an MD5, so it equals no archive's real hash.
  applet->Manifest.mainFileHash = "downloaded_from_gad";
  applet->Manifest.id = appId;
  if (!applet->SaveManifest()) throw rt::IOException("The manifest of the applet " + appId + " could not be written.");
  co_return;
}

RT_CLASS(GoogleAssetDeliveryModuleCocosApplet, RT_BASES(Tovu::E3D::GoogleGAD::IGoogleAssetDeliveryModule));

}  // namespace Kestrum::Nimbo::CocosApplets
