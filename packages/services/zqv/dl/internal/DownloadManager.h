#pragma once
#include "services/zqv/dl/DL.h"

namespace ZQV::Impl::DL {

class DownloadStatistics : public rt::Object, public ::ZQV::DL::IDownloadStatistics {
  RT_OBJECT(DownloadStatistics)
  // Returns the one instance of the process.
  static const rt::Ref<DownloadStatistics>& GetIns();
  rt::Event<int>& GetOnDataTraffic() override { return _onDataTraffic; }

 private:
  rt::Event<int> _onDataTraffic;
};

// Has the events for all downloads. It keeps only those that somebody adds.
class DownloadManager : public rt::Object, public ::ZQV::DL::IDownloadManager {
  RT_OBJECT(DownloadManager)
  using IDownloadDetail = ::ZQV::DL::IDownloadDetail;

  void Add(rt::Ref<IDownloadDetail> detail) { _details.push_back(std::move(detail)); }
  const rt::Ref<::ZQV::DL::DetailEvent>& GetOnProgress() const override { return _onProgress; }
  const rt::Ref<::ZQV::DL::DetailEvent>& GetOnDone() const override { return _onDone; }
  const std::vector<rt::Ref<IDownloadDetail>>& GetAll() const override { return _details; }
  // The newest of that key.
  rt::Ref<IDownloadDetail> GetByKey(const std::string& key) const override;
  void Clean(::ZQV::DL::CleanMode mode) override;

 private:
  const rt::Ref<::ZQV::DL::DetailEvent> _onProgress = rt::New<::ZQV::DL::DetailEvent>();
  const rt::Ref<::ZQV::DL::DetailEvent> _onDone = rt::New<::ZQV::DL::DetailEvent>();
  std::vector<rt::Ref<IDownloadDetail>> _details;
};

}  // namespace ZQV::Impl::DL
