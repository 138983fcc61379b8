/*
 * Registers the server's replies and their fields with the engine's reflection, so that JSON can
 * be turned into these structs by field name. The update structs answer which applets have
 * changed, and the download structs tell where the archives of one applet are.
 */
#include "sub-apps/cocos-applets/ServerResponse.h"

#include "engine/core/Describe.h"

namespace Kestrum::Nimbo::CocosApplets {

RT_CLASS(AppletUpdateFileInfoResponse, RT_FIELD(fileMD5), RT_FIELD(lang));
RT_CLASS(AppletUpdatePackageInfoResponse, RT_FIELD(packageID), RT_FIELD(isForcedUpdate), RT_FIELD(packageIdent),
         RT_FIELD(isHidden), RT_FIELD(packageFileInfo), RT_FIELD(langFileInfo));
RT_CLASS(AppletUpdateServerResponse, RT_FIELD(packageInfoList));
RT_CLASS(AppletDownloadFileBasicInfoResponse, RT_FIELD(fileUrl), RT_FIELD(fileMD5), RT_FIELD(fileSize));
// The URL, hash and size are registered once, with the base, and are not repeated here.
RT_CLASS(AppletDownloadFileInfoResponse, RT_BASES(AppletDownloadFileBasicInfoResponse), RT_FIELD(fileID),
         RT_FIELD(verID), RT_FIELD(packageType));
RT_CLASS(AppletDownloadLangFileInfoResponse, RT_BASES(AppletDownloadFileBasicInfoResponse), RT_FIELD(langFileID),
         RT_FIELD(lang));
RT_CLASS(AppletDownloadPackageInfoResponse, RT_FIELD(packageID), RT_FIELD(canRetry), RT_FIELD(level),
         RT_FIELD(resourceTypeCode), RT_FIELD(cloudID), RT_FIELD(packageFileInfo), RT_FIELD(langFileInfo));
RT_CLASS(AppletDownloadServerResponse, RT_FIELD(fileDataInfo));

}  // namespace Kestrum::Nimbo::CocosApplets
