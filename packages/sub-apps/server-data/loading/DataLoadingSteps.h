#pragma once
#include "sub-apps/server-data/BundleSubAppResponseData.h"
#include "sub-apps/server-data/loading/IDataLoadingStep.h"

namespace App::Main {

// Asks for the list of all sub-apps. Makes a BundleSubAppResponseData.
class DataLoadingStep1GetDataList : public rt::Object, public IDataLoadingStep {
  RT_OBJECT(DataLoadingStep1GetDataList)
  rt::Task<bool> Run(rt::Ref<rt::Object> lastStepStateObject, rt::Ref<ZQV::ILogger> logger,
                     rt::CancelToken token) override;
  rt::Ref<rt::Object> GetSuccessStateObject() override { return _data; }

 private:
  rt::Ref<BundleSubAppResponseData> _data;
};

// Adds the segments of every sub-app, which are listed in documents of their own. Those that have not changed come from
// the data of the last time. Makes a BundleSubAppDataModel.
class DataLoadingStep2V2GetSegmentData : public rt::Object, public IDataLoadingStep {
  RT_OBJECT(DataLoadingStep2V2GetSegmentData)
  explicit DataLoadingStep2V2GetSegmentData(rt::Ref<BundleSubAppDataModel> localCache)
      : _localCache(std::move(localCache)) {}
  // After a failure it goes on with the sub-app that failed.
  rt::Task<bool> Run(rt::Ref<rt::Object> lastStepStateObject, rt::Ref<ZQV::ILogger> logger,
                     rt::CancelToken token) override;
  rt::Ref<rt::Object> GetSuccessStateObject() override { return _model; }

 private:
  using Segments = std::vector<SegmentFileData>;
  rt::Ref<SubAppModel> FindUnchanged(const SubPackageData& data) const;
  static rt::Task<Segments> FetchSegments(SubPackageFileData info, FileDomains domains, rt::Ref<ZQV::ILogger> logger,
                                          rt::CancelToken token);

  const rt::Ref<BundleSubAppDataModel> _localCache;
  size_t _currentIndex = 0;
  std::vector<rt::Ref<SubAppModel>> _unchanged;
  rt::Ref<BundleSubAppDataModel> _model;
};

// Replaces the main sub-app's newest version by the one that belongs to the installed version.
class DataLoadingStep3GetVerData : public rt::Object, public IDataLoadingStep {
  RT_OBJECT(DataLoadingStep3GetVerData)
  rt::Task<bool> Run(rt::Ref<rt::Object> lastStepStateObject, rt::Ref<ZQV::ILogger> logger,
                     rt::CancelToken token) override;
  rt::Ref<rt::Object> GetSuccessStateObject() override { return _model; }

 private:
  rt::Ref<BundleSubAppDataModel> _model;
};

}  // namespace App::Main
