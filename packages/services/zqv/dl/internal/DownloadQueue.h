#pragma once
#include "services/zqv/dl/common/BasicDownloadDetail.h"
#include "services/zqv/dl/common/DownloadTokens.h"

namespace ZQV::Impl::DL {

// Several files one after the other, told as one download. The first that fails ends it.
class DownloadQueue : public BasicDownloadDetail, public ::ZQV::DL::IDownloadQueue {
  RT_OBJECT(DownloadQueue)
  using QueueItem = ::ZQV::DL::QueueItem;
  using ComplexDownloadOptions = ::ZQV::DL::ComplexDownloadOptions;

  DownloadQueue(std::vector<QueueItem> items, std::string destDirectory,
                rt::Ref<ComplexDownloadOptions> defaultOptions);

  // Once. Ends with the queue.
  rt::Task<> Start();

  const std::vector<QueueItem>& GetItems() const override { return _items; }
  int GetCurrentIndex() const override { return _currentIndex; }
  rt::Ref<::ZQV::DL::IDownloadDetail> GetCurrentDetail() const override { return _currentDetail; }

  // Returns the URL of the first item, or an empty string for an empty queue.
  std::string GetUrl() const override { return _items.empty() ? "" : _items.front().Url; }
  std::string GetDestinationPath() const override { return _destDir; }
  rt::Ref<ComplexDownloadOptions> GetOptions() const override { return _defaultOptions; }
  float GetProgress() const override { return _progress; }
  int GetHttpCode() const override { return _currentDetail ? _currentDetail->GetHttpCode() : 0; }
  void Stop() override { End(true); }
  void Dispose() override { End(false); }

 private:
  rt::Task<> Run(rt::Ref<DownloadTokens> tokens);
  // Fills the sizes when all of them can be had.
  rt::Task<> MeasureItems(rt::Ref<DownloadTokens> tokens);
  rt::Task<> DownloadItem(QueueItem item, rt::Ref<DownloadTokens> tokens);
  void UpdateProgress(float itemProgress);
  void End(bool manually);
  void Done(std::exception_ptr exception);

  const std::vector<QueueItem> _items;
  const std::string _destDir;
  const rt::Ref<ComplexDownloadOptions> _defaultOptions;
  std::vector<double> _bytes;  // empty when a size is unknown
  rt::Ref<DownloadTokens> _tokens;
  rt::Ref<::ZQV::DL::IDownloadDetail> _currentDetail;
  int _currentIndex = -1;
  float _progress = 0;
};

}  // namespace ZQV::Impl::DL
