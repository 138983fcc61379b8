#include "sub-apps/cocos-applets/ServerResponse.h"

#include "engine/core/Describe.h"

RT_CLASS(Kestrum::Nimbo::CocosApplets::AppletUpdateFileInfoResponse, RT_FIELD(fileMD5), RT_FIELD(lang));
RT_CLASS(Kestrum::Nimbo::CocosApplets::AppletUpdatePackageInfoResponse, RT_FIELD(packageID), RT_FIELD(isForcedUpdate),
         RT_FIELD(packageIdent), RT_FIELD(isHidden), RT_FIELD(packageFileInfo), RT_FIELD(langFileInfo));
RT_CLASS(Kestrum::Nimbo::CocosApplets::AppletUpdateServerResponse, RT_FIELD(packageInfoList));
RT_CLASS(Kestrum::Nimbo::CocosApplets::AppletDownloadFileBasicInfoResponse, RT_FIELD(fileUrl), RT_FIELD(fileMD5),
         RT_FIELD(fileSize));
RT_CLASS(Kestrum::Nimbo::CocosApplets::AppletDownloadFileInfoResponse,
         RT_BASES(Kestrum::Nimbo::CocosApplets::AppletDownloadFileBasicInfoResponse), RT_FIELD(fileID), RT_FIELD(verID),
         RT_FIELD(packageType));
RT_CLASS(Kestrum::Nimbo::CocosApplets::AppletDownloadLangFileInfoResponse,
         RT_BASES(Kestrum::Nimbo::CocosApplets::AppletDownloadFileBasicInfoResponse), RT_FIELD(langFileID),
         RT_FIELD(lang));
RT_CLASS(Kestrum::Nimbo::CocosApplets::AppletDownloadPackageInfoResponse, RT_FIELD(packageID), RT_FIELD(canRetry),
         RT_FIELD(level), RT_FIELD(resourceTypeCode), RT_FIELD(cloudID), RT_FIELD(packageFileInfo),
         RT_FIELD(langFileInfo));
RT_CLASS(Kestrum::Nimbo::CocosApplets::AppletDownloadServerResponse, RT_FIELD(fileDataInfo));
