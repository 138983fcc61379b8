/*
 * Turns the server's answers into the models that the rest of the code works with. Both
 * ToDataModel methods take the same path: the domain list becomes a map, Resolve makes a copy with
 * full addresses, and ToSubAppModel turns that copy into a SubAppModel. Resolve has to come first,
 * since ToSubAppModel copies addresses as they stand and drops the cloudID needed to complete
 * them. The descriptions at the end list the fields of the answer types by name.
 */
#include "sub-apps/server-data/BundleSubAppResponseData.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"

namespace App::Main {

namespace {

// Keeps the order, which matters because the first address is the preferred one.
std::vector<std::string> AddressesOf(const std::vector<FileUrl>& urls) {
  std::vector<std::string> result;
  for (const FileUrl& url : urls) result.push_back(url.fileUrl);
  return result;
}
// Fits any type with fileMD5, fileSize and fileUrlData. The code archive uses other field names,
// so ToSubAppModel builds that one by hand.
template <class File>
rt::Ref<KeyResourceModel> MakeResource(const std::string& key, const File& file) {
  return rt::New<KeyResourceModel>(key, file.fileMD5, file.fileSize, AddressesOf(file.fileUrlData));
}
std::string VersionOrNone(const std::string& version) { return rt::IsBlank(version) ? "0.0.0" : version; }

}  // namespace

// When a cloudID occurs twice, the later entry wins.
FileDomains MapFileDomains(const std::vector<FileDomainUrl>& fileDomainList) {
  FileDomains domains;
  for (const FileDomainUrl& domain : fileDomainList) domains[domain.cloudID] = domain.domainPathUrl;
  return domains;
}

// Expects relative addresses: calling it on its own result would put the domains in front a second
// time. ancillaryFileData is left relative, and ToSubAppModel does not read it.
SubPackageData SubPackageData::Resolve(const std::vector<std::string>& picDomainList,
                                       const FileDomains& domains) const {
  SubPackageData result = *this;
  // Without a picture domain the cover address stays relative, and an empty one stays empty
  // instead of becoming a bare domain.
  if (!coverUrl.empty() && !picDomainList.empty()) result.coverUrl = picDomainList.front() + coverUrl;
  auto resolve = [&](std::vector<FileUrl>& urls) {
    urls = BundleSubAppResponseData::UpdateFileUrlData(std::move(urls), domains);
  };
  resolve(result.subPackageFileInfo.fileUrlData);
  resolve(result.subPackageFileInfo.codeFileUrlData);
  resolve(result.subPackageFileInfo.configFileData);
  for (LangFileData& file : result.subPackageLangFileData) resolve(file.fileUrlData);
  for (SegmentFileData& file : result.subPackageAncillaryFileData) resolve(file.fileUrlData);
  return result;
}

// DefaultResource and CodeResource are set even if the server names no file for them; they then
// have an empty hash and no addresses, but are not null.
rt::Ref<SubAppModel> SubPackageData::ToSubAppModel() const {
  const SubPackageFileData& info = subPackageFileInfo;
  auto model = rt::New<SubAppModel>();
  model->Guid = subPackageID;
  model->Id = packageIdent;
  model->Name = name;
  model->Entry = packageScence;
  model->CoverImageUrl = coverUrl;
  // A blank version becomes "0.0.0", the model's own default, so that it can still be compared.
  model->VersionCode = VersionOrNone(info.subPackageVerCode);
  model->LowestMainVersion = VersionOrNone(info.minGEVerCode);
  model->DefaultResource = MakeResource("default", info);
  model->CodeResource =
      rt::New<KeyResourceModel>("code", info.codeFileMD5, info.codeFileSize, AddressesOf(info.codeFileUrlData));
  model->StructFileUrls = AddressesOf(info.configFileData);
  for (const LangFileData& file : subPackageLangFileData) model->LangResources.push_back(MakeResource(file.lang, file));
  for (const SegmentFileData& file : subPackageAncillaryFileData)
    model->SegmentResources.push_back(MakeResource(file.ancillaryCode, file));
  model->SegmentResMD5 = info.ancillaryFileMd5Value;
  // ExtraData stays unset both when the whole block is missing and when the block has no funData.
  if (subPackageFunInfo) model->ExtraData = subPackageFunInfo->funData;
  model->Tags = rt::Split(clientTag, ",", true);
  return model;
}

// The domain map is built once and shared by the sub-apps. MainVersion stays empty, as the answer
// has no such value.
rt::Ref<BundleSubAppDataModel> BundleSubAppResponseData::ToDataModel() const {
  auto model = rt::New<BundleSubAppDataModel>();
  const FileDomains domains = MapFileDomains(fileDomainList);
  for (const SubPackageData& data : subPackageData)
    model->SubApps.push_back(data.Resolve(picDomainList, domains).ToSubAppModel());
  return model;
}

// Joins domain and path with nothing between them: "cdn2/" and "a.zip" give "cdn2/a.zip". The
// result can be empty, and the remaining addresses keep their order.
std::vector<FileUrl> BundleSubAppResponseData::UpdateFileUrlData(std::vector<FileUrl> urls,
                                                                 const FileDomains& domains) {
  // Has to run before the loop, because at() throws for a cloudID that is not in the map.
  std::erase_if(urls, [&](const FileUrl& url) { return !domains.contains(url.cloudID); });
  for (FileUrl& url : urls) url.fileUrl = domains.at(url.cloudID) + url.fileUrl;
  return urls;
}

rt::Ref<SubAppModel> VersionedBundleSubAppResponseData::ToDataModel() const {
  return packageData.Resolve(picDomainList, MapFileDomains(fileDomainList)).ToSubAppModel();
}

// A field renamed in the header has to be renamed in these lists as well.
RT_CLASS(FileDomainUrl, RT_FIELD(cloudID), RT_FIELD(domainPathUrl));
RT_CLASS(FileUrl, RT_FIELD(cloudID), RT_FIELD(fileUrl));
RT_CLASS(LangFileData, RT_FIELD(lang), RT_FIELD(fileMD5), RT_FIELD(fileSize), RT_FIELD(fileUrlData));
RT_CLASS(SegmentFileData, RT_FIELD(ancillaryCode), RT_FIELD(fileMD5), RT_FIELD(fileSize), RT_FIELD(fileUrlData));
RT_CLASS(SubPackageFileData, RT_FIELD(dataID), RT_FIELD(subPackageFileDataID), RT_FIELD(subPackageVerCode),
         RT_FIELD(minGEVerCode), RT_FIELD(fileMD5), RT_FIELD(fileSize), RT_FIELD(fileUrlData), RT_FIELD(codeFileMD5),
         RT_FIELD(codeFileSize), RT_FIELD(codeFileUrlData), RT_FIELD(configFileData), RT_FIELD(ancillaryFileCount),
         RT_FIELD(ancillaryFileMd5Value), RT_FIELD(ancillaryFileData));
RT_CLASS(SubPackageExtraData, RT_FIELD(configID), RT_FIELD(funData));
RT_CLASS(SubPackageData, RT_FIELD(subPackageID), RT_FIELD(packageIdent), RT_FIELD(packageScence), RT_FIELD(name),
         RT_FIELD(coverUrl), RT_FIELD(clientTag), RT_FIELD(subPackageFileInfo), RT_FIELD(subPackageLangFileData),
         RT_FIELD(subPackageAncillaryFileData), RT_FIELD(subPackageFunInfo));
RT_CLASS(BundleSubAppResponseData, RT_FIELD(packageID), RT_FIELD(packageName), RT_FIELD(subPackageData),
         RT_FIELD(picDomainList), RT_FIELD(fileDomainList));
RT_CLASS(VersionedBundleSubAppResponseData, RT_FIELD(picDomainList), RT_FIELD(fileDomainList), RT_FIELD(packageData));
RT_CLASS(BundleSegmentFilesResponseDataV2, RT_FIELD(dataID), RT_FIELD(ancillaryFileCount),
         RT_FIELD(subPackageAncillaryFileData));
RT_CLASS(BundleSegmentFilesResponseData, RT_FIELD(fileDomainList), RT_FIELD(dataID), RT_FIELD(ancillaryFileCount),
         RT_FIELD(ancillaryFileMd5Value), RT_FIELD(subPackageAncillaryFileData));

}  // namespace App::Main
